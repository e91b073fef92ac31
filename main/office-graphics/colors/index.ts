export {
  contrast,
  fromHsl,
  hexRgb,
  lumRgb,
  luminance,
  meanRgb,
  rgbHex,
  saturationModulate,
  shadeLight,
  shadeRgb,
  tintLight,
  tintRgb,
  toHsl,
  type Hsl,
  type Rgb,
} from './color-math'
export { colorText, drawingColor, schemeColor, type DrawingPalette } from './drawing-color'
export { presetColorHex } from './preset-colors'
export { ACCENT_SLOTS, THEME_SLOTS, schemeSlotOf, type ThemeColorSlot, type ThemeColors } from './theme-colors'
