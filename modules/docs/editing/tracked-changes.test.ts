/*
 * Runs editing commands on documents written as strings and compares the outcome as strings again.
 * A bar marks the cursor or an edge of the selection, `[+ +]` and `[- -]` enclose inserted and
 * deleted text, and `¶+` and `¶-` are paragraph ends with the same meaning. The first test passes
 * each edit through `recorded`; the second applies what `settleChanges` dispatches as it is.
 */
import { joinBackward, splitBlock } from 'prosemirror-commands'
import type { Command, EditorState } from 'prosemirror-state'
import { expect, test } from 'vitest'
import { CHANGE, shownText, testDocument } from '../../../test/fakes/docs-document'
import { recorded, settleChanges } from './tracked-changes'

const { state } = await testDocument()

/**
 * A command that dispatches nothing leaves `start` as the result.
 */
function recording(start: EditorState, command: Command): EditorState {
  let next = start
  command(start, tr => (next = start.apply(recorded(tr, start, CHANGE))))
  return next
}

const type =
  (text: string): Command =>
  ({ tr }, dispatch) => {
    dispatch!(tr.insertText(text))
    return true
  }
/**
 * Counts reach out from the selection, so `erase(0)` deletes just what is selected.
 */
const erase =
  (before: number, behind = 0): Command =>
  ({ tr, selection }, dispatch) => {
    dispatch!(tr.delete(selection.from - before, selection.to + behind))
    return true
  }

test('edits are recorded instead of made', () => {
  const rows: [before: string, command: Command, expected: string][] = [
    ['one |two', type('new '), 'one [+new +]|two'],
    ['one |two| three', type('2'), 'one [-two-][+2+]| three'],
    ['one|', erase(1), 'on|[-e-]'],
    ['|one', erase(0, 1), '[-o-]|ne'],
    ['on|[-e-]', erase(1), 'o|[-n-][-e-]'],
    ['one[+ two+]|', erase(1), 'one[+ tw+]|'],
    ['o|ne', splitBlock, 'o¶+\n|ne'],
    ['one\n|two', joinBackward, 'one¶-\n|two'],
    ['one¶+\n|two', joinBackward, 'one|two'],
    ['o|ne\ntwo\nth|ree', erase(0), 'o[-ne-]¶-\n[-two-]¶-\n[-th-]|ree'],
  ]
  for (const [before, command, expected] of rows)
    expect(normal(shownText(recording(state(before), command))), before).toBe(normal(expected))
})

test('recorded changes are accepted or rejected, alone or together', () => {
  // Accepting drops `¶-` and joins `b` to `c`; rejecting drops `¶+` and joins `c` to `e`.
  const both = 'a [-old-][+new+] b¶-\nc[+ d+]¶+\ne'
  const rows: [before: string, command: Command, expected: string][] = [
    [both, settleChanges(true, true), 'a new bc d\ne'],
    [both, settleChanges(false, true), 'a old b\nce'],
    ['[-ol|d-] [+new+]', settleChanges(true), ' [+new+]'],
    ['[-ol|d-] [+new+]', settleChanges(false), 'old [+new+]'],
    ['one[+two+]¶+\n[+three+]¶+\nfour', settleChanges(false, true), 'onefour'],
  ]
  for (const [before, command, expected] of rows) {
    const start = state(before)
    let next = start
    command(start, tr => (next = start.apply(tr)))
    expect(shownText({ doc: next.doc }), before).toBe(expected)
  }
})

/** Where two pieces of the same kind meet does not matter, nor on which side of a mark's edge the cursor stands. */
function normal(text: string): string {
  // `[-n-]|[-e-]` becomes `[-ne-]`. Every bar goes, so these rows do not check where the cursor
  // ends up.
  return text.replaceAll(/-\]\|?\[-/g, '').replaceAll('|', '')
}
