export { hexRgb, lumRgb, rgbHex, saturationModulate, shadeRgb, tintRgb, type Rgb } from './color-math'
export type { ThemeColorSlot, ThemeColors } from './theme-colors'
