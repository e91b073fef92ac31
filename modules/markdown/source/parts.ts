// Lines as parts of lists and quotes, and changes that keep them apart.

import { syntaxTree } from '@codemirror/language'
import { ChangeSet, countColumn, type ChangeSpec, type EditorState, type Line, type TransactionSpec } from '@codemirror/state'

/** A line behind the signs of quotes. */
export interface Part {
  line: number
  from: number
  quotes: string
  spaces: string
  /** That of an item, with the space behind it. */
  sign: string
  isEmpty: boolean
  column: number
  /** The item that it belongs to, where that was looked for. */
  parent?: Part
}

const PART = /^((?:\s*> ?)*)(\s*)((?:(?:[-*+]|\d{1,9}[.)])\s+(?:\[[ xX]\]\s+)?)?)/
const TAB_COLUMNS = 4
/** Below a text only the first number begins a list. */
const LATER_NUMBER = /^(?!1[.)])\d/

export function partOf({ number, from, text }: Line): Part {
  const [all, quotes = '', spaces = '', sign = ''] = PART.exec(text)!
  const isEmpty = sign === '' && all === text
  return { line: number, from: from + quotes.length, quotes, spaces, sign, isEmpty, column: countColumn(spaces, TAB_COLUMNS) }
}

/** What belongs to a task stands below its box. */
export function widthOf(sign: string): number {
  return /^(?:\S+\s+)?/.exec(sign)![0].length
}

/** The second line would be shown as more text of the first, though it is none. */
export function runsOn(above: Part, below: Part): boolean {
  const deeper = depthOf(above) - depthOf(below)
  if (above.isEmpty || below.isEmpty || deeper < 0) return false
  if (below.sign === '') return deeper > 0 || above.column + widthOf(above.sign) > below.column
  return deeper === 0 && above.sign === '' && above.column <= below.column && LATER_NUMBER.test(below.sign)
}

function depthOf({ quotes }: Part): number {
  return quotes.replaceAll(/[^>]/g, '').length
}

/** Without empty ones, unless there is only one. */
export function selectedLines(state: EditorState): Line[] {
  const lines = new Map<number, Line>()
  for (const { from, to } of state.selection.ranges) {
    for (let line = state.doc.lineAt(from); ; line = state.doc.line(line.number + 1)) {
      lines.set(line.number, line)
      if (line.to >= to || line.number === state.doc.lines) break
    }
  }
  return [...lines.values()].filter(({ text }) => lines.size === 1 || text.trim() !== '')
}

/** A row of a table cannot be a heading or an item: the table would end there. */
export function linesOutsideTables(state: EditorState): Line[] {
  return selectedLines(state).filter(line => !tableAt(state, line))
}

export function tableAt(state: EditorState, line: Line): { from: number; to: number } | undefined {
  let table: { from: number; to: number } | undefined
  syntaxTree(state).iterate({
    from: line.to,
    to: line.to,
    enter({ name, from, to }) {
      if (name === 'Table') table = { from, to }
    },
  })
  return table
}

/** The cursor stays behind a mark that is written in front of it. */
export function withChanges(state: EditorState, changes: ChangeSpec[]): TransactionSpec {
  const set = state.changes(changes)
  return { changes: set, selection: state.selection.map(set, 1), userEvent: 'input.format', scrollIntoView: true }
}

/** With empty lines around the changed ones where they would run on. */
export function changedLines(state: EditorState, first: Line, last: Line, changes: ChangeSpec[]): TransactionSpec {
  const set = state.changes(changes)
  const doc = set.apply(state.doc)
  const gaps = [first.number, last.number + 1].flatMap(number => {
    if (number === 1 || number > doc.lines) return []
    const line = doc.line(number)
    const below = partOf(line)
    return runsOn(partOf(doc.line(number - 1)), below) ? { from: line.from, insert: `${below.quotes.trimEnd()}\n` } : []
  })
  const apart = ChangeSet.of(gaps, doc.length)
  return {
    changes: set.compose(apart),
    selection: state.selection.map(set, 1).map(apart, 1),
    userEvent: 'input.format',
    scrollIntoView: true,
  }
}
