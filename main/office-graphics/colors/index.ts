export { hexRgb, lumRgb, meanRgb, rgbHex, saturationModulate, shadeRgb, tintRgb, type Rgb } from './color-math'
export { schemeSlotOf, type ThemeColorSlot, type ThemeColors } from './theme-colors'
