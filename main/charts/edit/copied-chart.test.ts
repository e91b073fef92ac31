import { expect, test } from 'vitest'
import { buildChartSpaceXml } from '../write'
import { readAnyChart } from '../read'
import { copiedChartHtml, readChartCells, readChartData, takeCopiedCharts, withoutCells } from '.'

const series = [
  { name: 'Fees & more', values: [1, 2.5] },
  { name: 'Tax', values: [3, null] },
]
const xml = buildChartSpaceXml({ kind: 'bar', title: 'Costs', categories: ['<Q1>', 'Q2'], series }, 'rId1')

test('a copied chart is a table of its data for other programs, and itself for our editors', () => {
  const html = copiedChartHtml({ xml, widthPx: 300, heightPx: 200 })!
  expect(html.replace(/ data-chart="[^"]*"/, '')).toBe(
    '<table><tr><td></td><td>Fees &amp; more</td><td>Tax</td></tr><tr><td>&lt;Q1&gt;</td><td>1</td><td>3</td></tr><tr><td>Q2</td><td>2.5</td><td></td></tr></table>',
  )
  const { charts, rest } = takeCopiedCharts(`<p>a</p>${html}<table><tr><td>b</td></tr></table>`)
  expect(rest).toBe('<p>a</p><table><tr><td>b</td></tr></table>')
  expect(charts).toEqual([{ xml: xml.replace(/<c:externalData.*?<\/c:externalData>/, ''), widthPx: 300, heightPx: 200 }])

  for (const foreign of ['%', encodeURIComponent('{"xml":"<c:chartSpace>"}'), encodeURIComponent('{"xml":"<a/>"}')]) {
    const table = `<table data-chart="${foreign}"><tr></tr></table>`
    expect(takeCopiedCharts(table)).toEqual({ charts: [], rest: table })
  }
})

test('a chart without its cells shows the same', () => {
  const alone = withoutCells(xml)
  expect(readChartCells(xml)).toHaveLength(10)
  expect(readChartCells(alone)).toEqual([])
  expect(readChartData(alone)).toEqual(readChartData(xml))
  expect(readAnyChart(alone, { colors: {} })).toEqual(readAnyChart(xml, { colors: {} }))
})
