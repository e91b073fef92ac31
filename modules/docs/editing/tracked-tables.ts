// Rows and columns under change tracking. A column has no element of its own in the file: each of its cells says that it was inserted
// or deleted. What was deleted keeps its place until that is decided.

import { Slice, type Node, type ResolvedPos } from 'prosemirror-model'
import { Selection, type Command, type EditorState, type Transaction } from 'prosemirror-state'
import { TableMap, removeColumn, removeRow as removePlainRow, type CellSelection } from 'prosemirror-tables'
import { ReplaceStep, type Step, type Transform } from 'prosemirror-transform'

export type Range = readonly [from: number, to: number]

const TAKEN = 'taken-parts'
const RESHAPED = 'reshaped-cells'
/** Who names a row or a column need not say what is selected. */
const NOWHERE = { left: 0, top: 0, right: 0, bottom: 0 }

/** `parts` are the rows or cells that the transaction takes out of a table. */
export function takingOut(tr: Transaction, parts: readonly number[]): Transaction {
  return tr.setMeta(TAKEN, parts)
}

export function takenParts(tr: Transaction): readonly number[] | undefined {
  return tr.getMeta(TAKEN)
}

/** Cells that are merged or split stand at once: the format can only tell of those merged downwards. Their text keeps its changes. */
export function reshaping(command: Command): Command {
  return (state, dispatch, view) => command(state, dispatch && (tr => dispatch(tr.setMeta(RESHAPED, true))), view)
}

export function isReshaping(tr: Transaction): boolean {
  return tr.getMeta(RESHAPED) === true
}

/** Pasted cells take the place of others. Here these stay, and only their text is another: places are the same after both. */
export function withCellsKept(tr: Transaction, state: EditorState): Transaction {
  if (!tr.steps.some((step, index) => replacedCells(step, tr.docs[index]!))) return tr
  const next = state.tr
  tr.steps.forEach((step, index) => {
    const cells = replacedCells(step, tr.docs[index]!)
    if (!cells) next.step(step)
    for (const { from, to, content } of cells?.toReversed() ?? []) next.step(new ReplaceStep(from, to, new Slice(content, 0, 0)))
  })
  next.setSelection(Selection.fromJSON(next.doc, tr.selection.toJSON()))
  for (const key of ['uiEvent', 'paste']) if (tr.getMeta(key) !== undefined) next.setMeta(key, tr.getMeta(key))
  return tr.scrolledIntoView ? next.scrollIntoView() : next
}

function replacedCells(step: Step, doc: Node): { from: number; to: number; content: Node['content'] }[] | undefined {
  if (!(step instanceof ReplaceStep) || step.slice.content.firstChild?.type.name !== 'table_cell') return undefined
  const cells: { from: number; to: number; content: Node['content'] }[] = []
  let at = step.from
  for (const { attrs, content } of step.slice.content.content) {
    const old = at < step.to ? doc.nodeAt(at) : null
    if (old?.type.name !== 'table_cell' || old.attrs.colspan !== attrs.colspan || old.attrs.rowspan !== attrs.rowspan) return undefined
    cells.push({ from: at + 1, to: at + old.nodeSize - 1, content })
    at += old.nodeSize
  }
  return at === step.to ? cells : undefined
}

/** Selected cells, one by one, so that columns are decided alone; rows as a whole where all of their cells are selected. */
export function selectedParts(selection: CellSelection): Range[] {
  const cells: Range[] = []
  selection.forEachCell((cell, at) => cells.push([at, at + cell.nodeSize]))
  if (!selection.isRowSelection()) return cells
  const { doc } = selection.$anchorCell
  const [first, last] = [Math.min(...cells.map(([at]) => at)), Math.max(...cells.map(([at]) => at))]
  return [[doc.resolve(first).before(), doc.resolve(last).after()]]
}

export function isPartOfTable({ type }: Node): boolean {
  return type.name === 'table_row' || type.name === 'table_cell'
}

/** The place of the table around all others that `$at` lies in. */
export function outerTable($at: ResolvedPos): number {
  let depth = 1
  while ($at.node(depth).type.name !== 'table') depth++
  return $at.before(depth)
}

/** A cell whose row is deleted, but that also lies in others: these take it over with its text. */
export function outlivesRow($cell: ResolvedPos, from: number, to: number): boolean {
  const { rowspan } = $cell.nodeAfter!.attrs
  return rowspan > 1 && from < $cell.start() && $cell.posAtIndex($cell.index(-1) + rowspan, -1) > to
}

/** One of several. Cells that also lie in others become lower. */
export function removeRow(tr: Transform, $row: ResolvedPos): void {
  const table = $row.parent
  const map = TableMap.get(table)
  if (map.problems) tr.delete($row.pos, $row.pos + $row.nodeAfter!.nodeSize)
  else removePlainRow(tr as Transaction, { ...NOWHERE, map, table, tableStart: $row.start() }, $row.index())
}

/**
 * Takes rows and cells out that were deleted, or whose insertion was rejected: then the other columns get their room back. Where only
 * some cells of a column go, the rest of their row moves up. `parts` are places before the first step.
 */
export function takeOutParts(tr: Transform, parts: readonly number[], givesRoom: boolean, removeBlock: (at: number) => void): void {
  const now = (places: readonly number[]): number[] =>
    places.map(at => tr.mapping.mapResult(at)).flatMap(({ pos, deletedAfter }) => (deletedAfter ? [] : [pos]))
  const tables = new Map<number, { rows: number[]; cells: number[] }>()
  for (const at of parts) {
    const $at = tr.before.resolve(at)
    const isRow = $at.parent.type.name === 'table'
    const table = $at.before(isRow ? $at.depth : -1)
    const gone = tables.get(table) ?? { rows: [], cells: [] }
    tables.set(table, gone)
    gone[isRow ? 'rows' : 'cells'].push(at)
  }
  // A table inside a cell comes after the one around it.
  for (const [table, { rows, cells }] of Array.from(tables).toSorted(([one], [other]) => other - one)) {
    for (const at of now([table])) {
      if (rows.length === tr.doc.nodeAt(at)!.childCount) removeBlock(at)
      else if (cells.length > 0) takeOutColumns(tr, at, new Set(now(cells)), givesRoom, removeBlock)
    }
    // Whole columns have gone by now, and with them perhaps the table.
    for (const part of [...cells, ...rows].toSorted((one, other) => other - one)) now([part]).forEach(removeBlock)
  }
}

function takeOutColumns(tr: Transform, at: number, gone: ReadonlySet<number>, givesRoom: boolean, removeBlock: (at: number) => void): void {
  const table = tr.doc.nodeAt(at)!
  const map = TableMap.get(table)
  // Where rows are of unequal length nobody can tell which cells are one column.
  const columns = map.problems ? [] : goneColumns(table, map, offset => gone.has(at + 1 + offset))
  if (columns.length === 0) return
  if (columns.length === map.width) return removeBlock(at)
  for (const column of columns.toReversed()) {
    const now = tr.doc.nodeAt(at)!
    removeColumn(tr as Transaction, { ...NOWHERE, map: TableMap.get(now), table: now, tableStart: at + 1 }, column)
  }
  const widths = table.attrs.columns as readonly number[]
  if (widths.length !== map.width) return
  const kept = widths.filter((_, column) => !columns.includes(column))
  const factor = givesRoom ? total(widths) / (total(kept) || 1) : 1
  const shared = kept.map(width => wholeAgain(width * factor))
  tr.setNodeAttribute(at, 'columns', shared)
}

/** Cells that also lie in other columns only become narrower. */
function goneColumns(table: Node, map: TableMap, isGone: (offset: number) => boolean): number[] {
  const columns = Array.from({ length: map.width }, (_, column) => map.map.filter((_cell, index) => index % map.width === column))
  return columns.flatMap((offsets, column) => {
    const goes = (offset: number): boolean => {
      const { colspan, isGap } = table.nodeAt(offset)!.attrs
      return isGone(offset) || isGap || colspan > 1
    }
    return offsets.some(isGone) && offsets.every(goes) ? [column] : []
  })
}

/** Widths that were whole twips before the column came are so once it has gone. */
function wholeAgain(width: number): number {
  const whole = Math.round(width)
  return Math.abs(width - whole) < 0.001 ? whole : width
}

function total(widths: readonly number[]): number {
  return widths.reduce((sum, width) => sum + width, 0)
}
