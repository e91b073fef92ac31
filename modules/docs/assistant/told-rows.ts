// Rows of tables as a model reads them, "| Name |  |", found again and filled in.

import type { Node } from 'prosemirror-model'
import { loosely } from '../../../common'
import { NotFound, type FoundWords } from './find-words'
import { toldRow, type ToldDocument } from './told-text'

export function isToldRow(words: string): boolean {
  return /^\s*\|.*\|\s*$/s.test(words)
}

/** The paragraphs that differ between the row as it stands and as it is to be. Of rows that say the same the first one is meant. */
export function changedCells(document: ToldDocument, old: string, now: string): FoundWords[] {
  let row: { node: Node; at: number } | undefined
  document.view.state.doc.descendants((node, at) => {
    if (row || node.isTextblock) return false
    if (node.type.name === 'table_row' && loosely(toldRow(document, node, at)) === loosely(old.trim())) row = { node, at }
    return true
  })
  if (!row) throw new NotFound(`no table has the row "${old.trim()}". Copy it as it was told`)
  const [before, after] = [cellsOf(old), cellsOf(now)]
  if (before.length !== after.length) throw new NotFound(`the row has ${before.length} cells, and "new" ${after.length}`)
  const { node, at } = row
  return before.flatMap((words, index) => {
    if (words === after[index]) return []
    const paragraphs = paragraphsOf(node, at, index)
    const [olds, news] = [words.split(' / '), after[index]!.split(' / ')]
    if (paragraphs.length === 1) return [{ ...paragraphs[0]!, old: words, now: after[index]! }]
    if (olds.length !== paragraphs.length || news.length !== paragraphs.length) {
      throw new NotFound(`the cell "${words}" has ${paragraphs.length} paragraphs. Change one at a time, by its own words`)
    }
    return paragraphs.flatMap((one, line) => (olds[line] === news[line] ? [] : [{ ...one, old: olds[line]!, now: news[line]! }]))
  })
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
  row.forEach((cell, offset, place) => {
    if (place !== index) return
    const start = at + 1 + offset + 1
    cell.descendants((node, inside) => {
      if (node.isTextblock) found.push({ node, at: start + inside })
      return !node.isTextblock
    })
  })
  return found
}
