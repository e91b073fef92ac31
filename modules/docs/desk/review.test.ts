// What there is to review, told in the notation of small documents.

import { Selection, TextSelection, type Command, type EditorState } from 'prosemirror-state'
import { beforeAll, expect, test } from 'vitest'
import { shownText, testDocument, type TestDocument } from '../../../test/fakes/docs-document'
import { openFile } from '../../../test/fakes/docs-file'
import { docxBytes } from '../../../test/fakes/docx'
import { setParagraphFormat } from '../editing/paragraph-format'
import { formatOf } from '../records/runs'
import { setTextFormat } from '../editing/text-format'
import { settleChanges, settled } from '../editing/tracking/settle-changes'
import { recorded } from '../editing/tracking/tracked-changes'
import { changesOf, type Change } from '../editing/review/changes'
import { currentEntry, decided, entriesOf, neighbourEntry, type ChangeEntry } from '../editing/review/entries'
import { stack } from '../review/stack'

/**
 * Made once for the tests in this file that use the notation. They can share it because editor
 * states are immutable: each `apply` gives a new state.
 */
let file: TestDocument

beforeAll(async () => {
  file = await testDocument()
})

test('a replaced word and a deleted clause are one change each, and a decision touches exactly that', () => {
  // In the notation `[-…-]` is deleted, `[+…+]` is added, `¶-` is a deleted paragraph end, and `|`
  // marks the cursor or the two ends of a selection. The deleted paragraph end counts as a space
  // in the text of the change, hence `This clause goes. ` below.
  const text = 'not exceed [-100-][+150+] per cent [+or less+]\n[-This clause goes.-]¶-\n[+New+] end'
  const state = file.state(text)
  const changes = changesOf(state.doc)
  expect(changes.map(({ kind, deleted, added }) => [kind, deleted, added])).toEqual([
    ['replaced', '100', '150'],
    ['added', '', 'or less'],
    ['deleted', 'This clause goes. ', ''],
    ['added', '', 'New'],
  ])
  // Settles only the range of one change but writes out the whole document, so each comparison
  // below also shows that the other changes are still open.
  const after = (index: number, isAccepted: boolean): string =>
    shownText({ doc: settled(state, isAccepted, [[changes[index]!.from, changes[index]!.to]])!.doc })
  expect(after(0, true)).toBe(text.replace('[-100-][+150+]', '150'))
  expect(after(0, false)).toBe(text.replace('[-100-][+150+]', '100'))
  expect(after(2, true)).toBe(text.replace('[-This clause goes.-]¶-\n', ''))
  expect(after(2, false)).toBe(text.replace('[-This clause goes.-]¶-', 'This clause goes.'))
})

test('rejecting a deletion leaves what somebody else inserted there as his change', () => {
  // Position 1 is before the `o`, and `one ` takes four places, so `two` lies from 5 to 8. It then
  // carries both marks, and rejecting must remove only Tom's.
  const state = file.state('one [+two+] three')
  const deleted = state.schema.mark('deleted', { change: { author: 'Tom' } })
  const both = state.apply(state.tr.addMark(5, 8, deleted))
  expect(shownText({ doc: settled(both, false, [[5, 8]])!.doc })).toBe('one [+two+] three')
})

test('steps go from where the cursor is, and around the ends', () => {
  const state = file.state('[+a+] b| [-c-] d [+e+]')
  const entries = entriesOf(state.doc, [])
  const from = (text: string, at: number) => {
    const there = state.apply(state.tr.setSelection(Selection.near(state.doc.resolve(at))))
    return [text, ...([1, -1] as const).map(step => neighbourEntry(entries, there, currentEntry(entries, there), step)?.id)]
  }
  // Position 4 is after `b`, between the changes of `a` and `c`, so no entry is current and the
  // steps go to the neighbours. Position 9 touches `e`, the last of three: forward goes round to
  // `change-0`, back goes to `change-1`.
  expect(from('between', 4)).toEqual(['between', 'change-1', 'change-0'])
  expect(from('at the last', 9)).toEqual(['at the last', 'change-0', 'change-1'])
})

test('a paragraph that is selected as a whole does not open the change of the next one', () => {
  // The selection ends at the start of the second paragraph, so it touches `three` without
  // covering any of it. The last line puts a plain cursor at the same place, and there the change
  // does open.
  const state = file.state('|one [+two+]\n|[+three+]')
  const entries = entriesOf(state.doc, [])
  expect(currentEntry(entries, state)?.id).toBeUndefined()
  expect(currentEntry(entries, file.state('one [+two+]\n|[+three+]'))?.id).toBe('change-1')
})

test('the current entry stands at its line, and the others make room above and below', () => {
  const entries = [100, 105, 110, 300].map(wantedPx => ({ wantedPx, heightPx: 20 }))
  // Entries 20 high with a gap of 4 stand at least 24 apart: 105 moves to 124 and 110 to 148,
  // while 300 has room enough. With the third as the current one, 110 stays and the others move up
  // to 86 and 62.
  expect(stack(entries)).toEqual([100, 124, 148, 300])
  expect(stack(entries, 2)).toEqual([62, 86, 110, 300])
})

test('formats that change while changes are tracked are saved as changes, and can be taken back', async () => {
  // Passes the transaction of a command through `recorded` before it is dispatched. `recorded` is
  // given the state from before the command too, which is where the earlier format can be found.
  const track =
    (command: Command): Command =>
    (state, dispatch) =>
      command(state, tr => dispatch?.(recorded(tr, state, { author: 'Ana' })))
  const selectAll: Command = ({ doc, tr }, dispatch) => {
    dispatch?.(tr.setSelection(TextSelection.create(doc, 1, doc.content.size - 1)))
    return true
  }
  const look = '<w:pPr><w:keepNext/><w:jc w:val="center"/></w:pPr>'
  const body = `<w:p>${look}<w:r><w:rPr><w:i/></w:rPr><w:t>Price</w:t></w:r></w:p>`
  const opened = await openFile(await docxBytes(body))
  opened.run(selectAll, track(setTextFormat({ bold: true })), track(setParagraphFormat({ align: 'right' })))
  const saved = await opened.reopened()
  expect(saved.xml).toMatch(/<w:rPrChange [^>]*w:author="Ana"[^>]*><w:rPr><w:i\/><\/w:rPr>/)
  expect(saved.xml).toMatch(/<w:jc w:val="right"\/><w:pPrChange [^>]*w:author="Ana"[^>]*>(<w:pPr>.*?<\/w:pPr>)/)
  // The whole earlier look of the paragraph is kept, including `keepNext`, which no command has
  // touched. Rejecting could not restore it otherwise.
  expect(saved.xml).toContain(`${look}</w:pPrChange>`)
  // The text and its paragraph were both formatted, yet there is one change to decide on.
  expect(changesOf(saved.state.doc).map(({ kind }) => kind)).toEqual(['formatted'])

  // What goes back to how it was is no change.
  saved.run(selectAll, track(setTextFormat({ bold: undefined })), track(setParagraphFormat({ align: 'center' })))
  expect(changesOf(saved.state.doc)).toEqual([])

  // Opened again from `opened`, since the changes in `saved` have just been taken back.
  const other = await opened.reopened()
  const [{ from, to }] = changesOf(other.state.doc) as [Change]
  other.run((state, dispatch) => (dispatch?.(settled(state, false, [[from, to]])!), true))
  const rejected = await other.reopened()
  expect(rejected.xml).toContain(`<w:p>${look}<w:r><w:rPr><w:i/></w:rPr>`)

  // What was changed before, without tracking, is how it was.
  rejected.run(selectAll, setParagraphFormat({ align: 'left' }), track(setParagraphFormat({ align: 'right' })))
  // The base is the look right before tracking, `left`, and not the `center` that the file was
  // opened with.
  expect((await rejected.reopened()).xml).toContain(`${look.replace('center', 'left')}</w:pPrChange>`)
})

test('who rejects another format gets back all that the text had, also what the page has no field for', async () => {
  const look = '<w:rPr><w:caps/><w:spacing w:val="20"/><w:u w:val="double"/><w:lang w:val="pt-PT"/></w:rPr>'
  const track =
    (command: Command): Command =>
    (state, dispatch) =>
      command(state, tr => dispatch?.(recorded(tr, state, { author: 'Ana' })))
  const selectAll: Command = ({ doc, tr }, dispatch) => (
    dispatch?.(tr.setSelection(TextSelection.create(doc, 1, doc.content.size - 1))),
    true
  )
  // What a style has is off again.
  const plain = '<w:rPr><w:b w:val="0"/><w:u w:val="none"/></w:rPr>'
  const file = await openFile(await docxBytes(`<w:p><w:r>${plain}<w:t>Price</w:t></w:r></w:p>`))
  file.run(selectAll, track(setTextFormat({ italic: true })))
  const tracked = await file.reopened()
  tracked.run(settleChanges(false, true))
  // Bold and underline must come back as `false`, not as missing: a missing value would let the
  // style switch them on again.
  expect(formatOf(tracked.state.doc.firstChild!.firstChild!.marks)).toMatchObject({ bold: false, underline: false })
  // Each format touches another part of `look`, and each time the whole of it must be in the saved
  // change and return after rejecting, including the language and the double underline.
  for (const format of [{ bold: true }, { underline: undefined }, { caps: undefined, charSpacingTwips: 40 }]) {
    const file = await openFile(await docxBytes(`<w:p><w:r>${look}<w:t>Price</w:t></w:r></w:p>`))
    file.run(selectAll, track(setTextFormat(format)))
    const saved = await file.reopened()
    expect(saved.xml, JSON.stringify(format)).toMatch(new RegExp(`<w:rPrChange [^>]*>${look}</w:rPrChange>`))
    saved.run(settleChanges(false, true))
    expect((await saved.reopened()).xml).toContain(`<w:r>${look}<w:t`)
  }
})

test('how somebody has formatted what another put in is decided by itself', async () => {
  const by = (tag: string, author: string, inner = ''): string => `<w:${tag} w:id="1" w:author="${author}">${inner}</w:${tag}>`
  // Ana has added the first paragraph, both its words and its end, and `formatted` has made it
  // centred and bold. The earlier formats are empty, so rejecting leaves neither. The second
  // paragraph is there so that the added one is not the last.
  const clause = (formatted: string): string => {
    const look = `<w:jc w:val="center"/><w:rPr>${by('ins', 'Ana')}</w:rPr>${by('pPrChange', formatted, '<w:pPr/>')}`
    const run = `<w:r><w:rPr><w:b/>${by('rPrChange', formatted, '<w:rPr/>')}</w:rPr><w:t>New</w:t></w:r>`
    return `<w:p><w:pPr>${look}</w:pPr>${by('ins', 'Ana', run)}</w:p><w:p><w:r><w:t>End</w:t></w:r></w:p>`
  }
  const left = (state: EditorState): string[] => changesOf(state.doc).map(({ kind, author }) => `${author} ${kind}`)
  // Who formatted, which entry is decided, whether it is accepted, and what is left. Entry 0 is
  // Ana's addition, entry 1 Rui's formatting. Rejecting the addition removes the words and so the
  // formatting with them; deciding on the formatting leaves the addition open either way.
  for (const [formatted, chosen, isAccepted, expected] of [
    ['Rui', 0, true, ['Rui formatted']],
    ['Rui', 0, false, []],
    ['Rui', 1, true, ['Ana added']],
    ['Rui', 1, false, ['Ana added']],
    ['Ana', 0, true, []],
  ] as const) {
    const { state } = await openFile(await docxBytes(clause(formatted)))
    // If Ana also formatted what she added, this is part of her addition and no entry of its own.
    expect(left(state)).toEqual(['Ana added', 'Rui formatted'].slice(0, formatted === 'Ana' ? 1 : 2))
    const after = state.apply(decided(state, entriesOf(state.doc, [])[chosen] as ChangeEntry, isAccepted)!)
    const { doc } = after
    expect(left(after), `${formatted} ${chosen} ${isAccepted}`).toEqual(expected)
    const { attrs, firstChild: words } = doc.child(0)
    const look = [attrs.format.align, formatOf(words?.marks ?? []).bold]
    if (chosen === 1) expect(look).toEqual(isAccepted ? ['center', true] : [undefined, undefined])
  }
})
