/*
 * Plain objects with made-up bounds stand in for a page, so rows are found without PDFium: first
 * by shared height alone, then by a common baseline.
 */
import { expect, test } from 'vitest'
import { readingOrder, textOf } from './text-objects'

test('a line with a raised number is read from its first word on, also when that has no high letters', () => {
  const object = (text: string, x0: number, y0: number, x1: number, y1: number) => ({
    obj: x0,
    index: 0,
    text,
    font: 1,
    sizePt: 11,
    bounds: { x0, y0, x1, y1 },
  })
  // The raised 1 sorts first but shares only 0.9 of its 4.1 height with "on ", under half, so the
  // row's tallest object must decide.
  const line = (y: number) => [
    object('on ', 57, y - 3, 72, y + 5.5),
    object('the first day', 74, y - 3, 238, y + 8),
    object('1', 238, y + 4.6, 241, y + 8.7),
    object(', ', 241, y - 2, 244, y + 1.5),
    object('of May ', 244, y - 3, 412, y + 8),
  ]
  expect(textOf(readingOrder([...line(300), ...line(316)]))).toBe('on the first day1, of May '.repeat(2))
})

test('letters and signs that a page draws one by one are read along their baseline', () => {
  // The comma shares 1.5 of its 3.5 height, the underscore none: only the baseline joins them.
  const letters = Array.from('May, June_').map((text, at) => {
    const [low, high] = text === ',' ? [-2, 1.5] : text === '_' ? [-2, -1] : [0, 8]
    return {
      obj: at,
      index: at,
      text,
      font: 1,
      sizePt: 11,
      baseline: 300,
      bounds: { x0: 5 * at, x1: 5 * at + 4, y0: 300 + low, y1: 300 + high },
    }
  })
  expect(textOf(readingOrder(letters))).toBe('May, June_')
})
