// Rows and columns under change tracking. A column has no element of its own in the file: each of its cells says that it was inserted
// or deleted. What was deleted keeps its place until that is decided.

import { Slice, type Node, type ResolvedPos } from 'prosemirror-model'
import { Selection, type EditorState, type Transaction } from 'prosemirror-state'
import type { CellSelection } from 'prosemirror-tables'
import { ReplaceStep, type Step } from 'prosemirror-transform'

export type Range = readonly [from: number, to: number]

const TAKEN = 'taken-parts'

/** `parts` are the rows or cells that the transaction takes out of a table. */
export function takingOut(tr: Transaction, parts: readonly number[]): Transaction {
  return tr.setMeta(TAKEN, parts)
}

export function takenParts(tr: Transaction): readonly number[] | undefined {
  return tr.getMeta(TAKEN)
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
  return next.setSelection(Selection.fromJSON(next.doc, tr.selection.toJSON()))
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
