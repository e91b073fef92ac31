// What goes when a deletion is accepted or an insertion rejected, and is more than text: the ends of paragraphs, blocks, rows and columns.

import type { Node, ResolvedPos } from 'prosemirror-model'
import type { Transaction } from 'prosemirror-state'
import { TableMap, removeColumn, removeRow as removePlainRow } from 'prosemirror-tables'
import type { Transform } from 'prosemirror-transform'

/** Who names a row or a column need not say what is selected. */
const NOWHERE = { left: 0, top: 0, right: 0, bottom: 0 }

/** Between two paragraphs a bookmark or the like may begin or end, which nobody sees. */
export function rangeMarksAt($at: ResolvedPos): readonly Node[] {
  const marks: Node[] = []
  let next = $at.nodeAfter
  for (let index = $at.index() + 1; next && isRangeMark(next); index++) {
    marks.push(next)
    next = $at.parent.maybeChild(index)
  }
  return next?.isTextblock ? marks : []
}

export function isRangeMark({ type, attrs }: Node): boolean {
  return type.name === 'kept' && /^w:\w+(?:Start|End)$/.test(attrs.block?.label ?? '')
}

/**
 * The paragraph goes on with the next one, whose mark is then that of both. `wasInserted`: the mark had come between them, and of the two
 * the paragraph stays that was there before.
 */
export function removeMark(tr: Transform, at: number, wasInserted: boolean): void {
  at += clearWay(tr, at + tr.doc.nodeAt(at)!.nodeSize, at)
  const now = tr.doc.nodeAt(at)!
  const end = at + now.nodeSize
  const { parent, nodeAfter: next } = tr.doc.resolve(end)
  // An empty paragraph gives way, unless the other one is new or was split off from it.
  const isOlder = wasInserted && next?.isTextblock && now.attrs.source !== null && [null, now.attrs.source].includes(next.attrs.source)
  const givesWay = now.content.size === 0 && !isOlder
  if (givesWay && parent.childCount > 1) tr.delete(at, end)
  else if (next?.isTextblock) {
    const { attrs } = wasInserted && now.attrs.source === null && next.attrs.source !== null ? next : now
    tr.join(end).setNodeMarkup(at, undefined, { ...attrs, change: next.attrs.change })
  }
}

/** Starts that lie between two paragraphs go before both of them, and ends behind. Answers how much came before. */
function clearWay(tr: Transform, from: number, before: number): number {
  const marks = rangeMarksAt(tr.doc.resolve(from))
  if (marks.length === 0) return 0
  const isStart = ({ attrs }: Node): boolean => attrs.block.label.endsWith('Start')
  const to = from + marks.length
  const starts = marks.filter(isStart)
  tr.insert(
    to + tr.doc.nodeAt(to)!.nodeSize,
    marks.filter(mark => !isStart(mark)),
  )
  tr.delete(from, to).insert(before, starts)
  return starts.length
}

/** A row, or a block that is one piece. A table goes with its last row, and the document keeps a paragraph. */
export function removeBlock(tr: Transform, at: number): void {
  const $at = tr.doc.resolve(at)
  if ($at.parent.childCount > 1 && $at.parent.type.name === 'table') removeRow(tr, $at)
  else if ($at.parent.childCount > 1) tr.delete(at, at + $at.nodeAfter!.nodeSize)
  else if ($at.depth > 0 && $at.parent.type.name !== 'story') removeBlock(tr, $at.before())
  else tr.replaceWith(at, at + $at.nodeAfter!.nodeSize, tr.doc.type.schema.node('paragraph'))
}

/**
 * Takes rows and cells out that were deleted, or whose insertion was rejected: then the other columns get their room back. Where only
 * some cells of a column go, the rest of their row moves up. `parts` are places before the first step.
 */
export function takeOutParts(tr: Transform, parts: readonly number[], givesRoom: boolean): void {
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
      if (rows.length === tr.doc.nodeAt(at)!.childCount) removeBlock(tr, at)
      else if (cells.length > 0) takeOutColumns(tr, at, new Set(now(cells)), givesRoom)
    }
    // Whole columns have gone by now, and with them perhaps the table.
    for (const part of [...cells, ...rows].toSorted((one, other) => other - one)) now([part]).forEach(at => removeBlock(tr, at))
  }
}

/** One of several. Cells that also lie in others become lower. */
function removeRow(tr: Transform, $row: ResolvedPos): void {
  const table = $row.parent
  const map = TableMap.get(table)
  if (map.problems) tr.delete($row.pos, $row.pos + $row.nodeAfter!.nodeSize)
  else removePlainRow(tr as Transaction, { ...NOWHERE, map, table, tableStart: $row.start() }, $row.index())
}

function takeOutColumns(tr: Transform, at: number, gone: ReadonlySet<number>, givesRoom: boolean): void {
  const table = tr.doc.nodeAt(at)!
  const map = TableMap.get(table)
  // Where rows are of unequal length nobody can tell which cells are one column.
  const columns = map.problems ? [] : goneColumns(table, map, offset => gone.has(at + 1 + offset))
  if (columns.length === 0) return
  if (columns.length === map.width) return removeBlock(tr, at)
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
