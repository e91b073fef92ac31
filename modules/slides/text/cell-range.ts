// Several cells of a table that are selected together: what is done then, is done to each of them.

import type { RenderTableCell, TableNode } from '../../../main/slides/render/channels'
import type { Store } from '../../editor'
import { editedText, paragraphFields, type EditedParagraph, type TextRange } from './edited-text'
import { endOf, type Cell, type TextEditing } from './text-editing'
import type { DeckEditor } from '../deck/deck-editor'
import { findNode, nameOf, targetOf } from '../deck/nodes'

export interface CellRange {
  slideId: string
  /** The table, by its name when they were selected. */
  name: string
  /** Where the selection began. */
  anchor: Cell
  head: Cell
}

/** What of the desk tells which cells are selected. */
export interface RangeDesk {
  readonly editor: DeckEditor
  readonly text: TextEditing
  readonly canvas: Pick<Store<{ cells: CellRange | undefined }>, 'snapshot' | 'change' | 'subscribe'>
}

/** The text of the first one is left. */
export function selectCells({ editor, text, canvas }: RangeDesk, name: string, anchor: Cell, head: Cell): void {
  const { slideId } = editor.snapshot
  if (slideId === undefined) return
  text.close()
  canvas.change({ cells: { slideId, name, anchor, head } })
}

/** Nothing while a single cell is written in, or something else is selected. */
export function selectedCells({ editor, text, canvas }: RangeDesk): { table: TableNode; cells: RenderTableCell[] } | undefined {
  const { cells: range } = canvas.snapshot
  const [found] = editor.selection
  if (!range || text.focus || editor.selection.length !== 1 || found?.node.type !== 'table') return undefined
  if (range.slideId !== editor.snapshot.slideId || editor.slides.nameNow(range.name) !== nameOf(found.node)) return undefined
  const cells = cellsBetween(found.node, range)
  return cells.length > 0 ? { table: found.node, cells } : undefined
}

function cellsBetween({ cells }: TableNode, { anchor, head }: Pick<CellRange, 'anchor' | 'head'>): RenderTableCell[] {
  const isBetween = (value: number, a: number, b: number): boolean => value >= Math.min(a, b) && value <= Math.max(a, b)
  return cells.filter(({ row, col }) => isBetween(row, anchor.row, head.row) && isBetween(col, anchor.col, head.col))
}

/** `change` gets the text of each, and all of it as a range. False when no cells are selected. */
export function editSelectedCells(
  desk: RangeDesk,
  change: (paragraphs: readonly EditedParagraph[], all: TextRange) => readonly EditedParagraph[],
): boolean {
  const { editor } = desk
  const selected = selectedCells(desk)
  if (!selected) return false
  const name = nameOf(selected.table)
  void editor.editShown(async ({ id, slide }) => {
    const found = findNode(slide, editor.slides.nameNow(name, id))
    if (!found) return []
    const edits = selected.cells.map(async ({ row, col }) => {
      const read = await editor.api.readText({ slide: id, el: nameOf(found.node), cell: { row, col } })
      if (!read) return []
      const paragraphs = change(editedText(read), { anchor: { para: 0, offset: 0 }, head: endOf(read) })
      return { row, col, paragraphs: paragraphFields(paragraphs, read) }
    })
    const cells = (await Promise.all(edits)).flat()
    return cells.length > 0 ? [{ op: 'setTableCell', ...targetOf(id, found), cells }] : []
  })
  return true
}

/** Their look stays. */
export function clearSelectedCells(desk: RangeDesk): boolean {
  return editSelectedCells(desk, ([first]) => [{ ...first!, runs: first!.runs.slice(0, 1).map(run => ({ ...run, text: '' })) }])
}
