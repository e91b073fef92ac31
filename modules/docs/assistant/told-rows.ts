// Rows of tables as a model reads them, "| Name |  |", found again and filled in.

import type { Node, ResolvedPos } from 'prosemirror-model'
import type { Transaction } from 'prosemirror-state'
import { TableMap } from 'prosemirror-tables'
import { loosely } from '../../../common'
import { writtenText } from '../editing/words-in-place'
import { liveText, liveWords } from '../model/live-text'
import { NotFound, type FoundWords } from './find-words'
import { withoutNumber } from './given-numbers'
import { filledCells, isDeletedRow, numbersBefore, toldRow, wordsIn, type ToldDocument } from './told-text'

/**
 * Finds table rows and paragraphs by the words a model copied from the told text, and works out
 * what has to change in them. Wanted lines are split, brought to one loose form and compared with
 * the lines in the editor's state, so that a match is a run of neighbours. Cells that differ
 * become single paragraphs with their position, old words and new words, while new rows go into a
 * transaction, modelled on rows that exist. Words that fit nothing, or too many places, end in
 * NotFound, whose text says how to ask again.
 */
interface Row {
  node: Node
  at: number
}

interface Line extends Row {
  text: string
}

export function isToldRow(words: string): boolean {
  // The s flag lets a cell hold line breaks. Two pipes are the least, so a lone "|" is no row.
  return /^\s*\|.*\|\s*$/s.test(words)
}

/** Rows with what stands above them: "Tenant", and "| Name |  |" in the next line. */
export function endsWithRow(words: string): boolean {
  return isToldRow(linesOf(words).at(-1) ?? '')
}

/** The last one that is told. `repeats` says how many changes want the same: where there are as many such rows, each gets one. */
export function findRow(document: ToldDocument, told: string, repeats: number): Line {
  return findLines(document, linesOf(told), repeats).at(-1)!
}

/** The paragraphs that differ between the rows as they stand and as they are to be, and rows that are to go. */
export function changedCells(document: ToldDocument, old: string, now: string, repeats: number): FoundWords[] {
  const [olds, news] = [linesOf(old), linesOf(now)]
  if (news.length > olds.length)
    throw new NotFound('"new" has more lines than "old". Add rows by "add_after", with the row above them as "old"')
  // Fewer lines mean that rows go. The lines that stay must be told unchanged and in the same
  // order: from A, B, C to A, C, `kept` counts A and C, and only B is returned, with empty new
  // words. An empty "new" removes them all.
  if (news.length < olds.length) {
    const lines = findLines(document, olds, repeats)
    let kept = 0
    const gone = olds.flatMap((line, index) => {
      if (line !== news[kept]) return [{ ...lines[index]!, old: line, now: '' }]
      kept++
      return []
    })
    // A line of "new" that was reworded matches nothing, so `kept` stops short of it and the
    // change is refused.
    if (kept === news.length) return gone
    throw new NotFound('"new" leaves out lines of "old" and changes others. Give rows that are to go in a change of their own')
  }
  return findLines(document, olds, repeats).flatMap((line, index) => {
    const [before, after] = [olds[index]!, news[index]!]
    if (before === after) return []
    return line.node.isTextblock ? [{ ...line, old: before, now: after }] : cellsChanged(document, line, before, after)
  })
}

/** Cells may have several lines. */
function linesOf(told: string): string[] {
  // Breaks only before a line that starts with "|" or after one that ends with it. "| Ana\nRui | x
  // |" therefore stays one row, and so do lines of plain text that follow each other. Blank lines
  // are dropped.
  return told.split(/\n(?=\s*\|)|(?<=\|[ \t]*)\n/).flatMap(line => (line.trim() ? [line.trim()] : []))
}

function findLines(document: ToldDocument, wanted: readonly string[], repeats: number): Line[] {
  const { doc, selection } = document.view.state
  const lines: Line[] = []
  let endOfRow = 0
  doc.descendants((node, at) => {
    // Locked parts and struck-out rows are left out with all they hold, so no change can land in
    // them.
    if (node.attrs.isLocked || isDeletedRow(node)) return false
    const isRow = node.type.name === 'table_row'
    if (isRow) {
      lines.push({ node, at, text: wordsOfCells(toldRow(document, node, at)) })
      // Paragraphs before this place belong to a row that is already in the list. The maximum
      // matters for a table within a cell, whose rows end earlier than the row around them.
      endOfRow = Math.max(endOfRow, at + node.nodeSize)
    } else if (node.isTextblock && at >= endOfRow) {
      const text = loosely(liveWords(node).trim())
      // Empty paragraphs outside tables are no lines, so lines on either side of one still count
      // as neighbours.
      if (text) lines.push({ node, at, text })
    }
    return !node.isTextblock
  })
  const texts = wanted.map(line => (isToldRow(line) ? wordsOfCells(line) : loosely(line)))
  // Each start from which all wanted lines follow one another, so that lines given above a row
  // tell it from others with the same words.
  const found = lines.flatMap((_, start) =>
    texts.every((text, index) => lines[start + index]?.text === text) ? [lines.slice(start, start + texts.length)] : [],
  )
  const [first] = found
  if (!first) {
    const missing = wanted.find((_, index) => !lines.some(({ text }) => text === texts[index]))
    if (missing === undefined) throw new NotFound('these lines do not follow each other. Change them one by one')
    throw new NotFound(`${isToldRow(missing) ? 'no table has the row' : 'no line says'} "${missing}". Copy it as it was told`)
  }
  // The cursor alone often stands in the first cell of a form because nobody has moved it.
  const { from, to, empty } = selection
  // A real selection picks the match that it overlaps; one that merely touches its edge does not
  // count.
  const here = empty ? undefined : found.find(place => place.some(({ node, at }) => from < at + node.nodeSize && to > at))
  if (here) return here
  // Rows without a letter or digit, such as "|  |  |", cannot be told apart by their words, so the
  // first is taken. For others, three matches and `repeats` 2 are refused, while `repeats` 3 gives
  // the first.
  const isEmpty = texts.every(text => !/[\p{L}\p{N}]/u.test(text))
  if (found.length > 1 && !isEmpty && repeats < found.length) {
    throw new NotFound(`${found.length} rows say this. Give the lines above the right one as well, in "old" and in "new"`)
  }
  return first
}

function cellsChanged(document: ToldDocument, { node, at }: Line, old: string, now: string): FoundWords[] {
  const [before, after] = [cellsOf(old), cellsOf(now)]
  // Splitting at "|" only gives the right cells if the count agrees with the row itself. Otherwise
  // each index below could mean another cell.
  if (before.length !== filledCells(node).length) {
    throw new NotFound('a cell of this row holds a table or a "|". Name words of one cell as "old" instead')
  }
  if (before.length !== after.length) {
    throw new NotFound(
      `the row has ${before.length} cells, and "new" ${after.length}. For other columns give all rows as "old", an empty "new", and the table as "html"`,
    )
  }
  const { doc } = document.view.state
  return before.flatMap((words, index) => {
    const cell = after[index]!
    if (words === cell) return []
    // The old words are read again from the document, since the told ones matched only loosely.
    const paragraphs = paragraphsOf(node, at, index).map(one => {
      return { ...one, old: liveText(one.node, wordsIn(doc)).text.trim(), numbers: numbersBefore(document, one.node, one.at) }
    })
    // Undoes the " / " by which a told row joins the lines of a cell. The slash must stand alone:
    // "Ana / Rui" gives two lines, "and/or" stays one.
    const lines = cell.split(/(?:^|\s)\/(?=\s|$)|\n/).map(line => line.trim())
    // Forms have empty lines, of which an address needs some.
    const news = lines.length <= paragraphs.length && paragraphs.length > 1 ? lines : [cell]
    // Paragraphs beyond the last new line get empty words. Where the lines cannot be spread, the
    // first paragraph takes the whole cell and the others are emptied.
    return paragraphs.flatMap(({ numbers, ...one }, line) => {
      const now = withoutNumber(news[line] ?? '', numbers)
      return now === one.old ? [] : [{ ...one, now }]
    })
  })
}

/** Part of a new row: a cell like that of another row, or one from above that reaches into it. */
interface Column {
  like: Node
  /** The merged cell above. */
  merged: { node: Node; at: number } | undefined
  /** It goes on in the row below as well. */
  isCrossed: boolean
}

/** Rows of their own from `place` on, whose cells look like those of other rows. */
export function addRows(tr: Transaction, document: ToldDocument, place: number, rows: readonly { text: string; like: Row }[]): void {
  const { schema } = document.view.state
  let next = place
  for (const { text, like } of rows) {
    // The place is looked up in the transaction, which grows with each row, but the pattern row in
    // the state, where its position still holds.
    const columns = columnsOf(tr.doc.resolve(next), document.view.state.doc, like)
    const given = givenCells(columns, text)
    const cells: Node[] = []
    for (const column of columns) {
      const words = given.get(column)
      const { colspan, isGap, fill, model } = column.like.attrs
      const { node, at = 0 } = column.merged ?? {}
      // A merged cell that gets no words of its own grows by one row instead, say from `rowspan` 2
      // to 3. This keeps the size of the document before `next`, so `next` stays right.
      if (words === undefined && node && !isGap) tr.setNodeMarkup(at, null, { ...node.attrs, rowspan: node.attrs.rowspan + 1 })
      else {
        const { styleId = null, format = {} } = column.like.firstChild?.attrs ?? {}
        const content = writtenText(schema, words?.replaceAll(' / ', '\n') ?? '', lookOf(column.like.firstChild?.lastChild))
        cells.push(schema.node('table_cell', { colspan, isGap, fill, model }, schema.node('paragraph', { styleId, format }, content)))
      }
    }
    const row = schema.node('table_row', null, cells)
    tr.insert(next, row)
    next += row.nodeSize
  }
}

function columnsOf($place: ResolvedPos, doc: Node, like: Row): Column[] {
  const $like = doc.resolve(like.at)
  const pattern = TableMap.get($like.parent)
  const [table, map, row] = [$place.parent, TableMap.get($place.parent), $place.index()]
  // A cell over several columns stands in the map once for each of them; the set keeps it once.
  const places = new Set(pattern.map.slice($like.index() * pattern.width, ($like.index() + 1) * pattern.width))
  return [...places].flatMap(cell => {
    // The map has 0 where a row lacks a cell, and no real cell can start there.
    const node = cell > 0 ? $like.parent.nodeAt(cell) : null
    if (!node) return []
    const { left, right } = pattern.findCell(cell)
    // The same column in the rows before and after the place. After the last row there is nothing
    // below, so nothing is crossed.
    const [above, below] = [row - 1, row].map(index => (index < map.height ? map.map[index * map.width + left] : undefined))
    const merged = above ? table.nodeAt(above) : null
    const isMerged = merged?.attrs.rowspan > 1
    const place = above && isMerged ? map.findCell(above) : undefined
    const isCrossed = isMerged && above === below
    // A cell that spans the place can only grow as a whole, so it must cover the very columns of
    // the pattern cell.
    if (isCrossed && (place?.left !== left || place.right !== right)) throw new NotFound(OTHER_CELLS)
    const isLike = place?.left === left && place.right === right
    return { like: node, merged: isLike ? { node: merged!, at: $place.start() + above! } : undefined, isCrossed }
  })
}

const OTHER_CELLS = 'a cell of this row goes on in the next one. Give the new row without that cell, or add it after another row'

/** Models leave out merged cells, as they are told, or say again what these say. */
function givenCells(columns: readonly Column[], told: string): Map<Column, string> {
  const cells = cellsOf(told)
  const own = columns.filter(({ like }) => !like.attrs.isGap)
  // Three ways to count, of which the first that fits wins: without cells that go on below,
  // without any merged cell, or with all. If one of three columns is crossed, two cells leave it
  // out and three name it.
  const kinds = [own.filter(({ isCrossed }) => !isCrossed), own.filter(({ merged }) => !merged), own]
  const meant = kinds.find(({ length }) => length === cells.length)
  if (!meant) throw new NotFound(`the rows have ${kinds[0]!.length} cells, and "${told.trim()}" ${cells.length}`)
  const isSaid = ({ isCrossed, merged }: Column, words: string): boolean =>
    !isCrossed || words === '' || loosely(words) === loosely(merged!.node.textContent)
  if (!meant.every((column, index) => isSaid(column, cells[index]!))) throw new NotFound(OTHER_CELLS)
  // Crossed columns get no words, which makes `addRows` stretch the cell above.
  return new Map(meant.flatMap((column, index) => (column.isCrossed ? [] : [[column, cells[index]!]])))
}

export function rowAround(document: ToldDocument, at: number): { node: Node; at: number } | undefined {
  const $at = document.view.state.doc.resolve(at)
  // Goes from the innermost level outwards, so that in a table within a cell the inner row is
  // found.
  const depth = Array.from({ length: $at.depth }, (_, above) => $at.depth - above).find(level => $at.node(level).type.name === 'table_row')
  return depth === undefined ? undefined : { node: $at.node(depth), at: $at.before(depth) }
}

export function tableAround({ view }: ToldDocument, row: number): { node: Node; at: number } {
  const $row = view.state.doc.resolve(row)
  return { node: $row.parent, at: $row.before() }
}

/** Those that are struck out are not told, and nobody names them. */
export function standingRows(table: Node): number {
  return table.children.filter(row => !isDeletedRow(row)).length
}

/** How words look, without what was said of them and what they refer to. */
export function lookOf(words: Node | null | undefined): Node['marks'] {
  return words?.marks.filter(({ type }) => type.name === 'format') ?? []
}

function wordsOfCells(told: string): string {
  // Both the told and the real row pass through here, so spaces around "|" and line breaks in
  // cells make no difference.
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
    // One step into the row, on to the cell, and one step into it: in a row at 10, a cell at
    // offset 4 has its first paragraph at 16.
    if (node.isTextblock) found.push({ node, at: at + 1 + offset + 1 + inside })
    return !node.isTextblock
  })
  return found
}
