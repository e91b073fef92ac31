// The parts that belong to one worksheet and count in its rows and columns.

import {
  relationshipIdOf,
  relationshipKind,
  relsPathFor,
  resolveRelTarget,
  type PackageEditor,
  type Relationship,
} from '../../../office-graphics/package'
import { isMerge, isShifting, type StructuralOp } from '../grid/operations'
import { ElementFinder, element, readRoot, startTags } from '../../../office-graphics/markup'
import { applySplices } from '../../../office-graphics/xml'
import { contextOfOwnPart, shiftFormulaText } from '../references/formula-references'
import { StructuralShiftError, toSheetShifts, type SheetShifts } from '../references/shifts'
import { shiftDrawingAnchors } from './drawing-anchors'
import { rewriteAllFormulas, type FormulaPart } from './formula-texts'
import { shiftNoteShapes, shiftNotes } from './notes'
import { shiftPivotTable } from './pivots'
import { shiftTablePart } from './table-parts'

/**
 * Carries a change of rows and columns from a worksheet over to the parts it is related to.
 * shiftAnchoredSheetParts first checks that the drawings and tables named in the worksheet have
 * relationships, then picks a function for each relationship by its kind, and writes back the
 * texts that changed. The ids it answers are meant for withoutTableParts, which drops their
 * entries from the worksheet. The worksheet text itself is only read during the shift.
 */
type PartShift = (xml: string, ops: readonly StructuralOp[], shifts: SheetShifts) => string

/**
 * A kind that isn't listed here is left untouched. For drawings, the formulas are rewritten in the
 * text whose anchors or boxes have already moved, so that both changes end up in one result.
 */
const SHIFTED_KINDS: Record<string, PartShift> = {
  drawing: (xml, _, shifts) => shiftOwnFormulas(shiftDrawingAnchors(xml, shifts), 'drawing', shifts),
  table: shiftTablePart,
  comments: (xml, _, shifts) => shiftNotes(xml, 'comment', shifts),
  threadedComment: (xml, _, shifts) => shiftNotes(xml, 'threadedComment', shifts),
  vmlDrawing: (xml, _, shifts) => shiftOwnFormulas(shiftNoteShapes(xml, shifts), 'drawing', shifts),
  ctrlProp: (xml, _, shifts) => shiftOwnFormulas(xml, 'control', shifts),
  pivotTable: (xml, _, shifts) => shiftPivotTable(xml, shifts),
}

/** Answers the relationships of tables that went with all their cells. */
export async function shiftAnchoredSheetParts(
  editor: PackageEditor,
  worksheetPath: string,
  worksheetXml: string,
  ops: readonly StructuralOp[],
): Promise<ReadonlySet<string>> {
  const gone = new Set<string>()
  // Merges get through as well, because the table function is given the operations themselves. The
  // shifts below come from the shifting ones alone.
  if (!ops.some(op => isShifting(op) || isMerge(op))) return gone
  const shifts = toSheetShifts(ops.filter(isShifting))
  const relsPath = relsPathFor(worksheetPath)
  const anchored = anchoredParts(worksheetXml)
  if (!editor.has(relsPath)) {
    if (anchored.length === 0) return gone
    throw new StructuralShiftError(`${worksheetPath} has anchored parts but ${relsPath} is missing — rows/columns cannot shift here.`)
  }
  const relationships = await editor.relationshipsOf(worksheetPath)
  // All ids are checked before the first part is written, so a worksheet with a dangling reference
  // is refused while its parts are still unchanged.
  for (const { id, kind } of anchored) {
    if (relationships.some(relationship => relationship.id === id)) continue
    throw new StructuralShiftError(
      `${worksheetPath} references ${kind} ${id} but its relationship is missing — rows/columns cannot shift here.`,
    )
  }
  for (const { id, type, target, external } of relationships) {
    const shift = SHIFTED_KINDS[relationshipKind(type)]
    if (!shift || external) continue
    const path = resolveRelTarget(worksheetPath, target)
    if (!editor.canPatch(path))
      throw new StructuralShiftError(`${path} is too large to rewrite — rows/columns cannot shift here.`, { code: 'too-large' })
    const old = await editor.readText(path)
    const shifted = shift(old, ops, shifts)
    // An empty text means that nothing of the part is left. The part goes at once, but its entry
    // in the worksheet remains until the caller uses the id to remove it.
    if (shifted === '' && id !== undefined) {
      gone.add(id)
      await editor.removePartOf(worksheetPath, path)
    } else if (shifted !== old) editor.write(path, shifted)
  }
  // Nobody shall find in the file where the links of removed cells led.
  const links = linkIds(worksheetXml)
  // The ids come from the worksheet text as given, so the links of removed cells must already be
  // out of it. Otherwise their relationships count as in use and stay.
  const isLost = ({ id, type }: Relationship): boolean => relationshipKind(type) === 'hyperlink' && id !== undefined && !links.has(id)
  if (relationships.some(isLost)) await editor.removeRelationships(worksheetPath, isLost)
  return gone
}

/** The list of a worksheet's tables without those. */
export function withoutTableParts(xml: string, gone: ReadonlySet<string>): string {
  const list = readRoot(xml)?.children.find(({ name }) => name === 'tableParts')
  if (!list || gone.size === 0) return xml
  const all = Array.from(new ElementFinder(xml).all('tablePart', list.contentFrom, list.contentTo))
  const left = all.map(({ from, to }) => xml.slice(from, to)).filter(tag => !gone.has(relationshipIdOf(tag) ?? ''))
  // The count is written anew: if one of three tables went, it becomes 2. With none left, the
  // whole list goes.
  const insert = left.length > 0 ? element('tableParts', { count: left.length }, left.join('')) : ''
  return applySplices(xml, [{ from: list.from, to: list.to, insert }])
}

function linkIds(xml: string): ReadonlySet<string | undefined> {
  const links = readRoot(xml)?.children.find(({ name }) => name === 'hyperlinks')
  // A link without a relationship adds undefined, which does no harm since isLost asks for a
  // defined id first. Without a list of links the set is empty, and every hyperlink relationship
  // counts as lost.
  return new Set(links && startTags(xml.slice(links.from, links.to), 'hyperlink').map(tag => relationshipIdOf(tag)))
}

function shiftOwnFormulas(xml: string, part: FormulaPart, shifts: SheetShifts): string {
  return rewriteAllFormulas(xml, part, formula => shiftFormulaText(formula, contextOfOwnPart(shifts)))
}

function anchoredParts(xml: string): { id: string; kind: 'drawing' | 'table' }[] {
  const children = readRoot(xml)?.children ?? []
  const finder = new ElementFinder(xml)
  const tables = children
    .filter(child => child.name === 'tableParts')
    .flatMap(({ contentFrom, contentTo }) => [...finder.all('tablePart', contentFrom, contentTo)])
  const drawings = children.filter(child => child.name === 'drawing')
  return [...drawings, ...tables].flatMap(({ name, from, contentFrom }) => {
    const id = relationshipIdOf(xml.slice(from, contentFrom))
    // An element without a relationship id is skipped, so the check for missing relationships
    // never sees it.
    return id === undefined ? [] : [{ id, kind: name === 'drawing' ? ('drawing' as const) : ('table' as const) }]
  })
}
