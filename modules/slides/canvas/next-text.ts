// Where the keys lead on from an open text: to the next cell of its table, or to the next place of the slide.

import type { RenderNode, RenderTableCell, TableNode } from '../../../main/slides/render/channels'
import type { TextLayout } from '../../../main/slides/render/text/channels'
import { findNode, hasText, isTitle, nameOf, ownNodes, targetOf } from '../deck/nodes'
import { structureOps } from '../editing/merged-cells'
import { addSlide } from '../deck/slide-edits'
import { caretAt, lineAt, placeInLine } from '../text/caret-places'
import { compare, type TextPlace, type TextRange } from '../text/edited-text'
import { measureStart } from '../text/measure'
import { boxWithText, endOf, type Cell, type Draft, type OpenText, type TextChange, type TextEdit } from '../text/text-editing'
import { directionOf } from '../text/text-keys'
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

/** An arrow that finds no more text in its cell leads into the one beside it. `edit` is what the key does within. */
export function leavingCell(desk: SlidesDesk, key: string, edit: TextEdit): TextEdit {
  const run = (now: Draft): TextChange | undefined => {
    const next = compare(now.range.anchor, now.range.head) === 0 ? cellBeside(desk, key, now) : undefined
    return next ? { goOn: () => void desk.text.open(next.name, next.cell, next.rangeIn) } : edit.run(now)
  }
  return { ...edit, run }
}

interface NextCell {
  name: string
  cell: Cell
  rangeIn: (text: Pick<OpenText, 'lines' | 'paragraphs'>) => TextRange
}

const START: TextPlace = { para: 0, offset: 0 }

/** Nothing while there is more text in that direction. */
function cellBeside(desk: SlidesDesk, key: string, now: Draft): NextCell | undefined {
  const { name, cell } = desk.text.focus ?? {}
  const node = name === undefined ? undefined : nodeWithKeys(desk)
  const here = node?.type === 'table' ? node.cells.find(({ row, col }) => row === cell?.row && col === cell.col) : undefined
  if (node?.type !== 'table' || !here) return undefined
  const { lines, paragraphs, range } = now
  const { head } = range
  const into = (next: Cell | undefined, placeIn: (text: Pick<OpenText, 'lines' | 'paragraphs'>) => TextPlace): NextCell | undefined => {
    if (!next) return undefined
    const rangeIn: NextCell['rangeIn'] = text => ({ anchor: placeIn(text), head: placeIn(text) })
    return { name: name!, cell: { row: next.row, col: next.col }, rangeIn }
  }
  if (key === 'ArrowLeft' || key === 'ArrowRight') {
    const step = directionOf(key, now)
    if (compare(head, step > 0 ? endOf(paragraphs) : START) !== 0) return undefined
    return into(node.cells[node.cells.indexOf(here) + step], text => (step > 0 ? START : endOf(text.paragraphs)))
  }
  const isDown = key === 'ArrowDown'
  if (lineAt(lines, head) !== lines.at(isDown ? -1 : 0)) return undefined
  const x = caretAt(lines, head, measureStart)?.x ?? 0
  return into(cellOver(node, isDown ? here.row + (here.rowSpan ?? 1) : here.row - 1, here.col), text => {
    const line = text.lines.at(isDown ? 0 : -1)
    return line ? placeInLine(line, x, measureStart) : START
  })
}

/** Merged cells take several places. */
function cellOver({ cells }: TableNode, row: number, col: number): Cell | undefined {
  const covers = (cell: RenderTableCell): boolean =>
    row >= cell.row && row < cell.row + (cell.rowSpan ?? 1) && col >= cell.col && col < cell.col + (cell.gridSpan ?? 1)
  return cells.find(covers)
}

/** A title has no levels, so Tab leads on from it as it does from any field. */
export function isInTitle(desk: SlidesDesk): boolean {
  const node = nodeWithKeys(desk)
  return node !== undefined && isTitle(node)
}

/** The text in which the keys go, as it stands on the slide. */
export function writtenLayout(desk: SlidesDesk): TextLayout | undefined {
  const node = nodeWithKeys(desk)
  return node && (hasText(node) || node.type === 'table') ? boxWithText(node, desk.text.focus!.cell)?.text : undefined
}

/** That in whose text the keys go. */
function nodeWithKeys({ editor, text }: SlidesDesk): RenderNode | undefined {
  return editor.shown && findNode(editor.shown.slide, editor.slides.nameNow(text.focus!.name))?.node
}

/** Goes to the next of the places that the layout gives. Behind the last one may come a new slide. */
export function toNextPlace({ editor, text }: SlidesDesk, step: 1 | -1, { mayAddSlide = false } = {}): void {
  const { shown } = editor
  if (!shown) return
  const places = ownNodes(shown.slide).filter(node => hasText(node) && node.placeholder !== undefined)
  const names = places.map(nameOf)
  const next = names[names.indexOf(editor.slides.nameNow(text.focus!.name)) + step]
  if (next !== undefined) void text.open(next, undefined)
  else if (mayAddSlide) {
    text.close()
    void addSlide(editor)
  }
}
