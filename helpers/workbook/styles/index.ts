export { readTheme, themeColorList, type Theme } from './theme'
export { colorOf, resolveColor, tintedThemeColor, type Palette } from './colors'
export { readStylesheet, type FormatLocale, type Stylesheet } from './read-styles'
