/*
 * Checks the drag arithmetic on plain numbers, without a page.
 */
import { expect, test } from 'vitest'
import { dragTab, moveItem, shiftOf } from './tab-drag'

// Home, then four documents of 100 each, beginning at 60.
const BOXES = [{ start: 0, width: 60 }, ...[60, 160, 260, 360].map(start => ({ start, width: 100 }))]

// The tab at 160 ends at 260. Moved by 51 it ends at 311, past the next middle at 310; moved by 49
// it does not.
test('a dragged tab lands where it has passed the middle of its neighbours, never before home or behind the last', () => {
  for (const [from, moved, offset, target] of [
    [2, 49, 49, 2],
    [2, 51, 51, 3],
    [2, 151, 151, 4],
    [2, 900, 200, 4],
    [3, -51, -51, 2],
    [3, -900, -200, 1],
    [1, -900, 0, 1],
  ] as const)
    expect(dragTab(BOXES, from, moved), `${from} by ${moved}`).toEqual({ offset, from, target, width: 100 })
})

// Moved by -151, the last tab begins at 209, before the middle of tab 2 at 210, so tabs 2 and 3
// give way.
test('the tabs between both places make room', () => {
  const shifts = (from: number, moved: number) => BOXES.map((_, index) => shiftOf(index, dragTab(BOXES, from, moved)))
  expect(shifts(2, 151)).toEqual([0, 0, 151, -100, -100])
  expect(shifts(4, -151)).toEqual([0, 0, 100, 100, -151])
  expect(moveItem(['home', 'a', 'b', 'c'], 3, 1)).toEqual(['home', 'c', 'a', 'b'])
})
