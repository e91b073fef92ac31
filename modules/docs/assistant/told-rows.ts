// Rows of tables as a model reads them, "| Name |  |", found again and filled in.

import type { Node } from 'prosemirror-model'
import { loosely } from '../../../common'
import { writtenText } from '../editing/words-in-place'
import { liveText } from '../model/live-text'
import { NotFound, withoutNumber, type FoundWords } from './find-words'
import { filledCells, toldNumber, toldRow, wordsIn, type ToldDocument } from './told-text'

export function isToldRow(words: string): boolean {
  return /^\s*\|.*\|\s*$/s.test(words)
}

/** Of rows that say the same the first one is meant. */
export function findRow(document: ToldDocument, told: string): { node: Node; at: number } {
  let row: { node: Node; at: number } | undefined
  const wanted = wordsOfCells(told)
  document.view.state.doc.descendants((node, at) => {
    if (row || node.isTextblock || node.attrs.isLocked) return false
    if (node.type.name === 'table_row' && wordsOfCells(toldRow(document, node, at)) === wanted) row = { node, at }
    return true
  })
  if (!row) throw new NotFound(`no table has the row "${told.trim()}". Copy it as it was told`)
  return row
}

/** The paragraphs that differ between the row as it stands and as it is to be. */
export function changedCells(document: ToldDocument, old: string, now: string): FoundWords[] {
  const { node, at } = findRow(document, old)
  const [before, after] = [cellsOf(old), cellsOf(now)]
  if (before.length !== filledCells(node).length) {
    throw new NotFound('a cell of this row holds a table or a "|". Name words of one cell as "old" instead')
  }
  if (before.length !== after.length) throw new NotFound(`the row has ${before.length} cells, and "new" ${after.length}`)
  const { doc } = document.view.state
  return before.flatMap((words, index) => {
    const cell = after[index]!
    if (words === cell) return []
    const paragraphs = paragraphsOf(node, at, index).map(one => {
      const numbers = one.node.attrs.list ? ['-', toldNumber(document, one.at + 1), document.clauses.ownAt(doc, one.at + 1)] : []
      return { ...one, old: liveText(one.node, wordsIn(doc)).text.trim(), numbers }
    })
    const lines = cell.split(/(?:^|\s)\/(?=\s|$)|\n/).map(line => line.trim())
    // Forms have empty lines, of which an address needs some.
    const news = lines.length <= paragraphs.length && paragraphs.length > 1 ? lines : [cell]
    return paragraphs.flatMap(({ numbers, ...one }, line) => {
      const now = withoutNumber(news[line] ?? '', numbers)
      return now === one.old ? [] : [{ ...one, now }]
    })
  })
}

/** A row of its own, whose cells look like those of its neighbour. */
export function rowLike(row: Node, told: string): Node {
  const cells = cellsOf(told)
  const count = filledCells(row).length
  if (cells.length !== count) throw new NotFound(`the rows have ${count} cells, and "${told.trim()}" ${cells.length}`)
  if (row.children.some(({ attrs }) => attrs.rowspan > 1)) {
    throw new NotFound('a cell of this row goes on in the next one. Add the new row after another one')
  }
  const { schema } = row.type
  return schema.node(
    'table_row',
    null,
    row.children.map(cell => {
      const { colspan, isGap, fill, model } = cell.attrs
      const { styleId = null, format = {} } = cell.firstChild?.attrs ?? {}
      const text = writtenText(schema, isGap ? '' : cells.shift()!.replaceAll(' / ', '\n'), lookOf(cell.firstChild?.lastChild))
      return schema.node('table_cell', { colspan, isGap, fill, model }, schema.node('paragraph', { styleId, format }, text))
    }),
  )
}

/** How words look, without what was said of them and what they refer to. */
export function lookOf(words: Node | null | undefined): Node['marks'] {
  return words?.marks.filter(({ type }) => type.name === 'format') ?? []
}

function wordsOfCells(told: string): string {
  return loosely(cellsOf(told).join('|').replaceAll(/\s+/g, ' '))
}

function cellsOf(row: string): string[] {
  return row
    .trim()
    .slice(1, -1)
    .split('|')
    .map(cell => cell.trim())
}

function paragraphsOf(row: Node, at: number, index: number): { node: Node; at: number }[] {
  const found: { node: Node; at: number }[] = []
  const { cell, offset } = filledCells(row)[index]!
  cell.descendants((node, inside) => {
    if (node.isTextblock) found.push({ node, at: at + 1 + offset + 1 + inside })
    return !node.isTextblock
  })
  return found
}
