export { readTheme, themeColorList, type Theme } from './theme'
export { colorOf, tintedThemeColor, type Palette } from './colors'
export { readStylesheet, type Stylesheet, type TablePartStyle } from './read-styles'
