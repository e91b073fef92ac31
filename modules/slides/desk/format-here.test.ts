/*
 * Checks how emphasis and lists are summed up over a selection, on bare objects that have just the
 * fields `formatHere` reads, which is why they are cast to a desk.
 */
import { expect, test } from 'vitest'
import type { RangeDesk } from '../text/cell-range'
import { formatHere } from './format-here'

test('emphasis is on where all of the selected text has it, in an open text and in selected elements', () => {
  const runs = [{ text: 'Silva', bold: true, fontSizePx: 24, color: '#000000' }, { text: ' and others' }]
  const nodes = [{ type: 'text', text: { lines: [{ runs }] } }]
  const editor = { snapshot: {}, shown: { slide: { scale: 1 } }, selection: nodes.map(node => ({ node })) }
  const isBold = (to?: number): boolean | undefined => {
    const place = (offset: number) => ({ para: 0, offset })
    const text = to === undefined ? undefined : { paragraphs: [{ runs }], range: { anchor: place(0), head: place(to) } }
    return formatHere({ editor, text: { text }, canvas: { snapshot: {} } } as unknown as RangeDesk).snapshot.look.bold
  }
  // The bold run ends at 5, so 9 takes in plain letters. At 0 there is only a cursor, which keeps
  // the emphasis of its run. Without an open text both runs of the element count.
  expect([isBold(5), isBold(9), isBold(0), isBold()]).toEqual([true, false, true, false])
})

test('a list is on where all selected paragraphs are of one', () => {
  const paragraphs = ['char', 'char', 'none'].map(type => ({ bullet: { type }, runs: [{ text: 'Fees' }] }))
  const bulletTo = (para: number): string | undefined => {
    const text = { paragraphs, range: { anchor: { para: 0, offset: 0 }, head: { para, offset: 1 } } }
    return formatHere({ editor: { snapshot: {} }, text: { text }, canvas: { snapshot: {} } } as unknown as RangeDesk).snapshot.bullet
  }
  // Paragraphs 0 and 1 agree; the third has no bullet, so nothing is common.
  expect([bulletTo(1), bulletTo(2)]).toEqual(['char', undefined])
})
