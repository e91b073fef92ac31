// The built-in looks of tables and pivot tables, by their places in the gallery.

import { hexRgb, lumRgb, rgbHex } from '../../../office-graphics/colors'
import type { WorksheetTable } from '../../contract'

/**
 * What a style name alone settles about a table. The left-out fields (range, name, columns, row
 * counts, stripe switches) belong to the table itself, so a look can set stripe colours without
 * saying whether stripes are shown.
 */
export type TableLook = Omit<
  WorksheetTable,
  'range' | 'headerRowCount' | 'showRowStripes' | 'showColumnStripes' | 'name' | 'columns' | 'styleName' | 'totalsRowCount'
>

/** A slot of the theme, lighter by a positive tint, darker by a negative one. */
export type ThemeColorAt = (slot: number, tint: number) => string

/** Numbers of theme colours. */
const LIGHT = 0
const DARK = 1
/**
 * The accents follow one another from here: place 1 in a gallery row is slot 4, place 6 is slot 9.
 */
const FIRST_ACCENT = 4
/**
 * Keys are the exact amounts that the looks ask for. An amount without an entry, such as 0.4 or
 * -0.25, passes unchanged, so a new pale step for the accents needs its own line here to differ
 * for the text colour.
 */
const GREY_STEPS = new Map([
  [0.8, 0.85],
  [0.6, 0.65],
])

const BUILT_IN = /^(Table|Pivot)Style(Light|Medium|Dark)(\d{1,2})$/

/** Undefined for a name that is not built in. */
export function builtInLook(styleName: string, colorAt: ThemeColorAt): TableLook | undefined {
  // A failed match leaves all three parts undefined, so testing `family` alone is enough.
  const [, kind, family, digits] = BUILT_IN.exec(styleName) ?? []
  if (!family) return undefined
  return kind === 'Pivot' ? pivotLook(family, Number(digits), colorAt) : galleryLook(family, Number(digits), colorAt)
}

/** "#" and six digits. */
export function tintedColor(color: string, tint: number): string {
  // The last six digits suffice, so a leading "#" or alpha pair is ignored. A colour that cannot
  // be read, or a tint of 0, returns the input exactly as it came.
  const base = hexRgb(color.slice(-6))
  if (!base || tint === 0) return color
  // A tint of -0.25 passes 0.75 and 0; a tint of 0.6 passes 0.4 and 0.6.
  return `#${rgbHex(tint < 0 ? lumRgb(base, 1 + tint, 0) : lumRgb(base, 1 - tint, tint))}`
}

/** Each row of the gallery holds seven looks: one in the text colour and one in each accent. */
function galleryLook(family: string, number: number, colorAt: ThemeColorAt): TableLook {
  // Style numbers start at 1. Medium 9 gives row 1 and place 1, hence slot 4; Light 15 gives row 2
  // and place 0, the text colour.
  const row = Math.floor((number - 1) / 7)
  const place = (number - 1) % 7
  const tint = tintsOf(place === 0 ? DARK : FIRST_ACCENT + place - 1, colorAt)
  const [full, pale, paler, white] = [tint(0), tint(0.6), tint(0.8), colorAt(LIGHT, 0)]
  const solidHeader = { headerFill: full, headerFontColor: white }
  const grid = (color: string): TableLook => ({
    wholeTableBorderColor: color,
    wholeTableBorderStyle: 'thin',
    innerHorizontalBorderColor: color,
    innerHorizontalBorderStyle: 'thin',
  })
  const columns = (color: string): TableLook => ({ innerVerticalBorderColor: color, innerVerticalBorderStyle: 'thin' })
  const total = { totalRowBorderColor: full, totalRowBorderStyle: 'double' }
  const stripes = (color: string): TableLook => ({ stripeFill: color, columnStripeFill: color })

  if (family === 'Light') {
    if (row === 0) return { borderColor: full, ...stripes(paler), bodyFontColor: tint(-0.25), headerFontColor: tint(-0.25) }
    if (row === 1) return { ...solidHeader, ...grid(full), ...total }
    return {
      ...grid(full),
      ...columns(full),
      ...stripes(paler),
      headerBottomBorderColor: full,
      headerBottomBorderStyle: 'medium',
      ...total,
    }
  }
  if (family === 'Medium') {
    if (row === 0) return { ...solidHeader, ...grid(tint(0.4)), ...stripes(paler), ...total }
    if (row === 1) {
      const edges = { firstColumnFill: full, lastColumnFill: full, totalRowFill: full, totalRowFontColor: white }
      return { ...solidHeader, ...grid(white), ...columns(white), wholeTableFill: paler, ...stripes(pale), ...edges }
    }
    if (row === 2) {
      // Only the header varies with the place here; outline, stripes and total line are the same
      // for all seven.
      const [text, grey] = [colorAt(DARK, 0), colorAt(LIGHT, -0.15)]
      return { ...solidHeader, borderColor: text, ...stripes(grey), totalRowBorderColor: text, totalRowBorderStyle: 'double' }
    }
    return { ...grid(tint(0.4)), ...columns(tint(0.4)), wholeTableFill: paler, ...stripes(pale) }
  }
  if (row === 0) {
    // The header below is the plain text colour, so at place 0 the body is lightened by 0.45 to
    // stand out from it, and its bands by 0.25. Accent bodies keep their full colour and get
    // darker bands.
    const body = place === 0 ? colorAt(DARK, 0.45) : full
    const band = place === 0 ? colorAt(DARK, 0.25) : tint(-0.25)
    const header = { headerFill: colorAt(DARK, 0), headerFontColor: white }
    return { ...header, wholeTableFill: body, bodyFontColor: white, ...stripes(band), totalRowFill: band, totalRowFontColor: white }
  }
  // The last four pair the accents: the header takes the second of each pair.
  const pair = place === 0 ? DARK : FIRST_ACCENT + (place - 1) * 2
  // Dark 9 pairs slots 4 and 5, Dark 10 slots 6 and 7, Dark 11 slots 8 and 9. Dark 8 uses the text
  // colour for both.
  const header = place === 0 ? DARK : pair + 1
  const body = tintsOf(pair, colorAt)
  return { headerFill: colorAt(header, 0), headerFontColor: white, wholeTableFill: body(0.8), ...stripes(body(0.6)) }
}

/**
 * Takes the same seven places as the tables, but the number itself, not a row, picks the variant:
 * Light changes after 14, Medium after 7, and Dark has one form.
 */
function pivotLook(family: string, number: number, colorAt: ThemeColorAt): TableLook {
  const place = (number - 1) % 7
  const tint = tintsOf(place === 0 ? DARK : FIRST_ACCENT + place - 1, colorAt)
  if (family === 'Light') return number <= 14 ? { borderColor: tint(0) } : { headerFill: tint(0.8) }
  const header = { headerFill: tint(0), headerFontColor: colorAt(LIGHT, 0) }
  if (family === 'Medium') return number <= 7 ? header : { ...header, stripeFill: tint(0.8) }
  return { ...header, wholeTableFill: tint(0.6), stripeFill: tint(0.4) }
}

/** Black does not get lighter in the steps of the accents. */
function tintsOf(slot: number, colorAt: ThemeColorAt): (amount: number) => string {
  const steps = slot === DARK ? GREY_STEPS : undefined
  return amount => colorAt(slot, steps?.get(amount) ?? amount)
}
