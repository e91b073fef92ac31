export { resolveFontRef, type ThemeFonts } from './theme-fonts'
