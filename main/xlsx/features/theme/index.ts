export { applyThemeState } from './theme'
