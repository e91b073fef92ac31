export { appMenuLabels } from './menu-labels'
export { runtimeTexts } from './runtime-texts'
export { tm, type TextKey } from './tm'
