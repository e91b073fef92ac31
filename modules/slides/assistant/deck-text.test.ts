/*
 * Builds a small slide by hand, with only the parts of a desk that `deckText` uses, and compares
 * the whole text that comes out, line by line.
 */
import { expect, test } from 'vitest'
import type { TextLine, TextRun } from '../../../main/slides/render/text/channels'
import { deckText } from './deck-text'
import type { SlidesDesk } from '../desk/desk'

/**
 * By default a line goes on with the paragraph before it; `paraStart` opens a new one.
 */
const line = (text: string, more: Partial<TextLine> = {}): TextLine => ({
  runs: [{ text } as TextRun],
  top: 0,
  height: 9,
  paraStart: false,
  ...more,
})

test('the assistant reads a slide as its user does: numbers of lists, rows, notes and comments, words that go on in the next line', async () => {
  // The trailing space keeps "Fees and" apart from what follows, while "reim" and "bursement" have
  // none between them and become one word.
  const lines = [
    line('Fees and', { paraStart: true, trailingSpace: true }),
    line('reim'),
    line('bursement'),
    line('The cap', { paraStart: true, runs: [{ text: '2.', isBullet: true } as TextRun, { text: 'The cap' } as TextRun] }),
  ]
  // Cells carry their row number, so 0, 0 and 1 must give one line of two cells and one of a
  // single cell.
  const cell = (row: number, text: string) => ({ row, col: 0, text: { lines: [line(text, { paraStart: true })] } })
  const nodes = [
    { type: 'text', text: { lines } },
    { type: 'table', cells: [cell(0, '2026'), cell(0, '900'), cell(1, '2027')] },
  ]
  const desk = {
    api: {
      readNotes: async (ids: string[]) => ids.map(() => 'Name the cap'),
      readSlideDetails: async () => ({ comments: [{ author: 'Ana', dt: '2026-03-02T10:00:00Z', text: 'Too high?' }] }),
    },
    editor: { readAll: async () => [{ id: 's_1', slide: { nodes } }], snapshot: { deck: { slides: [{ id: 's_1', isHidden: true }] } } },
  }
  expect((await deckText(desk as unknown as SlidesDesk)).split('\n')).toEqual([
    '# 1 (left out of the show)',
    'Fees and reimbursement',
    '2. The cap',
    '| 2026 | 900 |',
    '| 2027 |',
    'Speaker notes: Name the cap',
    'Comment by Ana, 2026-03-02: Too high?',
  ])
})
