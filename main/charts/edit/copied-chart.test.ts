/*
 * Checks what happens to a chart on its way through the clipboard and when it is cut off from its
 * cells. A built chart is turned into an HTML table that carries its text in an attribute, then
 * taken out of surrounding HTML again. Further tests compare what the readers say of a chart
 * before and after such a step, so equal readings stand for an unchanged look.
 */
import { expect, test } from 'vitest'
import { buildChartSpaceXml } from '../write'
import { readAnyChart } from '../read'
import { copiedChartHtml, readChartCells, readChartData, takeCopiedCharts, withoutCells } from '.'

/**
 * The ampersand, the null and the angle brackets in the first category are there to show escaping
 * and an empty cell.
 */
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
  // The link to the workbook is gone from the copy, because its id means something only in the
  // file it came from.
  expect(charts).toEqual([{ xml: xml.replace(/<c:externalData.*?<\/c:externalData>/, ''), widthPx: 300, heightPx: 200 }])

  // The first cannot be decoded, the second is XML that never closes, the third has another root.
  // Each table stays in the HTML as ordinary content.
  for (const foreign of ['%', encodeURIComponent('{"xml":"<c:chartSpace>"}'), encodeURIComponent('{"xml":"<a/>"}')]) {
    const table = `<table data-chart="${foreign}"><tr></tr></table>`
    expect(takeCopiedCharts(table)).toEqual({ charts: [], rest: table })
  }
})

test('lines stay straight in files of every kind', () => {
  const copied = (chart: string): string => takeCopiedCharts(copiedChartHtml({ xml: chart, widthPx: 9, heightPx: 9 })!).charts[0]!.xml
  const plain = buildChartSpaceXml({ kind: 'line', categories: ['Q1', 'Q2'], series }, 'rId1')
  // Naming a language is what makes the copy treat a chart as one of the older kind.
  const line = plain.replace('<c:chart>', '<c:lang val="pt-PT"/><c:chart>')
  expect(line.match(/<c:smooth val="0"\/>/g)).toHaveLength(2)
  expect(line.match(/<c:minorTickMark val="none"\/>/g)).toHaveLength(2)
  // With both settings cut out, the copy must fill them in again: one smoothing for each of the
  // two series, one small mark for each of the two axes.
  expect(copied(line.replace(/<c:(smooth|minorTickMark) [^>]*>/g, ''))).toBe(copied(line))
  // Those of newer ones are curved where nothing is said.
  const curved = plain.replaceAll('<c:smooth val="0"/>', '')
  expect(copied(curved)).toBe(copied(plain).replaceAll('<c:smooth val="0"/>', ''))
})

test('a chart without its cells shows the same', () => {
  const alone = withoutCells(xml)
  expect(readChartCells(xml)).toHaveLength(10)
  expect(readChartCells(alone)).toEqual([])
  expect(readChartData(alone)).toEqual(readChartData(xml))
  expect(readAnyChart(alone, { colors: {} })).toEqual(readAnyChart(xml, { colors: {} }))
  // So does a title that a cell tells.
  const cell = '<c:tx><c:strRef><c:f>S!A1</c:f><c:strCache><c:pt idx="0"><c:v>Fees &amp; tax</c:v></c:pt></c:strCache></c:strRef></c:tx>'
  // The size is in hundredths of a point, so 2000 is read as 20.
  const look = '<c:txPr><a:bodyPr/><a:p><a:pPr><a:defRPr sz="2000"/></a:pPr><a:endParaRPr/></a:p></c:txPr>'
  const told = xml.replace(/<c:title>.*?<\/c:title>/, `<c:title>${cell}${look}</c:title>`)
  expect(readAnyChart(withoutCells(told), { colors: {} })).toMatchObject({ title: 'Fees & tax', titlePt: 20 })
  // Only cells have levels, so each label says all of them.
  const level = (...texts: string[]): string =>
    `<c:lvl>${texts.map((text, at) => (text ? `<c:pt idx="${at}"><c:v>${text}</c:v></c:pt>` : '')).join('')}</c:lvl>`
  // The inner level comes first and the outer second. The empty text writes no point at index 1,
  // so 2025 carries on to the second label, and 2026 takes over at index 2.
  const levels = `<c:multiLvlStrRef><c:f>S!A1:B3</c:f><c:multiLvlStrCache><c:ptCount val="3"/>${level('Q1', 'Q2', 'Q1')}${level('2025', '', '2026')}</c:multiLvlStrCache></c:multiLvlStrRef>`
  const grouped = withoutCells(xml.replaceAll(/<c:cat>.*?<\/c:cat>/g, `<c:cat>${levels}</c:cat>`))
  expect(readChartData(grouped)!.categories).toEqual(['2025 Q1', '2025 Q2', '2026 Q1'])
})
