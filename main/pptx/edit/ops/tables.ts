// Tables and charts that are there.

import { TABLE_FLAGS, type TableFlags } from '../../model'
import { editChartElement, editTableStyle, ensureRunLinkRels, ensureTableStyle, markChartEditable, type TableStyleEdit } from '../../writer'
import { ANCHORS } from '../elements/body-properties'
import { refreshElement } from '../elements/edit-element'
import { readChartPatch } from '../script/charts'
import type { EditOp, OpContext, OpResult, Operation } from '../script/edit-op'
import {
  between,
  isFields,
  isLength,
  isText,
  oneOf,
  readFields,
  requireBoolean,
  requireHexColor,
  requireText,
  type FieldCheck,
  type Fields,
} from '../script/fields'
import { MAX_LINE } from '../script/paints'
import { readParagraphs } from '../script/paragraphs'
import { ensure, needs } from '../script/refusals'
import { resolveElement, type EditTarget } from '../script/targets'
import { isElementXml } from '../script/xml-fields'
import { withCellAnchor, withCellTexts } from '../tables/cells'
import { MERGE_EDITS, withMerge, type MergeEdit } from '../tables/merges'
import { withColumnWidth, withRowHeight } from '../tables/sizes'
import { STRUCTURE_EDITS, withStructure, type StructureEdit } from '../tables/structure'
import { applyEditParagraphs } from '../text/edited-paragraphs'
import { elementEdit } from './element-edit'

/**
 * Used both to resolve the target and, through tableEdit, to write it, so the two steps accept the
 * same element types.
 */
const TABLE = { types: ['table'] } as const

/** Many cells at once: a long table would be written and read anew for each. */
export const setTableCell: Operation = (op, ctx) => {
  const target = resolveElement(ctx, op, TABLE)
  // An op without a cells array is itself read as the one cell, with row, col and paragraphs
  // beside its name.
  const cells: unknown[] = Array.isArray(op.cells) ? op.cells : [op]
  const texts = cells.map(cell => {
    // An entry that is no object becomes an empty one, so it meets the refusal below instead of
    // throwing here.
    const { row, col, paragraphs }: Fields = isFields(cell) ? cell : {}
    needs(op, typeof row === 'number' && typeof col === 'number' && Array.isArray(paragraphs), '"row", "col" and "paragraphs".')
    // A cell outside the table counts as having no paragraphs yet. It is not refused here; the
    // refusal handed to tableEdit is worded for it and lists all the cells of the op.
    const old = target.el.rows[row]?.[col]?.text?.paragraphs ?? []
    return { row, col, paragraphs: applyEditParagraphs(old, readParagraphs(ctx, op, paragraphs)) }
  })
  const names = texts.map(({ row, col }) => `(${row}, ${col})`).join(', ')
  return tableEdit(op, ctx, target, `cell ${names} does not exist on table "${target.el.id}".`, xml => {
    // Relationships for the links of all cells are seen to before the XML is rewritten, because a
    // link in a run refers to its target through a relationship of the slide part.
    for (const { paragraphs } of texts) ensureRunLinkRels(ctx.opened, target.slide, paragraphs)
    return withCellTexts(xml, texts)
  })
}

/**
 * Only merge-block needs an end cell. The other kinds still carry toRow and toCol when both are
 * numbers; one without the other is dropped.
 */
export const tableMerge: Operation = (op, ctx) => {
  const target = resolveElement(ctx, op, TABLE)
  const { kind, row, col, toRow, toCol } = op
  const isMerge = MERGE_EDITS.includes(kind as MergeEdit['kind']) && typeof row === 'number' && typeof col === 'number'
  needs(op, isMerge, '"kind", "row" and "col".')
  const hasEnd = typeof toRow === 'number' && typeof toCol === 'number'
  needs(op, kind !== 'merge-block' || hasEnd, '"toRow" and "toCol".')
  const edit = { kind, row, col, ...(hasEnd && { toRow, toCol }) } as MergeEdit
  // Worded before the edit runs. The checks above cover only the kind and the number types, so
  // merge boundaries can be judged only against the XML itself.
  const refusal = `${edit.kind} is not possible at (${edit.row}, ${edit.col}) — check merge boundaries.`
  return tableEdit(op, ctx, target, refusal, xml => withMerge(xml, edit), { elementId: target.el.id })
}

/**
 * The new place counts as before the index only when before is literally true; left out, it is
 * false. The width of the slide goes along with the edit.
 */
export const tableStructure: Operation = (op, ctx) => {
  const target = resolveElement(ctx, op, TABLE)
  const { kind, index } = op
  needs(op, STRUCTURE_EDITS.includes(kind as StructureEdit['kind']) && typeof index === 'number', '"kind" and "index".')
  const edit = { kind, index, before: op.before === true } as StructureEdit
  const refusal = `${edit.kind} at index ${edit.index} failed (merges crossing the boundary?).`
  return tableEdit(op, ctx, target, refusal, xml => withStructure(xml, edit, ctx.opened.deck.size.cx), { elementId: target.el.id })
}

export const setTableRowHeight: Operation = (op, ctx) => {
  const target = resolveElement(ctx, op, TABLE)
  const { row, hEmu } = op
  // Only the type of row is checked here, while the height must pass as a length. Whether the row
  // exists shows when the XML is edited.
  needs(op, typeof row === 'number' && isLength(hEmu), '"row" and "hEmu".')
  return tableEdit(op, ctx, target, `row ${row} does not exist on "${target.el.id}".`, xml => withRowHeight(xml, row, hEmu))
}

/**
 * Works like the row height, with the column and its width in EMU.
 */
export const setTableColWidth: Operation = (op, ctx) => {
  const target = resolveElement(ctx, op, TABLE)
  const { col, wEmu } = op
  needs(op, typeof col === 'number' && isLength(wEmu), '"col" and "wEmu".')
  return tableEdit(op, ctx, target, `column ${col} does not exist on "${target.el.id}".`, xml => withColumnWidth(xml, col, wEmu))
}

export const setTableCellAnchor: Operation = (op, ctx) => {
  const target = resolveElement(ctx, op, TABLE)
  const { row, col, anchor } = op
  needs(op, typeof row === 'number' && typeof col === 'number', '"row" and "col".')
  // Asks for an own key, so names inherited from Object.prototype, such as "toString", are not
  // taken for anchors. The cast further down relies on this check.
  needs(op, isText(anchor) && Object.hasOwn(ANCHORS, anchor), '"anchor": top/middle/bottom.')
  const refusal = `cell (${row}, ${col}) does not exist on "${target.el.id}".`
  return tableEdit(op, ctx, target, refusal, xml => withCellAnchor(xml, row, col, anchor as keyof typeof ANCHORS))
}

/**
 * Does not go through tableEdit: the writer changes the table on the slide directly, so the
 * element has to be refreshed here. All fields are read before the returned function is made.
 */
export const setTableStyle: Operation = (op, ctx) => {
  const { slide, el } = resolveElement(ctx, op, TABLE)
  const { edit, stylePart } = op
  needs(op, isFields(edit), '"edit": a TableStyleEdit object.')
  const style = readTableStyle(op, edit)
  const { styleId, styleDefXml } = isFields(stylePart) ? stylePart : {}
  const isDefined = isText(styleId) && isElementXml(styleDefXml, 'a:tblStyle')
  // A missing or null stylePart means no definition comes along. One that is only half filled is
  // refused instead of being ignored.
  ensure(op, stylePart == null || isDefined, '"stylePart" must be {styleId, styleDefXml}.')
  return () => {
    // The definition goes in before the table is edited, since table properties may name a style
    // by its id.
    if (isDefined) ensureTableStyle(ctx.opened.archive, { styleId, styleDefXml })
    ensure(op, editTableStyle(slide, el.id, style), `table "${el.id}" rejected the style edit.`)
    // Comes after the check, so a rejected edit refreshes nothing.
    refreshElement(ctx.opened, slide, el.id)
    return { after: edit }
  }
}

export const setChart: Operation = (op, ctx) => {
  const { index, slide, el } = resolveElement(ctx, op, { types: ['chart'] })
  needs(op, isFields(op.patch), '"patch": a chart edit object.')
  const patch = readChartPatch(op, op.patch)
  return () => {
    // Kept as a function because it may run twice. If the first try succeeds, the chart is left
    // unmarked; if marking fails, there is no second try.
    const edit = (): boolean => editChartElement(ctx.opened, index, el.id, patch)
    // What takes a new chart needs the mark of those that may be written anew.
    const isEdited = edit() || (markChartEditable(slide, el.id) && edit())
    ensure(op, isEdited, `chart "${el.id}" rejected the edit.`)
    refreshElement(ctx.opened, slide, el.id)
    // Reports the patch as the caller wrote it, not the form that readChartPatch made of it.
    return { after: op.patch }
  }
}

/**
 * Shared by the operations that rewrite a table's XML. Each gives a function from the old XML to
 * the new, which may return undefined, and a refusal worded for its own case.
 */
function tableEdit(
  op: EditOp,
  ctx: OpContext,
  target: Pick<EditTarget, 'slide' | 'el'>,
  refusal: string,
  edit: (xml: string) => string | undefined,
  after?: unknown,
): () => OpResult {
  return elementEdit(op, ctx, target, { ...TABLE, refusal, edit, after })
}

function readTableStyle(op: EditOp, edit: Fields): TableStyleEdit {
  const { tblPrXml, shadingColor, cells } = edit
  ensure(op, tblPrXml == null || isElementXml(tblPrXml, 'a:tblPr'), '"edit.tblPrXml" must be a table-properties element.')
  // Asks only that row and col are numbers. Whether the table has such a cell is not looked at
  // here.
  const isPlace = (cell: unknown): boolean => isFields(cell) && typeof cell.row === 'number' && typeof cell.col === 'number'
  ensure(op, cells == null || (Array.isArray(cells) && cells.every(isPlace)), '"edit.cells" must be an array of {row, col}.')
  // Each name in TABLE_FLAGS gets the boolean check, so a flag added to that list is covered
  // without a change here. The word "none" is let through as a shading colour by checking it as
  // text rather than as hex. The cells bypass readFields and are passed on as given, their shape
  // having been checked above.
  return {
    ...readFields<TableStyleEdit>(op, edit, 'edit.', {
      tblPrXml: requireText,
      ...(Object.fromEntries(TABLE_FLAGS.map(name => [name, requireBoolean])) as Record<keyof TableFlags, FieldCheck>),
      rtl: requireBoolean,
      shadingColor: shadingColor === 'none' || shadingColor === '' ? requireText : requireHexColor,
      borderPreset: oneOf('all', 'none'),
      borderColor: requireHexColor,
      borderWidthEmu: between(0, MAX_LINE),
      clearDirectFormatting: requireBoolean,
    }),
    ...(Array.isArray(cells) && { cells }),
  }
}
