// The rows, columns and merged cells of one worksheet after all that a user did to them.

import { applySplices } from '../../../office-graphics/xml'
import { putChild, readRoot, setAttrs } from '../../../office-graphics/markup'
import { shiftObjectAnchors } from '../dependents/drawing-anchors'
import { WORKSHEET_ORDER } from '../markup/schema-orders'
import type { ShiftContext } from '../references/formula-references'
import { applyColumnOps, columnOutlineLevel, type StyleResolver } from './columns'
import { applyMergeOps } from './merges'
import type { StructuralOp } from './operations'
import { shiftPageBreaks } from './page-breaks'
import { applyRowAttributes, rowOutlineLevel } from './row-attributes'
import { shiftCells, type Overwritten } from './shift-cells'
import { shiftFeatures } from './shift-features'

/** `context` holds the shifts of this sheet, which is its home, and those of all others that the save changes. */
export function applyStructuralOps(
  xml: string,
  ops: readonly StructuralOp[],
  context: ShiftContext,
  resolveStyle?: StyleResolver,
  overwritten?: Overwritten,
): string {
  let sheet = shiftWorksheet(xml, context, overwritten)
  sheet = applyRowAttributes(sheet, ops)
  sheet = applyColumnOps(sheet, ops, resolveStyle)
  sheet = applyMergeOps(sheet, ops)
  return ops.some(op => 'level' in op) ? syncOutlineSummaryLevels(sheet) : sheet
}

/** Moves cells, and follows with every reference. For a sheet without shifts of its own, only its formulas change. */
export function shiftWorksheet(xml: string, context: ShiftContext, overwritten?: Overwritten): string {
  const shifts = context.home === undefined ? undefined : context.sheets.get(context.home)
  // A sheet without a "!" names no other.
  if (context.sheets.names.length === 0 || (!shifts && !xml.includes('!'))) return xml
  const sheet = shiftFeatures(shiftCells(xml, context, overwritten), context, overwritten?.children)
  return shifts ? shiftObjectAnchors(shiftPageBreaks(sheet, shifts), shifts) : sheet
}

/** Programs make room beside the sheet for as many outline levels as it says it has. */
function syncOutlineSummaryLevels(xml: string): string {
  const root = readRoot(xml)
  const levels = { outlineLevelRow: rowOutlineLevel(xml) || null, outlineLevelCol: columnOutlineLevel(xml) || null }
  const old = root?.children.find(child => child.name === 'sheetFormatPr')
  if (!root || (!old && !levels.outlineLevelRow && !levels.outlineLevelCol)) return xml
  if (old)
    return applySplices(xml, [{ from: old.from, to: old.contentFrom, insert: setAttrs(xml.slice(old.from, old.contentFrom), levels) }])
  const element = setAttrs('<sheetFormatPr defaultRowHeight="15"/>', levels)
  return applySplices(xml, [putChild(xml, root, WORKSHEET_ORDER, 'sheetFormatPr', element)])
}
