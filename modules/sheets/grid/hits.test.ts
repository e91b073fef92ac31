/*
 * Checks `hitAt` on row headings against a real layout in which rows 2 to 4 are hidden.
 */
import { expect, test } from 'vitest'
import { hitAt } from './hits'
import { Layout } from './layout'
import { Lines } from './lines'

test('a press on a heading means its own row, also at the edge where a hidden one can be drawn out', () => {
  const layout = new Layout({
    rows: new Lines([
      { start: 0, count: 2, sizePx: 20 },
      { start: 2, count: 3, sizePx: 0 },
      { start: 5, count: 95, sizePx: 20 },
    ]),
    columns: new Lines([{ start: 0, count: 20, sizePx: 60 }]),
    rowGroups: [],
    columnGroups: [],
    frozenRows: 0,
    frozenColumns: 0,
    width: 800,
    height: 600,
    scrollX: 0,
    scrollY: 0,
    zoom: 1,
    hasHeadings: true,
    isMirrored: false,
  })
  // The empty editor will do, since a hit on a heading returns before the snapshot is read.
  const rowAt = (y: number) => hitAt({ layout }, {} as never, [], 5, layout.headingHeight + y)
  // Row 1 ends and row 5 begins at 40, so 38 and 42 both size row 4.
  expect([22, 30, 38, 42, 50].map(rowAt)).toEqual([
    { kind: 'row', place: 1, sized: 0 },
    { kind: 'row', place: 1 },
    { kind: 'row', place: 1, sized: 4 },
    { kind: 'row', place: 5, sized: 4 },
    { kind: 'row', place: 5 },
  ])
})
