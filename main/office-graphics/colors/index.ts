export { hexRgb, hueRgb, lumRgb, meanRgb, rgbHex, saturationModulate, shadeRgb, tintRgb, type Rgb } from './color-math'
export { presetColorHex } from './preset-colors'
export { schemeSlotOf, type ThemeColorSlot, type ThemeColors } from './theme-colors'
