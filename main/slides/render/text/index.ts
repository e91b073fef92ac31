export { layoutText } from './layout-text'
export type { TextLayoutInput } from './text-input'
