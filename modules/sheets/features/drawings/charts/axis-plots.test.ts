import { expect, test } from 'vitest'
import type { ChartSeries } from '../../../../../main/xlsx/contract'
import { paintAxisChart } from './axis-plots'
import type { Pen } from './pen'

test('columns, lines and areas stand above the names of their categories', () => {
  const categories = ['Jan', 'Feb', 'Mar', 'Apr']
  const series = (plot: number): ChartSeries => ({ name: '', categories, values: [4, 4, 4, 4], plot })
  const [names, tops]: [number[], number[]] = [[], []]
  const calls: Record<string, unknown> = {
    measureText: (text: string) => ({ width: 6 * text.length }),
    fillText: (text: string, x: number) => categories.includes(text) && names.push(x),
    lineTo: (x: number) => tops.push(x),
  }
  const context = new Proxy(calls, {
    get: (known, name) => known[name as string] ?? (() => undefined),
  }) as unknown as CanvasRenderingContext2D
  const pen: Pen = { context, zoom: 1, format: {}, colors: ['#102030'], ink: '#000000', line: '#000000', fontFamily: 'x' }
  const box = { x: 0, y: 0, width: 400, height: 200 }
  paintAxisChart(pen, { chartTypes: ['area', 'line'], title: '', series: [series(0), series(1)], gridlines: false }, box)
  expect(names).toHaveLength(4)
  // There and back for the area, then along the line.
  expect(tops.slice(-12)).toEqual([...names, ...names.toReversed(), ...names])
})
