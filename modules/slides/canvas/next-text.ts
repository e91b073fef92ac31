// Where the keys lead on from an open text: to the next cell of its table, or to the next place of the slide.

import type { RenderNode } from '../../../main/slides/render/channels'
import { findNode, hasText, isTitle, nameOf, ownNodes, targetOf } from '../deck/nodes'
import { structureOps } from '../editing/merged-cells'
import { addSlide } from '../deck/slide-edits'
import type { Cell } from '../text/text-editing'
import type { SlidesDesk } from '../desk/desk'

/** Behind the last one begins a new row. */
export function toNextCell(desk: SlidesDesk, step: 1 | -1): void {
  const { editor, text } = desk
  const { name, cell } = text.focus!
  const node = nodeWithKeys(desk)
  if (!cell || node?.type !== 'table') return
  const { row } = cell
  const isHere = (other: Cell): boolean => other.row === row && other.col === cell.col
  const columns = node.gridX.length - 1
  // A row that has just begun is not drawn yet.
  const cells: Cell[] = node.cells.some(isHere)
    ? node.cells
    : [...node.cells, ...Array.from({ length: columns }, (_, col) => ({ row, col }))]
  const next = cells[cells.findIndex(isHere) + step]
  if (next) return void text.open(name, { row: next.row, col: next.col })
  if (step < 0) return
  const last = Math.max(row, node.gridY.length - 2)
  const added = editor.editShown(({ id, slide }) => {
    const found = findNode(slide, editor.slides.nameNow(name))
    if (found?.node.type !== 'table') return []
    const ops = structureOps(found.node, { kind: 'insert-row', index: last, before: false })
    return ops.map(op => ({ ...op, ...targetOf(id, found) }))
  })
  text.waitFor(added)
  void text.open(name, { row: last + 1, col: 0 })
}

/** A title has no levels, so Tab leads on from it as it does from any field. */
export function isInTitle(desk: SlidesDesk): boolean {
  const node = nodeWithKeys(desk)
  return node !== undefined && isTitle(node)
}

/** That in whose text the keys go. */
function nodeWithKeys({ editor, text }: SlidesDesk): RenderNode | undefined {
  return editor.shown && findNode(editor.shown.slide, editor.slides.nameNow(text.focus!.name))?.node
}

/** Of those that the layout gives. Behind the last one comes a new slide. */
export function toNextPlace({ editor, text }: SlidesDesk, step: 1 | -1): void {
  const { shown } = editor
  if (!shown) return
  const places = ownNodes(shown.slide).filter(node => hasText(node) && node.placeholder !== undefined)
  const names = places.map(nameOf)
  const next = names[names.indexOf(editor.slides.nameNow(text.focus!.name)) + step]
  if (next !== undefined) void text.open(next, undefined)
  else if (step > 0) {
    text.close()
    void addSlide(editor)
  }
}
