// The colours that a workbook's theme offers, each with its lighter and darker ones, and the usual ones.

import { fromHsl, hexRgb, rgbHex, toHsl } from '../../../main/office-graphics/colors'
import type { Texts } from '../../../page/strings'
import type { PaletteGroup } from '../../../page/ui'
import type { SheetsKey } from '../strings'

const OFFICE_COLORS = '#ffffff #000000 #e7e6e6 #44546a #4472c4 #ed7d31 #a5a5a5 #ffc000 #5b9bd5 #70ad47'.split(' ')
const STANDARD = '#c00000 #ff0000 #ffc000 #ffff00 #92d050 #00b050 #00b0f0 #0070c0 #002060 #7030a0'.split(' ')
const TINTS = [0, 0.8, 0.6, 0.4, -0.25, -0.5]

/** Light 1, dark 1, light 2, dark 2, then the accents. */
export function themePalette(colors: readonly string[] = OFFICE_COLORS, t: Texts<SheetsKey>): PaletteGroup[] {
  const swatch = (color: string) => ({ value: color.toLowerCase(), css: color })
  const shown = colors.slice(0, 10)
  return [
    { label: t('themeColours'), columns: 10, colours: TINTS.flatMap(tint => shown.map(color => swatch(tinted(color, tint)))) },
    { label: t('standardColours'), columns: 10, colours: STANDARD.map(swatch) },
  ]
}

function tinted(color: string, tint: number): string {
  const { hue, saturation, lightness } = toHsl(hexRgb(color.slice(1)) ?? [0, 0, 0])
  if (tint === 0) return color
  // White has nothing lighter, and black nothing darker.
  const share = lightness > 0.95 && tint > 0 ? -tint / 8 : lightness < 0.05 && tint < 0 ? -tint / 2 : tint
  return `#${rgbHex(fromHsl({ hue, saturation, lightness: share > 0 ? lightness + (1 - lightness) * share : lightness * (1 + share) }))}`
}
