// The merged cells of a worksheet.

import { applySplices } from '../../../office-graphics/xml'
import { ElementFinder, attributeText, putChild, rawAttr, readRoot } from '../../../office-graphics/markup'
import { WORKSHEET_ORDER } from '../markup/schema-orders'
import { toRef } from '../references/a1'
import { moveRefRange } from '../references/formula-references'
import { StructuralShiftError, toSheetShifts, type SheetShifts, type ShiftingOp } from '../references/shifts'
import { isMerge, isShifting, type StructuralOp } from './operations'

/** Nothing checks here that areas overlap: the page does not let them. */
export function applyMergeOps(xml: string, ops: readonly StructuralOp[]): string {
  if (!ops.some(op => isMerge(op) || isShifting(op))) return xml
  const root = readRoot(xml)
  if (!root?.children.some(child => child.name === 'sheetData')) throw new StructuralShiftError('Worksheet has no sheetData element.')
  const section = root.children.find(child => child.name === 'mergeCells')
  const old = section ? readMerges(xml, section.contentFrom, section.contentTo) : []
  let merges = [...old]
  // Shifts are gathered and applied together. They must be flushed before each merge operation,
  // because its range counts positions after the shifts before it and none of those that follow.
  let shifts: ShiftingOp[] = []
  const moveMerges = (): void => {
    if (shifts.length > 0) merges = merges.flatMap(merge => movedMerge(merge, toSheetShifts(shifts)) ?? [])
    shifts = []
  }
  for (const op of ops) {
    if (isShifting(op)) shifts.push(op)
    if (!isMerge(op)) continue
    moveMerges()
    const area = toRef(op.range)
    // Unmerging goes by the exact reference: with B2:C3 in the list, only a range that toRef
    // writes as B2:C3 takes it out.
    if (op.kind === 'merge-cells') merges.push(area)
    else merges = merges.filter(merge => merge !== area)
  }
  moveMerges()
  // Merging an area and unmerging it again ends with the old list, and the text then goes back
  // untouched.
  if (merges.join(' ') === old.join(' ')) return xml
  const elements = merges.map(merge => `<mergeCell${attributeText('ref', merge)}/>`).join('')
  const after = merges.length === 0 ? '' : `<mergeCells${attributeText('count', merges.length)}>${elements}</mergeCells>`
  return applySplices(xml, [putChild(xml, root, WORKSHEET_ORDER, 'mergeCells', after)])
}

/** Null when no two cells are left to merge: readers take a file with such an area for damaged. */
function movedMerge(merge: string, shifts: SheetShifts): string | null {
  const moved = moveRefRange(merge, shifts)
  const [first, last] = moved?.split(':') ?? []
  // Equal ends mean one cell: an area that shrinks to A1:A1 is dropped, as is one that is gone
  // altogether. One that did not move is kept even if the file already had it as a single cell, so
  // the shift alters only what it touches.
  return moved !== merge && first === last ? null : moved
}

function readMerges(xml: string, from: number, to: number): string[] {
  return Array.from(new ElementFinder(xml).all('mergeCell', from, to), ({ from, to }) => rawAttr(xml.slice(from, to), 'ref') ?? '')
}
