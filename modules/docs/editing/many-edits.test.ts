/*
 * Checks that a replacement made everywhere in one step cannot be told from the same edits made
 * singly: text, selection, mapped places, undo and tracking must all agree. `searching` builds a
 * state with its matches already found, and `bothWays` edits that state along both paths for
 * comparison.
 */
import { history, redo, undo } from 'prosemirror-history'
import type { Command, EditorState } from 'prosemirror-state'
import { expect, test } from 'vitest'
import { CHANGE, after, shownText, testDocument } from '../../../test/fakes/docs-document'
import { find, findPlugin, findState, replaceAllFound } from './find'
import { settleChanges } from './tracking/settle-changes'
import { recorded } from './tracking/tracked-changes'

const { state } = await testDocument()
/**
 * Blocks without a match lie between blocks with one, and `baab` has two matches that touch.
 */
const TEXT = 'ab|a\n\nnone\na\nbaab a\nlast'

function searching(text: string): EditorState {
  return after(state(text, [findPlugin(), history()]), find({ text: 'a', matchCase: true, wholeWords: false }))
}

/** Everything at once, and one after the other. */
function bothWays(start: EditorState, replacement: string) {
  let together = start.tr
  replaceAllFound(replacement)(start, tr => (together = tr))
  const single = start.tr
  // From the last match to the first, since `from` and `to` count in the unedited document: `long`
  // for `a` would push all later places on by 3.
  for (const { from, to } of findState(start).matches.toReversed()) single.insertText(replacement, from, to)
  return { together, single }
}

test('edits made together lead to the same text and places as one after the other', () => {
  // Shorter by 1, equally long, and longer by 3.
  for (const replacement of ['', 'x', 'long']) {
    const start = searching(TEXT)
    const { together, single } = bothWays(start, replacement)
    expect(together.steps).toHaveLength(1)
    expect(together.doc.toJSON()).toEqual(single.doc.toJSON())
    expect(together.selection.head).toBe(single.selection.head)
    // Both sides of each place, as they part where text is replaced.
    const places = Array.from({ length: start.doc.content.size + 1 }, (_, at) => [-1, 1].map(side => [at, side] as const)).flat()
    const way = ({ mapping }: typeof together): number[] => places.map(([at, side]) => mapping.map(at, side))
    expect(way(together)).toEqual(way(single))
  }
})

test('they are undone and done again as a whole, and leave alone what was changed without a step', () => {
  const renamed: Command = ({ tr, doc }, dispatch) => {
    const last = doc.content.size - doc.lastChild!.nodeSize
    // Kept out of the history, so undo has to reach past it to the edits before.
    dispatch!(tr.setNodeAttribute(last, 'styleId', 'Quote').setMeta('addToHistory', false))
    return true
  }
  // The first paragraph grows by 4, so a `ManyEdits` part that covers it no longer fits its `size`
  // and is dropped in `map`.
  const inserted: Command = ({ tr }, dispatch) => (dispatch!(tr.insertText('new ', 1).setMeta('addToHistory', false)), true)
  const changed = 'a [-old-][+new+] b¶-\nc[+ d+]¶+\ne\n[+last+]'
  for (const [start, command] of [
    [searching(TEXT), replaceAllFound('long')],
    [state(changed, [history()]), settleChanges(true, true)],
    [state(changed, [history()]), settleChanges(false, true)],
  ] as const) {
    const done = after(start, command)
    expect(after(done, undo).doc.toJSON()).toEqual(start.doc.toJSON())
    expect(after(done, undo, redo).doc.toJSON()).toEqual(done.doc.toJSON())
    expect(after(done, renamed, undo).doc.toJSON()).toEqual(after(start, renamed).doc.toJSON())
    // Longer than it was, the first paragraph keeps its text.
    expect(shownText({ doc: after(done, inserted, undo).doc })).toMatch(/^new /)
  }
})

test('words that are replaced at once are tracked like single ones', () => {
  const start = searching('a b\n[+a+] c\nnone\n[-a-]a')
  const tracked = recorded(bothWays(start, 'x').together, start, CHANGE)
  // An `a` that was itself an insertion vanishes instead of being struck.
  expect(shownText({ doc: tracked.doc })).toBe('[-a-][+x+] b\n[+x+] c\nnone\n[-aa-][+x+]')
})
