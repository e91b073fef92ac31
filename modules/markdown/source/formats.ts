// What the toolbar and the keys write into the text. Every command takes back what it has written when it is given again.

import { syntaxTree } from '@codemirror/language'
import type { ChangeSpec, EditorState, Line, SelectionRange, StateCommand } from '@codemirror/state'
import { LINE_START } from './marks'
import { changedLines, linesOutsideTables, selectedLines, tableAt, withChanges } from './parts'
import { whenRead } from './read-markdown'

/** The signs of quotes and points, which would be words of a heading. Numbers are: "1. Object". */
const BEFORE_HEADING = /^((?:\s*> ?)*)((?:\s*[-*+]\s+(?:\[[ xX]\]\s+)?)?)((?:#{1,6}\s+)?)/
const WHOLE_BLOCK = /^(?:Table|FencedCode|FrontMatter)$/
/** With what stands before its address. */
const LINK = /(\[[^\]]*\]\()([^)]*)\)/g
const QUOTED = /^(\s*)(> ?)/

/** Level 0 makes plain text of a heading. */
export function setHeading(level: number): StateCommand {
  return whenRead(({ state, dispatch }) => {
    const changes = linesOutsideTables(state).flatMap(line => {
      const underline = underlineOf(state, line)
      if (underline?.number === line.number) return []
      const [, quotes = '', point = '', old = ''] = BEFORE_HEADING.exec(line.text)!
      const from = line.from + quotes.length
      const insert = level === 0 ? point : `${'#'.repeat(level)} `
      const sign = { from, to: from + point.length + old.length, insert }
      return underline ? [sign, { from: underline.from - 1, to: underline.to }] : sign
    })
    dispatch(state.update(withChanges(state, changes)))
    return true
  })
}

/** The line below a heading that is marked by "===" or "---". */
function underlineOf(state: EditorState, line: Line): Line | undefined {
  let end: number | undefined
  syntaxTree(state).iterate({
    from: line.to,
    to: line.to,
    enter({ name, to }) {
      if (name.startsWith('SetextHeading')) end = to
    },
  })
  return end === undefined ? undefined : state.doc.lineAt(end)
}

/** Makes the selected lines a quote; when all are one already, plain text. */
export const toggleQuote: StateCommand = whenRead(({ state, dispatch }) => {
  // A table goes into it as a whole.
  const written = selectedLines(state).flatMap(line => {
    const table = tableAt(state, line)
    return table ? [state.doc.lineAt(table.from), line, state.doc.lineAt(table.to)] : line
  })
  const [first, last] = [written[0], written.at(-1)]
  if (!first || !last) return true
  const isOn = written.every(({ text }) => QUOTED.test(text))
  // What belongs to an item stands as far below it in the quote.
  const column = Math.min(...written.map(({ text }) => /^\s*/.exec(text)![0].length))
  const changes: ChangeSpec[] = []
  for (let { number } = first; number <= last.number; number++) {
    const { from, text, length } = state.doc.line(number)
    const [, spaces = '', sign = ''] = QUOTED.exec(text) ?? []
    // An empty line without a sign would end the quote.
    const insert = text.trim() === '' && first !== last ? '>' : '> '
    if (!isOn) changes.push({ from: from + Math.min(column, length), insert })
    else changes.push({ from: from + spaces.length, to: from + spaces.length + sign.length })
  }
  dispatch(state.update(changedLines(state, first, last, changes)))
  return true
})

/**
 * "[text](address)" of the selected text or the word at the cursor, with the part selected that the user has to write. In a link that is
 * its address.
 */
export function insertLink(placeholder: string): StateCommand {
  return ({ state, dispatch }) => {
    const { main } = state.selection
    const line = state.doc.lineAt(main.from)
    const address = addressAt(line, main)
    const text = textOf(line, main)
    const { from, to } = (main.empty && state.wordAt(text.from)) || text
    const selected = state.sliceDoc(from, to)
    const isAddress = /^(?:https?:\/\/|mailto:)\S+$/.test(selected)
    const words = isAddress || !selected ? placeholder : selected
    const written = isAddress ? selected : 'https://'
    const start = isAddress || !selected ? from + 1 : from + words.length + 3
    const end = isAddress || !selected ? start + words.length : start + written.length
    const link = { changes: { from, to, insert: `[${words}](${written})` }, selection: { anchor: start, head: end } }
    dispatch(state.update(address ? { selection: address } : link, { userEvent: 'input.format', scrollIntoView: true }))
    return true
  }
}

/** Enter in an address ends it: with a line break within there would be no link. */
export const endAddress = whenRead(({ state, dispatch }) => {
  const { main } = state.selection
  const address = addressAt(state.doc.lineAt(main.from), main)
  if (!address || main.from < address.anchor || main.to > address.head || !isInLink(state, main.from)) return false
  dispatch(state.update({ selection: { anchor: address.head + 1 }, scrollIntoView: true }))
  return true
})

function isInLink(state: EditorState, place: number): boolean {
  const node = syntaxTree(state).resolveInner(place, -1)
  return [node, node.parent].some(one => one?.name === 'Link' || one?.name === 'Image')
}

function addressAt({ from, text }: Line, selected: SelectionRange): { anchor: number; head: number } | undefined {
  for (const { index, 0: link, 1: start = '', 2: address = '' } of text.matchAll(LINK)) {
    const anchor = from + index + start.length
    if (selected.from >= from + index && selected.to <= from + index + link.length) return { anchor, head: anchor + address.length }
  }
  return undefined
}

/** A link has one line, and the signs in front of that are no part of it. */
function textOf(line: Line, selected: SelectionRange): { from: number; to: number } {
  const start = Math.max(selected.from, line.from + LINE_START.exec(line.text)![0].length)
  const text = line.text.slice(start - line.from, Math.max(start, Math.min(selected.to, line.to)) - line.from)
  const from = start + text.length - text.trimStart().length
  return { from, to: from + text.trim().length }
}

/**
 * Lines of their own, with empty ones around. In `text` what stands between two "\0" gets selected. When nothing does, the old selection
 * moves there; any other block comes behind it, unless it `replaces` what is selected. One that the cursor is in stays whole.
 */
export function insertBlock(text: string, replaces = text.includes('\0\0')): StateCommand {
  return whenRead(({ state, dispatch }) => {
    const { main } = state.selection
    const to = main.empty ? behindBlock(state, main.head) : main.to
    const from = replaces && !main.empty ? main.from : to
    const line = state.doc.lineAt(from)
    const before = state.sliceDoc(line.from, from).trim() === '' ? (emptyBefore(state, line) ? '' : '\n') : '\n\n'
    const after = state.sliceDoc(to, state.doc.lineAt(to).to).trim() === '' ? '\n' : '\n\n'
    const written = before + text.replace('\0\0', () => `\0${state.sliceDoc(from, to)}\0`) + after
    const [head = '', inner = '', tail = ''] = written.split('\0')
    const anchor = from + head.length
    dispatch(
      state.update({
        changes: { from, to, insert: head + inner + tail },
        selection: { anchor, head: anchor + inner.length },
        userEvent: 'input.format',
        scrollIntoView: true,
      }),
    )
    return true
  })
}

function behindBlock(state: EditorState, position: number): number {
  let end = position
  syntaxTree(state).iterate({
    from: position,
    to: position,
    enter({ name, from, to }) {
      if (WHOLE_BLOCK.test(name) && from < position) end = Math.max(end, to)
    },
  })
  return end
}

function emptyBefore(state: EditorState, line: Line): boolean {
  return line.number === 1 || state.doc.line(line.number - 1).text.trim() === ''
}
