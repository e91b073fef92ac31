import { expect, test } from 'vitest'
import type { ParagraphLook } from './paragraph-look'
import { spaceBetween } from './space-between'

test('items of a list stand close where the program chooses their space, whatever the neighbour says', () => {
  const item = (look: Partial<ParagraphLook>, numId = '1') => ({
    look: { before: 0, after: 0, ...look } as ParagraphLook,
    styleId: null,
    numId,
  })
  const auto = { before: 280, after: 280, isAutoBefore: true, isAutoAfter: true }
  for (const [above, below, expected] of [
    [item(auto), item(auto), 0],
    [item({ after: 120 }), item(auto), 120],
    [item(auto), item({ before: 60 }), 60],
    [item(auto), item(auto, '2'), 280],
  ] as const) {
    expect(spaceBetween(above, below)).toBe(expected)
  }
})
