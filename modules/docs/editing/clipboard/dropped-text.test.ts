/*
 * Tries dropText on small documents written as one string, where bars enclose the selection and a
 * caret marks the drop. The helper reads both marks, turns the caret into a document position and
 * answers the text afterwards, so a row needs no positions of its own. Spaces, copying, change
 * tracking and whole paragraphs are covered.
 */
import type { EditorState } from 'prosemirror-state'
import { expect, test } from 'vitest'
import { CHANGE, shownText, testDocument } from '../../../../test/fakes/docs-document'
import { recorded } from '../tracking/tracked-changes'
import { wholeOf } from '../whole-paragraphs'
import { dropText } from './dropped-text'

const { state } = await testDocument()

/** What is selected goes to "^". */
function dropped(text: string, { isMoved = true, isRecording = false } = {}): string {
  const selected = state(text.replace('^', ''))
  const before = text.replaceAll('|', '').split('^')[0]!
  // The opening of the paragraph counts one, and so do both ends between two: `it is` gives 5 + 1
  // = 6, and `one two\n` gives 8 + 2 = 10, where the second paragraph begins.
  const at = before.length + before.split('\n').length
  const slice = selected.selection.content()
  const paragraphs = slice.content.childCount > 1 ? wholeOf(slice) : undefined
  const tr = dropText(selected, at, { slice, paragraphs, isMoved })
  return shown(tr ? selected.apply(isRecording ? recorded(tr, selected, CHANGE) : tr) : selected)
}

function shown({ doc }: EditorState): string {
  return shownText({ doc })
}

test('dragged words bring the space between them', () => {
  const rows: [before: string, after: string][] = [
    ['it is^ completed |now|;', 'it is now completed;'],
    ['|Soon| it ^ends', 'it Soon ends'],
    ['the |old| house^.', 'the house old.'],
    ['the |old| (house)^, and', 'the (house) old, and'],
    ['one |two|\n^three', 'one\ntwo three'],
    ['one |two |^three', 'one two three'],
    ['one |two |three^;', 'one three two;'],
    ['one| two |three^;', 'one three two;'],
    ['a| |b c^', 'ab c '],
    ['o|n|e tw^o', 'oe twno'],
    ['a |b^| c', 'a b c'],
    ['日|本|語 は^', '日語 は本'],
  ]
  for (const [before, after] of rows) expect(dropped(before), before).toBe(after)
  expect(dropped('a^ |b|', { isMoved: false })).toBe('a b b')
  expect(dropped('it is^ done |now|;', { isRecording: true })).toBe('it is[+ now+] done[- now-];')
})

test('a dragged clause splits no other', () => {
  // Two letters into nine is nearer the start, so the clause lands above; eight into ten, in the
  // next row, lands it below.
  expect(dropped('th^e first\n|two\n|three')).toBe('two\nthe first\nthree')
  expect(dropped('|one\n|the seco^nd\nthree')).toBe('the second\none\nthree')
})
