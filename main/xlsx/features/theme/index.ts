export { ThemeStateError, applyThemeState } from './theme'
