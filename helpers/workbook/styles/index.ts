export { readTheme, themeColorList, type Theme } from './theme'
export { colorOf, tintedThemeColor, type Palette } from './colors'
export { readStylesheet, type Stylesheet } from './read-styles'
