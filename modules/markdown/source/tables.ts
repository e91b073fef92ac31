// What Tab and Enter do in a table: they lead from cell to cell and break lines within one, as in a word processor.

import type { EditorState, Line, StateCommand } from '@codemirror/state'
import { tableAt } from './parts'
import { whenRead } from './read-markdown'

interface Row {
  line: Line
  /** What stands before the table in its line: the signs of a list or a quote. */
  before: string
  cells: Cell[]
}

interface Cell {
  /** Its words, or where they are to be written. */
  from: number
  to: number
  /** With the blanks around them. */
  start: number
  end: number
}

/** From the last cell into a new row. */
export const nextCell = whenRead(goBy(1))
export const previousCell = whenRead(goBy(-1))

/** A row has one line: another one would end the table. */
export const breakCell = whenRead(({ state, dispatch }) => {
  const { from, to } = state.selection.main
  const cell = rowsAround(state)
    ?.flatMap(({ cells }) => cells)
    .find(({ start, end }) => start <= from && to <= end)
  const { text, from: lineStart } = state.doc.lineAt(from)
  if (!cell || !text.slice(0, cell.start - lineStart).includes('|') || !text.slice(cell.end - lineStart).startsWith('|')) return false
  dispatch(state.update(state.replaceSelection('<br>'), { userEvent: 'input', scrollIntoView: true }))
  return true
})

function goBy(step: 1 | -1): StateCommand {
  return ({ state, dispatch }) => {
    const rows = rowsAround(state)
    if (!rows) return false
    const { head } = state.selection.main
    const cells = rows.flatMap(row => row.cells)
    const next = step === 1 ? cells.find(({ start }) => start > head) : cells.findLast(({ end }) => end < head)
    if (next) dispatch(state.update({ selection: { anchor: next.from, head: next.to }, userEvent: 'select', scrollIntoView: true }))
    else if (step === 1) {
      const { line, before } = rows.at(-1)!
      const start = `\n${before}| `
      dispatch(
        state.update({
          changes: { from: line.to, insert: `${start} |${'  |'.repeat(rows[0]!.cells.length - 1)}` },
          selection: { anchor: line.to + start.length },
          userEvent: 'input',
          scrollIntoView: true,
        }),
      )
    }
    return true
  }
}

/** The second has no cells: its dashes make a table of the lines. */
function rowsAround(state: EditorState): Row[] | undefined {
  const table = tableAt(state, state.doc.lineAt(state.selection.main.head))
  if (!table) return undefined
  const rows: Row[] = []
  for (let line = state.doc.lineAt(table.from); ; line = state.doc.line(line.number + 1)) {
    const before = rows.length === 0 ? line.text.slice(0, table.from - line.from) : /^[\s>]*/.exec(line.text)![0]
    rows.push({ line, before, cells: rows.length === 1 ? [] : cellsOf(line.text.slice(before.length), line.from + before.length) })
    if (line.to >= table.to) return rows
  }
}

function cellsOf(row: string, rowStart: number): Cell[] {
  const bars = [...row.matchAll(/(?<!\\)\|/g)].map(({ index }) => index)
  const edges = [...(bars[0] === 0 ? [] : [-1]), ...bars, ...(row.slice((bars.at(-1) ?? -1) + 1).trim() === '' ? [] : [row.length])]
  return edges.slice(1).map((end, at) => {
    const start = edges[at]! + 1
    const text = row.slice(start, end)
    const from = start + (text.trim() === '' ? Math.min(1, text.length) : text.length - text.trimStart().length)
    return { from: rowStart + from, to: rowStart + from + text.trim().length, start: rowStart + start, end: rowStart + end }
  })
}
