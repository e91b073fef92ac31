/*
 * Runs the table commands on small documents in which a sign shows the cursor, and compares text
 * and selection afterwards in the same notation. The helper builds a state, lets the command
 * dispatch into it and writes the result out, or gives undefined when the command declines the
 * key.
 */
import { EditorSelection, EditorState, type StateCommand, type Transaction } from '@codemirror/state'
import { expect, test } from 'vitest'
import { readMarkdown } from './read-markdown'
import { breakCell, nextCell, previousCell } from './tables'

/** The selection stands between "‹" and "›", or at "^". Nothing when the command leaves the key to others. */
function run(command: StateCommand, marked: string): string | undefined {
  const editor = {
    state: EditorState.create({
      doc: marked.replace('^', ''),
      selection: EditorSelection.cursor(marked.indexOf('^')),
      extensions: readMarkdown,
    }),
    // The commands hand over a transaction, and its state must replace the old one, since the
    // result is read from here.
    dispatch: (transaction: Transaction) => void (editor.state = transaction.state),
  }
  if (!command(editor)) return undefined
  const { doc, selection } = editor.state
  const { from, to } = selection.main
  const selected = from === to ? '^' : `‹${doc.sliceString(from, to)}›`
  return doc.sliceString(0, from) + selected + doc.sliceString(to)
}

test('Tab goes from cell to cell, and from the last one into a new row', () => {
  // Tab skips the line of dashes, and an escaped bar does not end a cell. An empty cell gets a
  // bare cursor, as there is nothing to select. A new row repeats the sign of a quote, but only
  // indents within a list item.
  for (const [before, after] of [
    ['| ^A | B |\n|--|--|\n| 1 | 2 |', '| A | ‹B› |\n|--|--|\n| 1 | 2 |'],
    ['| A | B^ |\n|--|--|\n| a \\| b | 2 |', '| A | B |\n|--|--|\n| ‹a \\| b› | 2 |'],
    ['| A | B |\n|--|--|\n| 1^ |  |', '| A | B |\n|--|--|\n| 1 | ^ |'],
    ['| A | B |\n|--|--|\n| 1 | 2^ |\n\nText', '| A | B |\n|--|--|\n| 1 | 2 |\n| ^ |  |\n\nText'],
    ['A | B\n--|--\n1^ | 2', 'A | B\n--|--\n1 | ‹2›'],
    ['> | A | B |\n> |--|--|\n> | 1 | 2 |^', '> | A | B |\n> |--|--|\n> | 1 | 2 |\n> | ^ |  |'],
    ['- | A | B^ |\n  |--|--|', '- | A | B |\n  |--|--|\n  | ^ |  |'],
    ['A | B^', undefined],
  ] as const)
    expect(run(nextCell, before), before).toBe(after)
  expect(run(previousCell, '| A | B |\n|--|--|\n| ^1 | 2 |')).toBe('| A | ‹B› |\n|--|--|\n| 1 | 2 |')
  // In the first cell nothing moves, yet the key counts as handled: otherwise the result would be
  // undefined.
  expect(run(previousCell, '| ^A | B |\n|--|--|')).toBe('| ^A | B |\n|--|--|')
})

test('Enter breaks the line within a cell, and ends a row behind it', () => {
  // Before the first bar, behind the last one, or in a row whose last bar is missing, the key is
  // left to others.
  for (const [before, after] of [
    ['| Ana^ Porto | B |\n|--|--|', '| Ana<br>^ Porto | B |\n|--|--|'],
    ['| A | B |\n|--|--|\n| 1 | 2^ |', '| A | B |\n|--|--|\n| 1 | 2<br>^ |'],
    ['| A | B |\n|--|--|\n| 1 | 2 |^', undefined],
    ['| A | B |\n|--|--|\n^| 1 | 2 |', undefined],
    ['| A | B |\n|--|--|\n| 1 | 2^', undefined],
  ] as const)
    expect(run(breakCell, before), before).toBe(after)
})
