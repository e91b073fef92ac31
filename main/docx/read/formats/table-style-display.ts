// What a table style gives to each region of a table.

import { attrsOf, findChild, findChildren, integerOf, type XNode } from '../../../office-graphics/xml'
import {
  present,
  presentOrNone,
  tableOf,
  type ParagraphIndent,
  type TableRegionDisplay,
  type TableStyleDisplay,
  type ThemeColors,
} from '../../model'
import { roundedLineSpacingOf } from './line-spacing'
import { colorFrom, writtenColor } from './property-color'
import { boolProp, intValOf, positive, valOf } from './property-values'
import { cellMarginsOf, mergedBorderLinesOf } from './table-properties'

/**
 * Each name serves both as the w:type of a region and as the field of the display, so renaming one
 * here breaks the lookup in regionsOf.
 */
const REGIONS = ['firstRow', 'firstCol', 'lastCol', 'lastRow'] as const
/**
 * Bands give nothing but their fill, which is why they map to plain fields and not to records like
 * the regions.
 */
const BANDS = tableOf<'band1Fill' | 'band2Fill'>({ band1Horz: 'band1Fill', band2Horz: 'band2Fill' })

/** Merged field by field with what a style inherits; all others are taken over whole. */
const MERGED_RECORDS = ['wholeTable', ...REGIONS, 'paraSpacing'] as const

export function tableStyleDisplayOf(style: XNode, themeColors?: ThemeColors): TableStyleDisplay | undefined {
  const tblPr = findChild(style, 'w:tblPr')
  const pPr = findChild(style, 'w:pPr') ?? {}
  return presentOrNone<TableStyleDisplay>({
    fill: cellFillOf(style),
    wholeTable: wholeTableOf(findChild(style, 'w:rPr'), themeColors),
    ...regionsOf(style, themeColors),
    borders: mergedBorderLinesOf(tblPr, 'w:tblBorders', true),
    cellMarTwips: cellMarginsOf(findChild(tblPr ?? {}, 'w:tblCellMar')),
    paraJc: valOf(pPr, 'w:jc'),
    paraIndent: paraIndentOf(pPr),
    paraSpacing: paraSpacingOf(pPr),
  })
}

/**
 * The child's fields replace the parent's, and the records named above are then merged again one
 * level deeper. A key that the child holds with the value undefined would hide the parent's, so
 * absent fields must really be absent.
 */
export function mergeTableDisplay(parent: TableStyleDisplay, child: TableStyleDisplay | undefined): TableStyleDisplay | undefined {
  const merged: TableStyleDisplay = { ...parent, ...child }
  for (const name of MERGED_RECORDS) {
    // With a parent of bold and 20 half-points and a child of 24 half-points, the result is bold
    // with 24. The spread makes a new object, so neither style is changed, and a side that has no
    // such record adds nothing.
    const fields = { ...parent[name], ...child?.[name] }
    if (Object.keys(fields).length > 0) Object.assign(merged, { [name]: fields })
  }
  return presentOrNone(merged)
}

/**
 * Takes the run properties of the style itself, not those of a region. Bold and italic are
 * recorded only when they are on.
 */
function wholeTableOf(rPr: XNode | undefined, themeColors?: ThemeColors): TableStyleDisplay['wholeTable'] {
  if (!rPr) return undefined
  return presentOrNone({
    color: colorFrom(rPr, themeColors),
    bold: boolProp(rPr, 'w:b') || undefined,
    italic: boolProp(rPr, 'w:i') || undefined,
    sizeHalfPoints: positive(intValOf(rPr, 'w:sz')),
  })
}

function regionsOf(style: XNode, themeColors?: ThemeColors): TableStyleDisplay {
  const display: TableStyleDisplay = {}
  for (const region of findChildren(style, 'w:tblStylePr')) {
    const type = attrsOf(region)['w:type'] ?? ''
    const fill = cellFillOf(region)
    const band = BANDS[type]
    // A band without a fill leaves an earlier one standing. Bands then leave the loop below, since
    // their types are not among the regions.
    if (band && fill) display[band] = fill
    const name = REGIONS.find(known => known === type)
    if (!name) continue
    const rPr = findChild(region, 'w:rPr') ?? {}
    const fields = presentOrNone<TableRegionDisplay>({
      fill,
      borders: mergedBorderLinesOf(findChild(region, 'w:tcPr'), 'w:tcBorders', true),
      bold: boolProp(rPr, 'w:b') || undefined,
      italic: boolProp(rPr, 'w:i') || undefined,
      color: colorFrom(rPr, themeColors),
      sizeHalfPoints: positive(intValOf(rPr, 'w:sz')),
      paraJc: valOf(findChild(region, 'w:pPr') ?? {}, 'w:jc'),
      paraIndent: paraIndentOf(findChild(region, 'w:pPr') ?? {}),
      isHeader: boolProp(findChild(region, 'w:trPr') ?? {}, 'w:tblHeader') || undefined,
    })
    // When a style names the same region twice, the later one replaces the earlier whole, unless
    // it gives nothing to show.
    if (fields) display[name] = fields
  }
  return display
}

function cellFillOf(owner: XNode): string | undefined {
  return writtenColor(attrsOf(findChild(findChild(owner, 'w:tcPr') ?? {}, 'w:shd') ?? {})['w:fill'])
}

/**
 * The older w:left is chosen before the number is read, so w:start counts only when w:left is not
 * there at all. The right side works the same way.
 */
function paraIndentOf(pPr: XNode): ParagraphIndent | undefined {
  const indent = attrsOf(findChild(pPr, 'w:ind') ?? {})
  return presentOrNone<ParagraphIndent>({
    leftTwips: integerOf(indent['w:left'] ?? indent['w:start']),
    rightTwips: integerOf(indent['w:right'] ?? indent['w:end']),
  })
}

function paraSpacingOf(pPr: XNode): TableStyleDisplay['paraSpacing'] {
  const spacing = attrsOf(findChild(pPr, 'w:spacing') ?? {})
  const twips = (value: string | undefined): number | undefined => {
    const number = integerOf(value)
    // Zero passes, since it says that there is no space, which differs from saying nothing.
    // Negative distances are dropped.
    return number !== undefined && number >= 0 ? number : undefined
  }
  const around = present({ beforeTwips: twips(spacing['w:before']), afterTwips: twips(spacing['w:after']) })
  return presentOrNone({ ...around, ...roundedLineSpacingOf(spacing) })
}
