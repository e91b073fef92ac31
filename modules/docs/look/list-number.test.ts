import { expect, test } from 'vitest'
import type { TabStop } from '../../../main/docx'
import { markerCss, numberPlace, type NumberingLevel } from './list-number'

test('the text behind a number hangs, or begins at the next stop', () => {
  const stop = (pos: number, val: TabStop['val'] = 'left'): TabStop => ({ pos, val })
  for (const [firstLine, tabTwips, tabStops, room] of [
    [-300, undefined, [stop(504)], 300],
    [0, undefined, [], 508],
    [0, undefined, [stop(504)], 292],
    [0, 400, [stop(504)], 188],
    [0, 600, [stop(100), stop(504)], 292],
    [0, undefined, [stop(504, 'right'), stop(510, 'bar')], 508],
  ] as const) {
    const level = { format: 'decimal', tabTwips } as unknown as NumberingLevel
    const places = { indentLeft: 212, firstLine, tabStops }
    const found = [numberPlace(level, places, { sizeHalfPoints: 24 })?.room, markerCss(level, places)]
    expect(found, JSON.stringify([firstLine, tabTwips, tabStops])).toEqual([room, expect.stringContaining(`--marker-width:${room / 20}pt`)])
  }
})
