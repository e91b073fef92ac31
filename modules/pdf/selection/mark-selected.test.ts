/*
 * Follows a mark that is made while the text of a changed page is still awaited. The old text is
 * kept, a word is clicked and marked, and then the new text arrives. The mark must wait for the
 * end of that wait and take the word from the new text, while a later selection stays as it is.
 */
import { expect, test } from 'vitest'
import type { PlacedText } from '../../../main/pdf/pdfium'
import { Store } from '../../editor'
import type { PdfDesk } from '../desk/desk'
import { afterMarks, finishMarks } from '../desk/early-marks'
import type { PageText } from '../engine/messages'
import type { PdfReader } from '../engine/reader'
import { Marking } from '../marking/marking'
import { PageTexts } from '../reading/page-texts'
import { clickedText, selectionAfter } from '../reading/selected-text'
import { markSelected } from './mark-selected'

/** One line with letters of 10 by 10 points. */
function lineOf(text: string): PageText {
  // The letter at index n reaches from 10n to 10n + 10 across.
  return { text, boxes: new Float32Array(Array.from(text, (_, at) => [at * 10, 0, at * 10 + 10, 10]).flat()), toView: [1, 0, 0, 1, 0, 0] }
}

test('a word that is clicked and marked before the changed page is read is the one that was seen there, also for who saves or undoes then', async () => {
  const before = lineOf('The owner pays')
  const reader = { ask: async () => lineOf('Here the owner pays') } as unknown as PdfReader
  const texts = new PageTexts(reader)
  texts.keep(0, before)
  const endWait = texts.awaitChanged(0)
  // 112 is in letter 11. That belongs to "pays" in the old text, but to "owner" in the new one.
  const clicked = { x: 112, y: 5, clicks: 2 }
  const view = new Store({ selection: { ...clickedText(before, 0, clicked)!, clicked } })
  const marking = new Marking()
  const pdf = { pages: [{ width: 600, height: 800 }] }
  markSelected({ author: '', marking, texts, view, pdf, ownPages: 1 } as unknown as PdfDesk, 'underline')
  const excerpts = (): string[] => marking.changes.marks.map(({ excerpt }) => excerpt)
  const found: string[][] = []
  afterMarks(() => found.push(excerpts()))
  // The next word, for the next mark.
  view.change({ selection: { ...clickedText(before, 0, clicked)!, clicked } })
  const { after } = await texts.keepChanged(0, {} as PlacedText)
  // The new text alone does not release the mark; endWait does.
  expect(excerpts()).toEqual([])
  endWait()
  await finishMarks()
  expect(excerpts()).toEqual(['owner'])
  // What was handed to afterMarks ran once, and found the mark already there.
  expect(found).toEqual([['owner']])
  const { selection } = view.snapshot
  expect(selectionAfter(before, after, 0, selection)).toEqual({ anchor: { page: 0, at: 9 }, head: { page: 0, at: 14 } })
})
