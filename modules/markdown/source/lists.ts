// What Enter and Tab do. In a list items go on, end, and move to another level with all that belongs to them.

import { deleteMarkupBackward, insertNewlineContinueMarkupCommand } from '@codemirror/lang-markdown'
import { syntaxTree } from '@codemirror/language'
import { ChangeSet, type ChangeSpec, type EditorState, type Line, type StateCommand, type Text } from '@codemirror/state'
import { partOf, runsOn, withChanges } from './parts'
import { whenRead } from './read-markdown'

const ITEM = /^( *)([-*+]|(\d{1,9})([.)]))( {1,4})(?=\S|$)/
const CODE = /^(?:FencedCode|CodeBlock|HTMLBlock)$/
/** Nobody writes a longer list by hand. */
const MOST_LINES = 2000

const goOn = insertNewlineContinueMarkupCommand({ nonTightLists: false })

/** The next item, the next line of a quote, or out of both from an empty one. */
export const continueBlock = whenRead(leaving(goOn))

/** Text just below an item or a quote would still belong to it: an empty line comes between when the command leads out of them. */
function leaving(command: StateCommand): StateCommand {
  return ({ state, dispatch }) =>
    command({
      state,
      dispatch(transaction) {
        const { newDoc, newSelection, changes } = transaction
        const { head } = newSelection.main
        const line = newDoc.lineAt(head)
        const above = newDoc.lines === state.doc.lines && line.number > 1 ? newDoc.line(line.number - 1) : undefined
        const isOut = above && (line.text === '' ? !isBlank(above) : runsOn(partOf(above), partOf(line)))
        if (!isOut || newSelection.ranges.length > 1) return dispatch(transaction)
        const emptyLine = ChangeSet.of({ from: line.from, insert: '\n' }, newDoc.length)
        dispatch(
          state.update({ changes: changes.compose(emptyLine), selection: { anchor: head + 1 }, userEvent: 'input', scrollIntoView: true }),
        )
      },
    })
}

/** An empty item with one more sign behind it. */
const TWO_SIGNS = /^( *)([-*+]|\d{1,9}[.)])( +)(\[ \] )?( *)([-*+]|\d{1,9}[.)])$/

/** The space behind a sign. Enter has put the sign of the next item there; who writes it all the same has it only once. */
export const endSign = whenRead(({ state, dispatch }) => {
  const { head, empty } = state.selection.main
  const line = state.doc.lineAt(head)
  const start = empty && head === line.to && !isCode(state, line) ? writtenStart(state.doc, line) : undefined
  if (start === undefined) return false
  const changes = { from: line.from, to: line.to, insert: start }
  dispatch(state.update({ changes, selection: { anchor: line.from + start.length }, userEvent: 'input.type', scrollIntoView: true }))
  return true
})

function writtenStart(doc: Text, line: Line): string | undefined {
  const [, , , , , usual] = (line.number > 1 && ITEM.exec(doc.line(line.number - 1).text)) || []
  const [, spaces = '', put, between = '', task, behindTask = '', sign] = TWO_SIGNS.exec(line.text) ?? []
  if (usual === undefined || sign === undefined) return undefined
  const written = task ? behindTask.length : between.length - usual.length
  // One blank more or less is no other level.
  if (written < 2) return sign === put ? `${spaces}${sign} ` : undefined
  // Who writes whole lines begins those of an inner list with blanks.
  const above = listAround(doc, line.number).filter(({ number }) => number < line.number)
  const before = above.flatMap(one => itemOf(one) ?? []).findLast(({ indent }) => indent <= written)
  return before && `${' '.repeat(written > before.indent + 1 ? before.textIndent : before.indent)}${sign} `
}

export const deleteSign = whenRead(leaving(deleteMarkupBackward))

/** Without the two spaces other programs would show both lines as one. */
export const breakLine: StateCommand = ({ state, dispatch }) => {
  dispatch(state.update(state.replaceSelection('  \n'), { userEvent: 'input', scrollIntoView: true }))
  return true
}

/** Makes the selected items, or the text below a list, part of the item before. Indented in any other way a text would become code. */
export const nestItems: StateCommand = moveItems((item, above) => {
  const before = above.find(({ indent }) => indent <= item.indent)
  return before && before.textIndent > item.indent ? before.textIndent : item.indent
})

/** Puts what is selected beside the item that it is part of. */
export const unnestItems: StateCommand = moveItems((item, above) => above.find(({ indent }) => indent < item.indent)?.indent ?? 0)

interface Item {
  indent: number
  /** Where its text begins, and so what belongs to it. */
  textIndent: number
  sign: string
  /** Only in numbered lists. */
  number?: number
}

function itemOf({ text }: Line): Item | undefined {
  const found = ITEM.exec(text)
  if (!found) return undefined
  const [all, spaces = '', marker = '', number, sign = marker] = found
  return { indent: spaces.length, textIndent: all.length, sign, ...(number && { number: Number(number) }) }
}

/** `indentOf` gets the items above, the nearest first. */
function moveItems(indentOf: (item: Pick<Item, 'indent'>, above: readonly Item[]) => number): StateCommand {
  return whenRead(({ state, dispatch }) => {
    const { doc } = state
    const { from, to } = state.selection.main
    const first = doc.lineAt(from)
    if (isCode(state, first)) return false
    const item = itemOf(first) ?? { indent: indentOfText(first) }
    const list = listAround(doc, first.number)
    const above = list.filter(({ number }) => number < first.number).flatMap(line => itemOf(line) ?? [])
    const shift = indentOf(item, above.toReversed()) - item.indent
    const selectedLast = doc.lineAt(to).number
    const behind = list.find(line => line.number > selectedLast && !isBlank(line) && indentOfText(line) <= item.indent)
    const isMoved = ({ number }: Line): boolean => number >= first.number && number < (behind?.number ?? Infinity)
    if (shift !== 0) dispatch(state.update(withChanges(state, movedLines(list, isMoved, shift))))
    return true
  })
}

/** Numbers follow each other again from the moved items on. */
function movedLines(list: readonly Line[], isMoved: (line: Line) => boolean, shift: number): ChangeSpec[] {
  const changes: ChangeSpec[] = []
  const levels: Item[] = []
  let isBehind = false
  for (const line of list) {
    const moved = isMoved(line)
    isBehind ||= moved
    if (moved && !isBlank(line)) {
      if (shift > 0) changes.push({ from: line.from, insert: ' '.repeat(shift) })
      else changes.push({ from: line.from, to: line.from + Math.min(-shift, indentOfText(line)) })
    }
    const item = itemOf(line)
    if (!item) continue
    const indent = item.indent + (moved ? shift : 0)
    while (levels.length > 0 && levels.at(-1)!.indent > indent) levels.pop()
    const before = levels.at(-1)
    const isNext = before !== undefined && indent < before.textIndent && before.sign === item.sign
    if (before && indent < before.textIndent) levels.pop()
    // A list of its own may begin with any number.
    const first = moved || indent > 0 ? 1 : item.number
    const number = item.number === undefined || !isBehind ? item.number : isNext ? before.number! + 1 : first
    levels.push({ ...item, indent, textIndent: indent + item.textIndent - item.indent, ...(number !== undefined && { number }) })
    if (number === item.number) continue
    const from = line.from + item.indent
    changes.push({ from, to: from + String(item.number).length, insert: String(number) })
  }
  return changes
}

/** All lines down to the first that belongs to no item. */
function listAround(doc: Text, number: number): Line[] {
  const belongs = (line: Line): boolean => isBlank(line) || indentOfText(line) > 0 || itemOf(line) !== undefined
  const lines = [doc.line(number)]
  for (let above = number - 1; above > 0 && number - above < MOST_LINES && belongs(doc.line(above)); above--) lines.unshift(doc.line(above))
  for (let below = number + 1; below <= doc.lines && below - number < MOST_LINES && belongs(doc.line(below)); below++)
    lines.push(doc.line(below))
  return lines
}

function isCode(state: EditorState, { from, to }: Line): boolean {
  let isInside = false
  syntaxTree(state).iterate({ from, to, enter: ({ name }) => void (isInside ||= CODE.test(name)) })
  return isInside
}

function isBlank({ text }: Line): boolean {
  return text.trim() === ''
}

function indentOfText({ text }: Line): number {
  return text.length - text.trimStart().length
}
