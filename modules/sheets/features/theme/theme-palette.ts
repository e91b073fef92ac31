// The colours that a workbook's theme offers, each with its lighter and darker ones, and the usual ones.

import { useMemo } from 'react'
import { fromHsl, hexRgb, rgbHex, toHsl } from '../../../../main/office-graphics/colors'
import { useStrings } from '../../../../page/strings'
import type { PaletteGroup } from '../../../../page/ui'
import { useStore } from '../../../editor'
import { themeColors } from '../../book/theme'
import type { SheetsEditor } from '../../editor/sheets-editor'
import { SHEETS_STRINGS } from '../../strings'

const STANDARD = '#c00000 #ff0000 #ffc000 #ffff00 #92d050 #00b050 #00b0f0 #0070c0 #002060 #7030a0'.split(' ')
/**
 * Each share makes one row of the palette: 0 is the colour itself, positive ones go towards white,
 * negative ones towards black.
 */
const TINTS = [0, 0.8, 0.6, 0.4, -0.25, -0.5]

export function usePalette(editor: SheetsEditor): PaletteGroup[] {
  const t = useStrings(SHEETS_STRINGS)
  const colors = useStore(editor, () => themeColors(editor.book))
  return useMemo(() => {
    // Leaves out the two link colours, so that each tint fills exactly one row of ten.
    const shown = colors.slice(0, 10)
    return [
      { label: t('themeColours'), columns: 10, colours: TINTS.flatMap(tint => shown.map(color => swatch(tinted(color, tint)))) },
      { label: t('standardColours'), columns: 10, colours: STANDARD.map(swatch) },
    ]
  }, [colors, t])
}

/**
 * Values are in lower case so that they can be compared with a current colour, which ThemePanel
 * lowers too.
 */
function swatch(color: string): PaletteGroup['colours'][number] {
  return { value: color.toLowerCase(), css: color }
}

function tinted(color: string, tint: number): string {
  const { hue, saturation, lightness } = toHsl(hexRgb(color.slice(1)) ?? [0, 0, 0])
  // Returned untouched, since a trip through HSL could round it to another value.
  if (tint === 0) return color
  // White has nothing lighter, and black nothing darker.
  const share = lightness > 0.95 && tint > 0 ? -tint / 8 : lightness < 0.05 && tint < 0 ? -tint / 2 : tint
  // Lightness 0.5 becomes 0.8 at 0.6, and 0.375 at -0.25. White at 0.8 has the share -0.1 and
  // becomes 0.9; black at -0.5 has 0.25 and becomes 0.25.
  return `#${rgbHex(fromHsl({ hue, saturation, lightness: share > 0 ? lightness + (1 - lightness) * share : lightness * (1 + share) }))}`
}
