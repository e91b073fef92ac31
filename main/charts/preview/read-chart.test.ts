/*
 * Checks that the text of a chart part becomes the model a preview draws, for ordinary "c:" charts
 * and extended "cx:" ones. Small builders nest strings: points go into caches, caches into series,
 * series into a plot, and the plot into a chart space, which is then parsed under the part path
 * "p". Where a test has a table of cases, the varying input is also the message of its
 * expectation, so a failure names the row. The fixtures declare no namespaces, because the reader
 * goes by the prefixed names as written.
 */
import { expect, test } from 'vitest'
import { parseChartPartXml, type ChartModel } from '.'
import type { ThemeColors } from '../../office-graphics/colors'

/**
 * Positions follow the order of the array, and texts go in without escaping, so a fixture has to
 * pass text that is valid inside XML.
 */
const points = (texts: readonly string[]) => texts.map((text, index) => `<c:pt idx="${index}"><c:v>${text}</c:v></c:pt>`).join('')
const texts = (...values: string[]) => `<c:strRef><c:f>x</c:f><c:strCache>${points(values)}</c:strCache></c:strRef>`
/**
 * There is no point count here, so the length of what is read comes from the points alone. The
 * format matters only to tests that read labels.
 */
const numbers = (values: readonly (string | number)[], format = 'General') =>
  `<c:numRef><c:numCache><c:formatCode>${format}</c:formatCode>${points(values.map(String))}</c:numCache></c:numRef>`
const val = (...values: (string | number)[]) => `<c:val>${numbers(values)}</c:val>`
const series = (content: string) => `<c:ser>${content}</c:ser>`
const fill = (color: string) => `<c:spPr><a:solidFill>${color}</a:solidFill></c:spPr>`
const plot = (name: string, content: string) => `<c:plotArea><c:layout/><c:${name}>${content}</c:${name}></c:plotArea>`
const chart = (content: string, style = '') => `<c:chartSpace>${style}<c:chart>${content}</c:chart></c:chartSpace>`
const read = (xml: string, theme?: ThemeColors) => parseChartPartXml(xml, 'p', theme)
/** The fields of one series, or of the chart around it. */
const first = (content: string, name = 'barChart') => read(chart(plot(name, series(content))))?.series[0]

/**
 * The first accent is in small letters on purpose: the palette test expects "4472C4", so colours
 * must come out in capitals.
 */
const THEME: ThemeColors = {
  dk1: '111111',
  accent1: '4472c4',
  accent2: 'ED7D31',
  accent3: 'A5A5A5',
  accent4: 'FFC000',
  accent5: '5B9BD5',
  accent6: '70AD47',
}

test('a chart with everything that a preview shows', () => {
  // "n/a" is no number and reads as null, but it keeps its position, so the values stay in step
  // with the two categories.
  const sales = series(
    `<c:tx>${texts('Sales')}</c:tx>${fill('<a:srgbClr val="ff0000"/>')}<c:cat>${texts('North', 'South')}</c:cat>${val(1, 'n/a')}`,
  )
  // Spaces and an exponent are accepted, so " -2.5e1 " gives -25, while an empty text is null and
  // not 0. The label "x" is ignored, because the first series has already given the categories.
  const costs = series(`<c:tx><c:v>Costs</c:v></c:tx><c:cat>${texts('x')}</c:cat>${val(' -2.5e1 ', '')}`)
  // The series between the two has no cache and is left out. The line plot stands second, so its 9
  // must not appear: the first plot alone is read. Style 1 gives the greys even without a theme.
  const xml = chart(
    '<c:title><c:tx><c:rich><a:p><a:r><a:t>Year </a:t></a:r><a:r><a:t>2025</a:t></a:r></a:p></c:rich></c:tx></c:title>' +
      plot('barChart', `<c:barDir val="bar"/><c:grouping val="percentStacked"/>${sales}${series('<c:val><c:numRef/></c:val>')}${costs}`) +
      plot('lineChart', series(val(9))),
    '<c:style val="1"/>',
  )
  expect(read(xml)).toEqual({
    partPath: 'p',
    kind: 'bar',
    horizontal: true,
    grouping: 'percentStacked',
    title: 'Year 2025',
    categories: ['North', 'South'],
    series: [
      { name: 'Sales', values: [1, null], color: 'FF0000' },
      { name: 'Costs', values: [-25, null] },
    ],
    palette: ['595959', 'D9D9D9', 'A6A6A6', '404040', 'BFBFBF', '8C8C8C'],
  } satisfies ChartModel)
})

test('charts without anything to show give none, text that is no XML fails', () => {
  // These fail at successive levels: no chart space, no plot area, no plot, no series, and an
  // extended chart that holds none.
  for (const xml of ['<a/>', chart(''), chart('<c:plotArea/>'), chart(plot('barChart', '')), '<cx:chartSpace><cx:chart/></cx:chartSpace>'])
    expect(read(xml), xml).toBeUndefined()
  expect(() => read('<c:chartSpace>')).toThrow()
})

test('points stand at their positions, and no number in the file decides how much memory they take', () => {
  const cache = (content: string) => `<c:val><c:numLit>${content}</c:numLit></c:val>`
  const point = (index: string, value = '1') => `<c:pt idx="${index}"><c:v>${value}</c:v></c:pt>`
  // The count sets a least length, and points may reach beyond it: with a count of 1 and a point
  // at 2 the list has three entries. Of two points at one position the later wins, here 6 over 5.
  // Positions that are negative, no number, or 1048576 and above are dropped.
  for (const [content, values] of [
    ['<c:ptCount val="3"/>', [null, null, null]],
    [`<c:ptCount val="5"/>${point('0')}${point('3')}`, [1, null, null, 1, null]],
    [`<c:ptCount val="1"/>${point('2', '5')}${point('2', '6')}${point('-1')}${point('x')}`, [null, null, 6]],
    [`${point('0')}${point('1048576')}${point('4294967295')}`, [1]],
  ] as const)
    expect(first(cache(content))?.values, content).toEqual(values)

  // Each of the 50 series claims 4294967296 points in a few characters, so a list made to that
  // length would exhaust memory.
  const huge = series(
    `${cache('<c:ptCount val="4294967296"/>')}<c:dPt><c:idx val="999999999"/>${fill('<a:srgbClr val="FF0000"/>')}</c:dPt>`,
  )
  const all = read(chart(plot('barChart', huge.repeat(50))))!.series
  expect(all[0]!.values).toHaveLength(1_048_576)
  // The limit holds for the whole chart as well: four full series take 4 × 1,048,576 = 4,194,304
  // positions. Those after them get no values and are left out.
  expect(all).toHaveLength(4)
})

test('categories read as dates, numbers or texts', () => {
  // Dates count days from 12/30/1899, so 1 is 12/31/1899, and 60 and 61 fall on neighbouring days.
  // 80001 stays a number despite its date format. A "d" in a colour name, in quotes, after a
  // backslash or after an underscore does not make a format a date. X values used as labels are
  // rounded to four places, while those under "c:cat" keep their text.
  for (const [labels, categories] of [
    [
      `<c:cat>${numbers([45000, 1, 60, 61, 80001, 'x'], 'm/d/yyyy')}</c:cat>`,
      ['3/15/2023', '12/31/1899', '2/28/1900', '3/1/1900', '80001', 'x'],
    ],
    [`<c:cat>${numbers([2020], '#,##0;[Red]-#,##0')}</c:cat>`, ['2020']],
    [`<c:cat>${numbers([2020], '0" days"\\d_d')}</c:cat>`, ['2020']],
    [`<c:cat>${numbers([0.333333])}</c:cat>`, ['0.333333']],
    [`<c:xVal>${numbers([0.333333, '2.50', ''])}</c:xVal>`, ['0.3333', '2.5', '']],
  ] as const)
    expect(read(chart(plot('barChart', series(labels + val(1)))))!.categories, labels).toEqual(categories)
  // Empty labels in the first series must not keep the second from giving the categories.
  const without = series(`<c:cat>${texts()}</c:cat>${val(1)}`)
  expect(read(chart(plot('barChart', without + series(`<c:cat>${texts('a')}</c:cat>${val(1)}`))))!.categories).toEqual(['a'])
})

test('kinds and the look of lines', () => {
  const [x, y] = [`<c:xVal>${numbers([1.00001, 'a'])}</c:xVal>`, `<c:yVal>${numbers([3])}</c:yVal>`]
  const hidden = '<c:spPr><a:ln><a:noFill/></a:ln></c:spPr>'
  // Grouping is not reported for lines, and a marker element without a value does not switch
  // markers on. A scatter chart without a style has markers and no lines, "lineMarker" has both,
  // and "smooth" has lines alone, unless the series hides its own.
  for (const [name, content, expected] of [
    ['doughnutChart', series(val(1)), { kind: 'pie' }],
    ['radarChart', series(val(1)), { kind: 'other' }],
    ['lineChart', `<c:grouping val="stacked"/>${series(val(1))}<c:marker val="1"/>`, { kind: 'line', markers: true }],
    ['lineChart', `${series(val(1))}<c:marker/>`, { kind: 'line' }],
    ['scatterChart', series(x + y), { kind: 'scatter', markers: true }],
    ['scatterChart', `<c:scatterStyle val="lineMarker"/>${series(x + y)}`, { kind: 'scatter', markers: true, line: true }],
    ['scatterChart', `<c:scatterStyle val="smooth"/>${series(x + y)}`, { kind: 'scatter', line: true }],
    ['scatterChart', `<c:scatterStyle val="smooth"/>${series(hidden + x + y)}`, { kind: 'scatter' }],
  ] as const) {
    const { kind, markers, grouping, series: all } = read(chart(plot(name, content)))!
    const line = all[0]!.line
    expect({ kind, ...(markers && { markers }), ...(grouping && { grouping }), ...(line && { line }) }, content).toEqual(expected)
  }
  // The x value keeps its full 1.00001 here, unlike a label, and "a" becomes null instead of
  // shifting the list.
  const bubble = first(`${x}${y}<c:bubbleSize>${numbers([7])}</c:bubbleSize>`, 'bubbleChart')
  expect(bubble).toEqual({ values: [3], xValues: [1.00001, null], sizes: [7] })
})

test('titles that nobody typed', () => {
  const named = (name: string) => series(`<c:tx><c:v>${name}</c:v></c:tx>${val(1)}`)
  // An empty title element stands for an automatic title, which is the series name if there is
  // exactly one series and its name is not empty. A deletion mark without a value counts as set,
  // and with 0 it does not.
  for (const [title, content, expected] of [
    ['', named('A'), undefined],
    ['<c:title/>', named('A'), 'A'],
    ['<c:title/>', named(''), 'Chart Title'],
    ['<c:title/><c:autoTitleDeleted val="0"/>', named('A') + named('B'), 'Chart Title'],
    ['<c:title/><c:autoTitleDeleted/>', named('A'), undefined],
    [`<c:title><c:tx>${texts('From a cell')}</c:tx></c:title>`, named('A'), 'From a cell'],
  ] as const)
    expect(read(chart(title + plot('barChart', content)))?.title, title).toBe(expected)
})

test('colours of series and points', () => {
  // A colour that cannot be told is passed over for the next one. White at 85 percent lightness is
  // 255 × 0.85 = 216.75, rounded to 217, or D9. The accent has its offset written before its
  // factor, which must not change the result.
  for (const [color, expected] of [
    ['<a:prstClr val="red"/><a:srgbClr val="abcdef"/>', 'ABCDEF'],
    ['<a:sysClr val="window" lastClr="FFFFFF"><a:lumMod val="85000"/></a:sysClr>', 'D9D9D9'],
    ['<a:schemeClr val="tx1"/>', '111111'],
    ['<a:schemeClr val="accent1"><a:lumOff val="40000"/><a:lumMod val="60000"/><a:alpha val="1"/></a:schemeClr>', '8FAADC'],
    ['<a:schemeClr val="phClr"/>', undefined],
    ['<a:srgbClr val="red"/>', undefined],
  ] as const)
    expect(read(chart(plot('barChart', series(fill(color) + val(1)))), THEME)!.series[0]!.color, color).toBe(expected)
  const point = (index: number, color: string) => `<c:dPt><c:idx val="${index}"/>${fill(color)}</c:dPt>`
  // Point 4 has no solid fill, so the list ends at point 2, with null for the two before it.
  const { pointColors } = first(point(2, '<a:srgbClr val="0000ff"/>') + point(4, '<a:noFill/>') + val(1))!
  expect(pointColors).toEqual([null, null, '0000FF'])
})

test('the palette follows the place in the row of the style gallery', () => {
  const accents = ['4472C4', 'ED7D31', 'A5A5A5', 'FFC000', '5B9BD5', '70AD47']
  // The fallback names style 1, which would give greys, so the accents expected below show that
  // the choice is preferred.
  const choice = (value: number) =>
    `<mc:AlternateContent><mc:Choice><c14:style val="${value}"/></mc:Choice><mc:Fallback><c:style val="1"/></mc:Fallback></mc:AlternateContent>`
  // Style 10 is (10 - 1) % 8 + 1 = 2, the place of all accents, and 99 is out of range and treated
  // as no style. 104 means 4, the shades of the second accent. One unreadable accent leaves the
  // chart without a palette.
  for (const [style, theme, palette] of [
    ['', undefined, undefined],
    ['', THEME, accents],
    ['<c:style val="10"/>', THEME, accents],
    ['<c:style val="99"/>', THEME, accents],
    [choice(102), THEME, accents],
    [choice(104), THEME, ['ED7D31', 'F4B183', 'B25E25', 'FAD8C1', '773F19', 'F1975A']],
    ['', { ...THEME, accent6: 'x' }, undefined],
  ] as const)
    expect(read(chart(plot('barChart', series(val(1))), style), theme)?.palette, style).toEqual(palette)
})

test('extended charts', () => {
  // Positions go up by two, so "a" and "b" stand at 0 and 2 with a gap between them. The count of
  // 9 is more than the points need and must not lengthen the result.
  const dimension = (name: string, ...values: string[]) =>
    `<cx:${name}><cx:lvl ptCount="9">${values.map((value, index) => `<cx:pt idx="${index * 2}">${value}</cx:pt>`).join('')}</cx:lvl></cx:${name}>`
  const data = (id: string, content: string) => `<cx:data id="${id}">${content}</cx:data>`
  const one = (layout: string, id: string, name = '') =>
    `<cx:series layoutId="${layout}"><cx:tx><cx:txData><cx:v>${name}</cx:v></cx:txData></cx:tx><cx:dataId val="${id}"/></cx:series>`
  // Data "1" is empty and data "7" does not exist, so of the four series only the one named "S"
  // has values.
  const xml =
    `<cx:chartSpace><cx:chartData>${data('0', dimension('strDim', 'a', 'b') + dimension('numDim', '1', 'x'))}${data('1', '')}</cx:chartData>` +
    `<cx:chart><cx:title><a:t>Ti</a:t><a:t>tle</a:t></cx:title><cx:plotArea><cx:plotAreaRegion>` +
    `${one('regionMap', '1')}${one('paretoLine', '1')}${one('waterfall', '0', 'S')}${one('waterfall', '7')}</cx:plotAreaRegion></cx:plotArea></cx:chart></cx:chartSpace>`
  // No palette is expected although a theme is passed, because the reader of extended charts is
  // not given it.
  expect(read(xml, THEME)).toEqual({
    partPath: 'p',
    kind: 'line',
    title: 'Title',
    categories: ['a', '', 'b'],
    series: [{ name: 'S', values: [1, null, null] }],
  })
})
