/*
 * Paints charts with a pen that records instead of drawing, then checks positions along the x
 * axis. The first test compares the points of an area and a line with the middles of their
 * category names, the second looks for numbers that overlap or leave the chart.
 */
import { expect, test } from 'vitest'
import type { ChartSeries } from '../../../../../main/xlsx/contract'
import { paintAxisChart } from './axis-plots'
import type { Pen } from './pen'

interface Written {
  text: string
  x: number
}

/** Draws nothing, and tells what was written and where lines went. */
function fakePen(): { pen: Pen; written: Written[]; tops: number[] } {
  const [written, tops]: [Written[], number[]] = [[], []]
  const calls: Record<string, unknown> = {
    // Six to a character. Centred text thus reaches `3 * text.length` to either side, which the
    // second test counts with.
    measureText: (text: string) => ({ width: 6 * text.length }),
    fillText: (text: string, x: number) => written.push({ text, x }),
    lineTo: (x: number) => tops.push(x),
  }
  const context = new Proxy(calls, {
    // Whatever is not listed above reads as a function that does nothing, so painting can call any
    // method of a context.
    get: (known, name) => known[name as string] ?? (() => undefined),
  }) as unknown as CanvasRenderingContext2D
  const pen: Pen = { context, zoom: 1, format: {}, colors: ['#102030'], ink: '#000000', line: '#000000', fontFamily: 'x' }
  return { pen, written, tops }
}

test('columns, lines and areas stand above the names of their categories', () => {
  const categories = ['Jan', 'Feb', 'Mar', 'Apr']
  const series = (plot: number): ChartSeries => ({ name: '', categories, values: [4, 4, 4, 4], plot })
  const { pen, written, tops } = fakePen()
  const box = { x: 0, y: 0, width: 400, height: 200 }
  paintAxisChart(pen, { chartTypes: ['area', 'line'], title: '', series: [series(0), series(1)], gridlines: false }, box)
  const names = written.filter(({ text }) => categories.includes(text)).map(({ x }) => x)
  expect(names).toHaveLength(4)
  // There and back for the area, then along the line.
  expect(tops.slice(-12)).toEqual([...names, ...names.toReversed(), ...names])
})

test('long numbers under lying bars have room, and stay within the chart', () => {
  const { pen, written } = fakePen()
  const values = [125_000, 10]
  const series = [{ name: '', categories: ['A', 'B'], values, numberFormat: '#,##0.00 "EUR"' }]
  const chart = { chartTypes: ['bar'], barDirection: 'bar', title: '', series }
  paintAxisChart(pen, chart, { x: 0, y: 0, width: 400, height: 200 })
  const ends = written.filter(({ text }) => text.endsWith('EUR')).map(({ text, x }) => [x - 3 * text.length, x + 3 * text.length] as const)
  expect(ends.length).toBeGreaterThan(1)
  // Each number has to begin after the end of the one before it, the first one right of 0.
  for (const [at, [from]] of ends.entries()) expect(from).toBeGreaterThan(ends[at - 1]?.[1] ?? 0)
  expect(ends.at(-1)![1]).toBeLessThanOrEqual(400)
})
