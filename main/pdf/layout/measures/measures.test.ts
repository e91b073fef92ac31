/*
 * Checks interval, box, median, coverage and script helpers through the index of their folder.
 * Small inputs have results worked out by hand, chosen at edges such as touching ends, empty lists
 * and boxes without size. Grouping is instead compared with a slow closure over all pairs of
 * generated boxes, and its cost is bounded by counting how often boxes are read.
 */
import { expect, test } from 'vitest'
import {
  complementIntervals,
  coverageRatio,
  intersectIntervals,
  median,
  mergeIntervals,
  scriptOf,
  touches,
  touchingGroups,
  verticalOverlapRatio,
  type Interval,
} from '.'
import { numbersFrom } from '../../../../test/fakes/random-numbers'

const spans = (...pairs: [number, number][]): Interval[] => pairs.map(([lo, hi]) => ({ lo, hi }))
const box = (x0: number, y0: number, x1: number, y1: number) => ({ x0, y0, x1, y1 })

test('extents join, meet and leave gaps', () => {
  // Extents that only meet stay apart without a gap: 5 - 5 is not below 0, but it is below 1.
  expect(mergeIntervals(spans([5, 8], [0, 5]))).toEqual(spans([0, 5], [5, 8]))
  expect(mergeIntervals(spans([0, 5], [5, 8]), 1)).toEqual(spans([0, 8]))
  expect(mergeIntervals(spans([0, 10], [2, 3]))).toEqual(spans([0, 10]))
  expect(intersectIntervals(spans([0, 5], [6, 9]), spans([4, 7]))).toEqual(spans([4, 5], [6, 7]))
  expect(complementIntervals(spans([2, 4]), 0, 10)).toEqual(spans([0, 2], [4, 10]))
  expect(complementIntervals(spans([0, 10]), 0, 10)).toEqual([])
  expect(complementIntervals([], 0, 10)).toEqual(spans([0, 10]))
})

test('boxes that reach each other are one group, also over others', () => {
  const random = numbersFrom(1)
  for (let round = 0; round < 50; round++) {
    const boxes = Array.from({ length: 40 }, (_, name) => {
      const [x, y] = [random(100), random(100)]
      return { name, box: box(x, y, x + random(20), y + random(20)) }
    })
    // Every member of a group holds the same Set object, so the last Set removes repeats by
    // identity. Setting an existing key keeps its place in the Map, which gives groups in the
    // order of their first items.
    const reached = new Map(boxes.map(one => [one, new Set([one])]))
    for (const a of boxes) {
      for (const b of boxes) {
        if (!touches(a.box, b.box, 1)) continue
        const both = new Set([...reached.get(a)!, ...reached.get(b)!])
        for (const one of both) reached.set(one, both)
      }
    }
    expect(touchingGroups(boxes, 1).map(group => new Set(group))).toEqual([...new Set(reached.values())])
  }
})

test('thousands of lines that cross are not all compared', () => {
  let looks = 0
  const lines = Array.from({ length: 2_000 }, (_, at) => ({
    get box() {
      // A getter counts each read of a box, a measure of work that does not depend on the
      // machine's speed.
      looks++
      return at % 2 ? box(at, 0, at + 1, 9_999) : box(0, at, 9_999, at + 1)
    },
  }))
  expect(touchingGroups(lines, 0)).toHaveLength(1)
  // 1,000 upright and 1,000 level lines cross in 1,000,000 pairs, which is this limit.
  expect(looks).toBeLessThan(lines.length ** 2 / 4)
})

test('the median compares numbers, and lies between two for an even count', () => {
  // Sorted as text, 100 would come before 9 and be the middle.
  expect([median([]), median([10, 9, 100]), median([4, 1, 3, 2])]).toEqual([0, 10, 2.5])
})

test('coverage counts the cells that boxes touch on the page', () => {
  for (const [boxes, cells] of [
    [[box(0, 0, 480, 480)], 48 * 48],
    [[box(-100, -100, 900, 900)], 48 * 48],
    [[box(0, 0, 10, 10)], 1],
    [[box(12, 12, 12, 12)], 1],
    [[box(0, 0, 10, 10), box(5, 5, 11, 10)], 2],
    [[box(500, 0, 600, 480), box(-90, 0, -10, 480), box(0, 490, 480, 500)], 0],
  ] as const)
    expect(coverageRatio(boxes, 480, 480)).toBe(cells / 48 / 48)
  expect(coverageRatio([box(0, 0, 9, 9)], 0, 480)).toBe(0)
})

test('a box within the height of another overlaps it wholly', () => {
  expect(verticalOverlapRatio(box(0, 0, 1, 10), box(5, 2, 6, 4))).toBe(1)
  // A box without height gives 0 instead of a division by zero.
  expect(verticalOverlapRatio(box(0, 0, 1, 10), box(5, 2, 6, 2))).toBe(0)
})

test('letters tell their script, what many scripts use tells none', () => {
  const scripts = ['a', 'é', 'ж', '7', ' ', 'ש', 'م', '、', 'か', '한', '漢', '𠀀'].map(letter => scriptOf(letter.codePointAt(0)!))
  expect(scripts).toEqual(['latin', 'latin', 'common', 'common', 'common', 'hebrew', 'arabic', 'cjk', 'kana', 'hangul', 'cjk', 'cjk'])
})
