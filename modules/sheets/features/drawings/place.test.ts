/*
 * Checks the placing of drawings without a browser page: anchors become boxes in each pane and
 * anchors again, and new boxes move down until they cover nothing.
 */
import { expect, test } from 'vitest'
import { Layout } from '../../grid/layout'
import { Lines } from '../../grid/lines'
import { anchorOfBox, belowOthers, boxOfAnchor } from './place'

test('an object over the edge of frozen rows keeps its size in each pane, and its place when it is put down', () => {
  const layout = new Layout({
    rows: new Lines([{ start: 0, count: 100, sizePx: 20 }]),
    columns: new Lines([{ start: 0, count: 20, sizePx: 60 }]),
    rowGroups: [],
    columnGroups: [],
    frozenRows: 1,
    frozenColumns: 0,
    width: 800,
    height: 600,
    scrollX: 0,
    scrollY: 70,
    zoom: 1,
    hasHeadings: true,
    isMirrored: false,
  })
  const [fromRowOffset, toRowOffset] = [5, 10].map(px => px * 9525) as [number, number]
  const anchor = { fromRow: 0, fromRowOffset, fromColumn: 1, fromColumnOffset: 0, toRow: 8, toRowOffset, toColumn: 4, toColumnOffset: 0 }
  const boxes = layout.panes.map(pane => boxOfAnchor(anchor, layout, pane))
  const top = layout.headingHeight + 5
  // From 5 px into row 0 to 10 px into row 8: 8 × 20 - 5 + 10 = 165. The scrolled pane has the
  // same height, 70 px further up.
  expect(boxes.map(({ y, height }) => [y, height])).toEqual([
    [top, 165],
    [top - 70, 165],
  ])
  for (const [at, pane] of layout.panes.entries()) expect(anchorOfBox(boxes[at]!, layout, undefined, pane)).toMatchObject(anchor)
})

test('a new chart comes under those that it would cover', () => {
  const at = (y: number) => ({ x: 300, y, width: 200, height: 100 })
  expect(belowOthers(at(20), [{ ...at(20), x: 0 }])).toEqual(at(20))
  // The box at 20 meets the one at 30 and moves to 130 + 16 = 146, where it meets the one at 140
  // and moves to 240 + 16 = 256.
  expect(belowOthers(at(20), [at(140), at(30)])).toEqual(at(256))
})
