export {
  contrast,
  fromHsl,
  hexRgb,
  hueRgb,
  lumRgb,
  luminance,
  meanRgb,
  rgbHex,
  saturationModulate,
  shadeRgb,
  tintRgb,
  toHsl,
  type Hsl,
  type Rgb,
} from './color-math'
export { presetColorHex } from './preset-colors'
export { ACCENT_SLOTS, THEME_SLOTS, schemeSlotOf, type ThemeColorSlot, type ThemeColors } from './theme-colors'
