// The look of tables and pivot tables: of built-in styles by their place in the gallery, of a workbook's own from its formats.

import type { WorksheetTable } from '../../../main/xlsx/contract'
import { tintedThemeColor, type Palette, type Stylesheet, type TablePartStyle } from '../styles'

export type TableLook = Omit<
  WorksheetTable,
  'range' | 'headerRowCount' | 'showRowStripes' | 'showColumnStripes' | 'name' | 'columns' | 'styleName' | 'totalsRowCount'
>

/** Numbers of theme colours. */
const LIGHT = 0
const DARK = 1
const FIRST_ACCENT = 4
const GREY_STEPS = new Map([
  [0.8, 0.85],
  [0.6, 0.65],
])

const BUILT_IN = /^(Table|Pivot)Style(Light|Medium|Dark)(\d{1,2})$/

/** Undefined for a name that nobody knows. */
export function tableLook(styleName: string | undefined, { palette, tableStyles }: Stylesheet): TableLook | undefined {
  const own = tableStyles.get(styleName ?? '')
  if (own) return ownLook(own)
  const [, kind, family, digits] = BUILT_IN.exec(styleName ?? '') ?? []
  if (!family) return undefined
  const number = Number(digits)
  return kind === 'Pivot' ? pivotLook(family, number, palette) : builtInLook(family, number, palette)
}

/** Each row of the gallery holds seven looks: one in the text colour and one in each accent. */
function builtInLook(family: string, number: number, palette: Palette): TableLook {
  const row = Math.floor((number - 1) / 7)
  const place = (number - 1) % 7
  const tint = tintsOf(place === 0 ? DARK : FIRST_ACCENT + place - 1, palette)
  const [full, pale, paler, white] = [tint(0), tint(0.6), tint(0.8), tintedThemeColor(LIGHT, 0, palette)]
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
      const [text, grey] = [tintedThemeColor(DARK, 0, palette), tintedThemeColor(LIGHT, -0.15, palette)]
      return { ...solidHeader, borderColor: text, ...stripes(grey), totalRowBorderColor: text, totalRowBorderStyle: 'double' }
    }
    return { ...grid(tint(0.4)), ...columns(tint(0.4)), wholeTableFill: paler, ...stripes(pale) }
  }
  if (row === 0) {
    const body = place === 0 ? tintedThemeColor(DARK, 0.45, palette) : full
    const band = place === 0 ? tintedThemeColor(DARK, 0.25, palette) : tint(-0.25)
    const header = { headerFill: tintedThemeColor(DARK, 0, palette), headerFontColor: white }
    return { ...header, wholeTableFill: body, bodyFontColor: white, ...stripes(band), totalRowFill: band, totalRowFontColor: white }
  }
  // The last four pair the accents: the header takes the second of each pair.
  const pair = place === 0 ? DARK : FIRST_ACCENT + (place - 1) * 2
  const header = place === 0 ? DARK : pair + 1
  const body = tintsOf(pair, palette)
  return { headerFill: tintedThemeColor(header, 0, palette), headerFontColor: white, wholeTableFill: body(0.8), ...stripes(body(0.6)) }
}

function pivotLook(family: string, number: number, palette: Palette): TableLook {
  const place = (number - 1) % 7
  const tint = tintsOf(place === 0 ? DARK : FIRST_ACCENT + place - 1, palette)
  if (family === 'Light') return number <= 14 ? { borderColor: tint(0) } : { headerFill: tint(0.8) }
  const header = { headerFill: tint(0), headerFontColor: tintedThemeColor(LIGHT, 0, palette) }
  if (family === 'Medium') return number <= 7 ? header : { ...header, stripeFill: tint(0.8) }
  return { ...header, wholeTableFill: tint(0.6), stripeFill: tint(0.4) }
}

/** Black does not get lighter in the steps of the accents. */
function tintsOf(slot: number, palette: Palette): (amount: number) => string {
  const steps = slot === DARK ? GREY_STEPS : undefined
  return amount => tintedThemeColor(slot, steps?.get(amount) ?? amount, palette)
}

function ownLook(parts: ReadonlyMap<string, TablePartStyle>): TableLook {
  const [whole, header, total, band, column] = ['wholeTable', 'headerRow', 'totalRow', 'firstRowStripe', 'firstColumnStripe'].map(name =>
    parts.get(name),
  )
  const frame = whole?.borderTop ?? whole?.borderLeft
  const rule = header?.borderBottom
  const look: Record<string, string | undefined> = {
    headerFill: header?.fillColor,
    headerFontColor: header?.fontColor,
    stripeFill: band?.fillColor,
    secondRowStripeFill: parts.get('secondRowStripe')?.fillColor,
    columnStripeFill: column?.fillColor,
    secondColumnStripeFill: parts.get('secondColumnStripe')?.fillColor,
    wholeTableFill: whole?.fillColor,
    firstColumnFill: parts.get('firstColumn')?.fillColor,
    lastColumnFill: parts.get('lastColumn')?.fillColor,
    totalRowFill: total?.fillColor,
    totalRowFontColor: total?.fontColor,
    totalRowBorderColor: total?.borderTop?.color,
    totalRowBorderStyle: total?.borderTop?.style,
    bodyFontColor: whole?.fontColor,
    firstHeaderCellFontColor: parts.get('firstHeaderCell')?.fontColor,
    wholeTableBorderColor: frame?.color,
    wholeTableBorderStyle: frame?.style,
    innerHorizontalBorderColor: whole?.innerHorizontal?.color,
    innerHorizontalBorderStyle: whole?.innerHorizontal?.style,
    innerVerticalBorderColor: whole?.innerVertical?.color,
    innerVerticalBorderStyle: whole?.innerVertical?.style,
    headerBottomBorderColor: rule?.color,
    headerBottomBorderStyle: rule?.style,
  }
  return Object.fromEntries(Object.entries(look).filter(([, value]) => value !== undefined))
}
