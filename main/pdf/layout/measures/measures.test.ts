import { expect, test } from 'vitest'
import {
  complementIntervals,
  coverageRatio,
  intersectIntervals,
  median,
  mergeIntervals,
  scriptOf,
  verticalOverlapRatio,
  type Interval,
} from '.'

const spans = (...pairs: [number, number][]): Interval[] => pairs.map(([lo, hi]) => ({ lo, hi }))
const box = (x0: number, y0: number, x1: number, y1: number) => ({ x0, y0, x1, y1 })

test('extents join, meet and leave gaps', () => {
  expect(mergeIntervals(spans([5, 8], [0, 5]))).toEqual(spans([0, 5], [5, 8]))
  expect(mergeIntervals(spans([0, 5], [5, 8]), 1)).toEqual(spans([0, 8]))
  expect(mergeIntervals(spans([0, 10], [2, 3]))).toEqual(spans([0, 10]))
  expect(intersectIntervals(spans([0, 5], [6, 9]), spans([4, 7]))).toEqual(spans([4, 5], [6, 7]))
  expect(complementIntervals(spans([2, 4]), 0, 10)).toEqual(spans([0, 2], [4, 10]))
  expect(complementIntervals(spans([0, 10]), 0, 10)).toEqual([])
  expect(complementIntervals([], 0, 10)).toEqual(spans([0, 10]))
})

test('the median compares numbers, and lies between two for an even count', () => {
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
  expect(verticalOverlapRatio(box(0, 0, 1, 10), box(5, 2, 6, 2))).toBe(0)
})

test('letters tell their script, what many scripts use tells none', () => {
  const scripts = ['a', 'é', 'ж', '7', ' ', 'ש', 'م', '、', 'か', '한', '漢', '𠀀'].map(letter => scriptOf(letter.codePointAt(0)!))
  expect(scripts).toEqual(['latin', 'latin', 'common', 'common', 'common', 'hebrew', 'arabic', 'cjk', 'kana', 'hangul', 'cjk', 'cjk'])
})
