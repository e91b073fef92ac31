export { appMenuLabels, contextMenuLabels, type AppMenuLabels, type ContextMenuLabels } from './menu-labels'
export { tm, type TextKey } from './tm'
