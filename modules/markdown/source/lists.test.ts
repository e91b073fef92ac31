/*
 * Runs the list commands on short texts in which "|" is the cursor, and compares text and cursor
 * afterwards. Each case builds a new editor state with the Markdown reader, and a dispatched
 * transaction replaces that state. A command that returns false gives undefined, which differs
 * from one that takes the key and changes nothing. The clock is replaced for every test, so the
 * commands must work even when reading is cut short.
 */
import { EditorSelection, EditorState, type StateCommand, type Transaction } from '@codemirror/state'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { continueBlock, deleteSign, endSign, nestItems, unnestItems } from './lists'
import { readMarkdown } from './read-markdown'

const SLOW_STEP_MS = 25

/** On a busy machine: the editor gives up reading what has just been written after 20 ms. */
beforeEach(() => {
  let now = 0
  // Each look at the clock finds it 25 ms later, so a limit of 20 ms is over by the second look.
  vi.spyOn(Date, 'now').mockImplementation(() => (now += SLOW_STEP_MS))
})
afterEach(() => void vi.restoreAllMocks())

/** "|" stands at the cursor. Nothing when the command leaves the key to others. */
function run(command: StateCommand, marked: string): string | undefined {
  const editor = {
    state: EditorState.create({
      doc: marked.replace('|', ''),
      selection: EditorSelection.cursor(marked.indexOf('|')),
      extensions: readMarkdown,
    }),
    // Without this the text would be read from the state before the command.
    dispatch: (transaction: Transaction) => void (editor.state = transaction.state),
  }
  if (!command(editor)) return undefined
  const { state } = editor
  const { head } = state.selection.main
  return `${state.sliceDoc(0, head)}|${state.sliceDoc(head)}`
}

// An empty item leads out by one level at a time: from an inner list to the sign of the outer one,
// from the outer one to plain text below an empty line.
test('Enter goes on with a list, and ends it from an empty item', () => {
  for (const [before, after] of [
    ['- a|', '- a\n- |'],
    ['1. a|\n2. b', '1. a\n2. |\n3. b'],
    ['- a\n- |', '- a\n\n|'],
    ['- a\n- b\n- |\n- c', '- a\n- b\n\n|\n- c'],
    ['- a\n  - b\n  - |', '- a\n  - b\n- |'],
    ['- [x] a|', '- [x] a\n- [ ] |'],
    ['> a|', '> a\n> |'],
    ['> a\n>\n> |', '> a\n\n|'],
    ['a|', undefined],
  ] as const)
    expect(run(continueBlock, before), before).toBe(after)
})

// The first press puts spaces for the sign, so "b" still belongs to "a"; the next one takes it
// out, and the empty line keeps it from running on.
test('Backspace leads out of a list or a quote, whose text ends there', () => {
  for (const [before, after] of [
    ['> a\n> |', '> a\n\n|'],
    ['> a\n> |b', '> a\n\n|b'],
    ['- a\n- |b', '- a\n  |b'],
    ['- a\n  |b', '- a\n\n|b'],
    ['a\n- |b', 'a\n|b'],
  ] as const)
    expect(run(deleteSign, before), before).toBe(after)
})

// In "2.    -" four blanks follow the sign where the item above has one. The three left over reach
// deeper than that item, so the new sign goes to column 3, where the text of "1. a" begins.
test('who writes the sign of the next item himself has it only once', () => {
  for (const [before, after] of [
    ['- a\n- -|', '- a\n- |'],
    ['- [x] a\n- [ ] -|', '- [x] a\n- |'],
    ['1. a\n   1. b\n   2. 2.|\n2. c', '1. a\n   1. b\n   2. |\n2. c'],
    // Whole lines of an inner list, with the blanks before them.
    ['1. a\n2.    -|', '1. a\n   - |'],
    ['- a\n-   1.|', '- a\n  1. |'],
    ['-   a\n-   -|', '-   a\n- |'],
    ['1. a\n   - b\n   -    -|', '1. a\n   - b\n   - |'],
    ['- a\n  - b\n    - c\n    -   -|', '- a\n  - b\n    - c\n  - |'],
    // Nobody put these there but he.
    ['- -|', undefined],
    ['- a\n- b -|', undefined],
    ['- a\n- *|', undefined],
    ['- a\n-|', undefined],
    ['```\n- a\n- -|\n```', undefined],
  ] as const)
    expect(run(endSign, before), before).toBe(after)
})

// Where there is no level to move to, the key is still taken and the text stays; only code leaves
// it to others. When "c" moves out, "d" stays where it was, becomes its first inner item, and "e"
// counts on as 3.
test('Tab moves items to another level, with what belongs to them and the right numbers', () => {
  for (const [command, before, after] of [
    [nestItems, '- a\n- |b', '- a\n  - |b'],
    [nestItems, '1. a\n2. b|\n   - c\n\n   d\n3. e', '1. a\n   1. b|\n      - c\n\n      d\n2. e'],
    [nestItems, '10. a\n    1. b\n11. c|', '10. a\n    1. b\n    2. c|'],
    [nestItems, '- [ ] a\n- [ ] |', '- [ ] a\n  - [ ] |'],
    [nestItems, '- a|', '- a|'],
    [nestItems, '- a\n  - b|', '- a\n  - b|'],
    [nestItems, '- a\n\nb|', '- a\n\n  b|'],
    [nestItems, 'a|', 'a|'],
    [nestItems, '```\na|\n```', undefined],
    [unnestItems, '1. a\n   1. b\n   2. c|\n   3. d\n2. e', '1. a\n   1. b\n2. c|\n   1. d\n3. e'],
    [unnestItems, '- a\n    - b|', '- a\n- b|'],
    [unnestItems, '- a\n\n  b|', '- a\n\nb|'],
    [unnestItems, 'x\n- a|', 'x\n- a|'],
  ] as const)
    expect(run(command, before), before).toBe(after)
})
