// The look of tables and pivot tables: of built-in styles by their place in the gallery, of a workbook's own from its formats.

import { builtInLook, type TableLook } from '../../../main/xlsx/package'
import { tintedThemeColor, type Stylesheet, type TablePartStyle } from '../styles'

/** Undefined for a name that nobody knows. */
export function tableLook(styleName: string | undefined, { palette, tableStyles }: Stylesheet): TableLook | undefined {
  // A style defined in the workbook goes before a built-in one of the same name.
  const own = tableStyles.get(styleName ?? '')
  if (own) return ownLook(own)
  return builtInLook(styleName ?? '', (slot, tint) => tintedThemeColor(slot, tint, palette))
}

/**
 * Translates the parts of a style into the flat fields of a look. Parts that the style does not
 * define simply leave their fields undefined until the end.
 */
function ownLook(parts: ReadonlyMap<string, TablePartStyle>): TableLook {
  // The names on the left and the texts on the right belong together by position, so a change to
  // one list needs the same change in the other.
  const [whole, header, total, band, column] = ['wholeTable', 'headerRow', 'totalRow', 'firstRowStripe', 'firstColumnStripe'].map(name =>
    parts.get(name),
  )
  // One line stands for the whole outer border: the top one, or the left one where there is no
  // top.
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
  // Keys without a value are removed and not kept as undefined, since callers spread the look into
  // their own records and an absent key there means that the style says nothing.
  return Object.fromEntries(Object.entries(look).filter(([, value]) => value !== undefined))
}
