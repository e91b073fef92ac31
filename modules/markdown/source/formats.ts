// What the toolbar and the keys write into the text. Every command takes back what it has written when it is given again.

import { syntaxTree } from '@codemirror/language'
import { type ChangeSpec, type EditorState, type Line, type StateCommand, type TransactionSpec } from '@codemirror/state'
import { whenRead } from './read-markdown'

export type LineKind = 'bullet' | 'number' | 'task' | 'quote'

/** Level 0 makes plain text of a heading. */
export function setHeading(level: number): StateCommand {
  return whenRead(({ state, dispatch }) => {
    const changes = selectedLines(state).flatMap(line => {
      const underline = underlineOf(state, line)
      if (underline?.number === line.number) return []
      const [old] = /^#{1,6}\s+|^/.exec(line.text)!
      const sign = { from: line.from, to: line.from + old.length, insert: level === 0 ? '' : `${'#'.repeat(level)} ` }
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

const LINE_MARKS: Record<LineKind, { pattern: RegExp; mark: (number: number) => string }> = {
  bullet: { pattern: /^[-*+]\s+(?!\[[ xX]\]\s)/, mark: () => '- ' },
  number: { pattern: /^\d+[.)]\s+/, mark: number => `${number}. ` },
  task: { pattern: /^[-*+]\s+\[[ xX]\]\s+/, mark: () => '- [ ] ' },
  quote: { pattern: /^>\s?/, mark: () => '> ' },
}
const ANY_LIST = /^(?:[-*+]|\d+[.)])\s+(?:\[[ xX]\]\s+)?/

/** Makes the selected lines a list or a quote; when all are one already, plain text. */
export function toggleLines(kind: LineKind): StateCommand {
  return ({ state, dispatch }) => {
    const { pattern, mark } = LINE_MARKS[kind]
    const written = selectedLines(state)
    const isOn = written.length > 0 && written.every(({ text }) => pattern.test(text.trimStart()))
    // An empty line without a mark would end the quote.
    const marked = kind === 'quote' && written.length > 1 ? linesBetween(state, written[0]!, written.at(-1)!) : written
    const changes = marked.map((line, index) => {
      const from = line.from + line.text.length - line.text.trimStart().length
      const old = kind === 'quote' ? (isOn ? pattern : undefined) : ANY_LIST
      const length = old?.exec(line.text.trimStart())?.[0].length ?? 0
      return { from, to: from + length, insert: isOn ? '' : marked !== written && line.text.trim() === '' ? '>' : mark(index + 1) }
    })
    dispatch(state.update(withChanges(state, changes)))
    return true
  }
}

/** "[text](address)" of the selected text or the word at the cursor, with the part selected that the user has to write. */
export function insertLink(placeholder: string): StateCommand {
  return ({ state, dispatch }) => {
    const { main } = state.selection
    const { from, to } = main.empty ? (state.wordAt(main.head) ?? main) : main
    const selected = state.sliceDoc(from, to)
    const isAddress = /^(?:https?:\/\/|mailto:)\S+$/.test(selected)
    const text = isAddress || !selected ? placeholder : selected
    const address = isAddress ? selected : 'https://'
    const start = isAddress || !selected ? from + 1 : from + text.length + 3
    const end = isAddress || !selected ? start + text.length : start + address.length
    dispatch(
      state.update({
        changes: { from, to, insert: `[${text}](${address})` },
        selection: { anchor: start, head: end },
        userEvent: 'input.format',
        scrollIntoView: true,
      }),
    )
    return true
  }
}

/**
 * Lines of their own, with empty ones around. In `text` what stands between two "\0" gets selected. When nothing does, the old selection
 * moves there; any other block comes behind it, unless it `replaces` what is selected.
 */
export function insertBlock(text: string, replaces = text.includes('\0\0')): StateCommand {
  return ({ state, dispatch }) => {
    const { to } = state.selection.main
    const from = replaces ? state.selection.main.from : to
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
  }
}

function emptyBefore(state: EditorState, line: Line): boolean {
  return line.number === 1 || state.doc.line(line.number - 1).text.trim() === ''
}

function linesBetween({ doc }: EditorState, first: Line, last: Line): Line[] {
  return Array.from({ length: last.number - first.number + 1 }, (_, index) => doc.line(first.number + index))
}

/** Without empty ones, unless there is only one. */
function selectedLines(state: EditorState): Line[] {
  const lines = new Map<number, Line>()
  for (const { from, to } of state.selection.ranges) {
    for (let line = state.doc.lineAt(from); ; line = state.doc.line(line.number + 1)) {
      lines.set(line.number, line)
      if (line.to >= to || line.number === state.doc.lines) break
    }
  }
  return [...lines.values()].filter(({ text }) => lines.size === 1 || text.trim() !== '')
}

/** The cursor stays behind a mark that is written in front of it. */
export function withChanges(state: EditorState, changes: ChangeSpec[]): TransactionSpec {
  const set = state.changes(changes)
  return { changes: set, selection: state.selection.map(set, 1), userEvent: 'input.format', scrollIntoView: true }
}
