/*
 * Checks what the chart parsers make of small pieces of chart XML put together from strings. Short
 * builders write the elements, `read` wraps them in a whole chart and parses it with one fixed
 * theme, and the tests compare the resulting model with literal values. Most comparisons name only
 * the properties in question, so a default that a test does not mention can change unnoticed
 * there, while `toEqual` also rejects additional properties. The language of the user interface is
 * state shared by the tests: those that switch it go back to English at the end, because later
 * ones expect English words.
 */
import { expect, test } from 'vitest'
import { setUiLang } from '../../../common'
import type { ChartModel } from '../model'
import { parseChartXml, themePalette } from './chart'
import { parseChartExXml } from './extended-chart'
import { dateText } from '../parts'

/**
 * Each slot has its own value, so an expected colour or font shows which slot was used. There is
 * no `clrMap`, so names such as "bg1" have to resolve without one.
 */
const theme = {
  colors: {
    dk1: '#111111',
    lt1: '#FFFFFF',
    accent1: '#4472C4',
    accent2: '#ED7D31',
    accent3: '#A5A5A5',
    accent4: '#FFC000',
    accent5: '#5B9BD5',
    accent6: '#70AD47',
  },
  majorFont: 'Head',
  minorFont: 'Text',
}

const val = (name: string, value: string | number): string => `<c:${name} val="${value}"/>`
/**
 * `count` may differ from the number of values, as a file may state a length that its points do
 * not bear out. Positions come from the order of the arguments, so a cache with gaps has to be
 * written by hand.
 */
const points = (values: readonly (string | number)[], count = values.length): string =>
  `${val('ptCount', count)}${values.map((value, index) => `<c:pt idx="${index}"><c:v>${value}</c:v></c:pt>`).join('')}`
const numbers = (...values: number[]): string => `<c:numRef><c:numCache>${points(values)}</c:numCache></c:numRef>`
const texts = (...values: string[]): string => `<c:strRef><c:strCache>${points(values)}</c:strCache></c:strRef>`
/**
 * `content` goes before the values and takes whatever else the series says, such as its name, look
 * or labels. The two default values make charts without categories come out with two empty ones.
 */
const series = (content = '', values = numbers(1, 2)): string => `<c:ser>${content}<c:val>${values}</c:val></c:ser>`
/**
 * Plots refer to an axis by this id. Several tests leave the reference out and still expect the
 * only axis of its type to be used.
 */
const axis = (name: string, id: number, content: string): string => `<c:${name}>${val('axId', id)}${content}</c:${name}>`

/**
 * `space` lands directly in the chart space, where the style, the language and the general text
 * look belong. `chart` lands beside the plot area, where the title, the legend and the 3D view
 * belong.
 */
function read(plotArea: string, { chart = '', space = '' } = {}): ChartModel | undefined {
  return parseChartXml(`<c:chartSpace>${space}<c:chart>${chart}<c:plotArea>${plotArea}</c:plotArea></c:chart></c:chartSpace>`, theme)
}

// The columns refer to axes 1 and 2, the line to 3 and 4. That difference in ids is what makes the
// line `secondaryAxis` and puts the settings of axis 4 into `valAxis2`.
test('columns and a line on a second axis stay apart', () => {
  // `$&` puts the matched opening tag back, so the format code ends up as the first child of the
  // cache.
  const shares = numbers(5).replace('<c:numCache>', '$&<c:formatCode>0%</c:formatCode>')
  // The line series has a green fill and a red outline, and the outline has to win for a line. Its
  // width is in EMU, 12,700 to a point, so 25400 gives 2 points.
  const model = read(
    `<c:barChart>${val('barDir', 'col')}${val('grouping', 'clustered')}${series(`<c:tx>${texts('Fee')}</c:tx><c:cat>${texts('a', 'b')}</c:cat>`)}${val('axId', 1)}${val('axId', 2)}</c:barChart>` +
      `<c:lineChart>${series('<c:spPr><a:solidFill><a:srgbClr val="00FF00"/></a:solidFill><a:ln w="25400"><a:solidFill><a:srgbClr val="FF0000"/></a:solidFill></a:ln></c:spPr>', shares)}${val('axId', 3)}${val('axId', 4)}</c:lineChart>` +
      // Some programs write words for numbers.
      axis('catAx', 1, val('delete', 'true')) +
      axis('valAx', 2, `${val('axPos', 'l')}<c:majorGridlines/>`) +
      axis('valAx', 4, `${val('axPos', 'r')}${val('majorUnit', 5)}`),
  )
  // Several values here are not in the XML: the gap of 150, and the grey of the gridlines, which
  // is therefore marked as automatic. Axis 4 states no number format and takes "0%" from the
  // cached values of the line.
  expect(model).toMatchObject({
    kind: 'bar',
    categories: ['a', 'b'],
    grouping: 'clustered',
    gapWidthPct: 150,
    series: [
      { name: 'Fee', plotKind: 'bar', values: [1, 2] },
      { plotKind: 'line', secondaryAxis: true, values: [5], color: '#FF0000', lineWidthPt: 2, marker: false },
    ],
    catAxis: { hidden: true },
    valAxis: { gridColor: '#E6E6E6', gridColorAuto: true },
    valAxis2: { majorUnit: 5, numFmt: '0%' },
  })
})

test('a style may paint all series in shades of one accent, from dark to light', () => {
  const style = (number: number): string => val('style', number)
  // Newer files state the style twice, as 104 for programs that know the extension and as 4 in the
  // fallback. Reading either must give the same colours as a plain style 4.
  const twice = `<mc:AlternateContent><mc:Choice Requires="c14"><c14:style val="104"/></mc:Choice><mc:Fallback>${style(4)}</mc:Fallback></mc:AlternateContent>`
  const colorsWith = (space: string, count: number): unknown =>
    read(`<c:barChart>${series().repeat(count)}</c:barChart>`, { space })?.series.map(({ color }) => color)
  // With a single series there is nothing to tell apart, so the accent is used unchanged.
  expect(colorsWith(style(4), 1)).toEqual([theme.colors.accent2])
  // The plain accent sits in the middle of three, with a darker shade before it and a lighter one
  // after it. The shades thus depend on the number of series, not just on the position of one.
  expect(colorsWith(style(3), 3)).toEqual(['#385EA1', '#4472C4', '#A5B3DB'])
  expect(colorsWith(twice, 3)).toEqual(colorsWith(style(4), 3))
  // Style 2 does not use one accent for everything. The colours stay undefined in the model
  // instead of being filled in by the parser.
  expect(colorsWith(style(2), 2)).toEqual([undefined, undefined])
})

test('texts look as the chart says, else as the theme does', () => {
  // `sz` counts hundredths of a point, so 900, 1400 and 1800 are expected as 9, 14 and 18.
  const look = (sz: number, fill: string, latin = ''): string =>
    `<c:txPr><a:p><a:pPr><a:defRPr sz="${sz}"><a:solidFill>${fill}</a:solidFill>${latin}</a:defRPr></a:pPr></a:p></c:txPr>`
  const plot = `<c:barChart>${series()}<c:dLbls>${look(900, '<a:srgbClr val="112233"/>')}${val('showVal', 1)}</c:dLbls></c:barChart>`
  const legend = `<c:legend>${look(1400, '<a:schemeClr val="accent1"/>')}</c:legend>`
  // "+mj-lt" is not a font name but a reference to the major font of the theme, and "bg1" stands
  // for the first light colour when no map says otherwise.
  const space = look(1800, '<a:schemeClr val="bg1"/>', '<a:latin typeface="+mj-lt"/>')
  expect(read(plot, { chart: legend, space })).toMatchObject({
    defaultTextPt: 18,
    textColor: theme.colors.lt1,
    textFont: theme.majorFont,
    legendPt: 14,
    legendColor: theme.colors.accent1,
    dataLabelPt: 9,
    dataLabelColor: '#112233',
  })
  // Without any text properties the dark colour and the minor font apply, the opposite slots of
  // those above, so a mix-up of the two pairs would show.
  expect(read(plot)).toMatchObject({ textColor: theme.colors.dk1, textFont: theme.minorFont })
  // These colours lack the "#" and the theme has nothing but accents. The palette must add the
  // sign and keep the order of the accents.
  const accents = Object.fromEntries([1, 2, 3, 4, 5, 6].map(number => [`accent${number}`, `00000${number}`]))
  expect(themePalette({ colors: accents })?.slice(0, 2)).toEqual(['#000001', '#000002'])
})

test('what a chart does not say takes the value that programs show', () => {
  const flat = `<c:barChart>${series()}</c:barChart>`
  // A row holds the plot area, what goes around it, and the part of the model to expect. Some
  // results need working out: error bars of 10 percent on 50 and 20 are 5 and 2, and as they are
  // of the "minus" type, `plus` stays empty. A major unit of 2 without a time unit counts in days
  // even where the base unit is months. In the row with 3D columns three series go in and one
  // comes out.
  for (const [plotArea, around, shown] of [
    [`<c:doughnutChart>${series()}</c:doughnutChart>`, {}, { kind: 'pie', holePct: 50, categories: ['', ''] }],
    [`<c:pieChart>${series()}${val('varyColors', 0)}</c:pieChart>`, {}, { holePct: 0, varyColors: false }],
    [
      `${flat}<c:bar3DChart>${series()}${series()}</c:bar3DChart>`,
      {},
      { pseudo3D: true, series: [{}], bar3D: { rotX: 15, depthPct: 100, rAngAx: true } },
    ],
    [flat, { chart: '<c:legend><c:layout/></c:legend>' }, { legendPos: 'r' }],
    [flat, { chart: '<c:title><c:layout/></c:title>' }, { title: 'Chart Title' }],
    [`<c:barChart>${series(`<c:tx>${texts('Fee')}</c:tx>`)}</c:barChart>`, { chart: '<c:title><c:layout/></c:title>' }, { title: 'Fee' }],
    [flat + axis('dateAx', 1, ''), {}, { catAxis: { isDate: true } }],
    [
      flat + axis('catAx', 1, `<c:title><c:tx>${texts('Month')}</c:tx><c:txPr><a:bodyPr rot="0"/></c:txPr></c:title>`),
      {},
      { catAxis: { title: 'Month', titleIsLevel: true } },
    ],
    [
      `<c:barChart>${series(`<c:cat><c:numRef><c:numCache><c:formatCode>d/m/yy</c:formatCode>${points([46_023, 46_030])}</c:numCache></c:numRef></c:cat>`)}</c:barChart>` +
        axis('dateAx', 1, val('baseTimeUnit', 'months') + val('majorUnit', 2)),
      {},
      { dates: { serials: [46_023, 46_030], unit: 'months', format: 'd/m/yy', step: { by: 2, unit: 'days' } } },
    ],
    [
      flat +
        axis('catAx', 1, val('crossesAt', 5)) +
        axis('valAx', 2, `<c:scaling>${val('logBase', 10)}</c:scaling>${val('crosses', 'max')}`),
      {},
      { catAxis: { crosses: 5 }, valAxis: { crosses: 'max', logBase: 10 } },
    ],
    [
      `<c:lineChart><c:ser><c:trendline>${val('trendlineType', 'poly')}${val('order', 3)}</c:trendline><c:errBars>${val('errBarType', 'minus')}${val('errValType', 'percentage')}${val('noEndCap', 1)}${val('val', 10)}</c:errBars><c:val>${numbers(50, 20)}</c:val></c:ser>${val('marker', 1)}</c:lineChart>`,
      {},
      {
        series: [
          {
            marker: true,
            trendLines: [{ kind: 'poly', order: 3, forward: 0 }],
            errorBars: [{ plus: [], minus: [5, 2], hasCaps: false, isAcross: false }],
          },
        ],
      },
    ],
    [
      `<c:surface3DChart>${series()}${series()}</c:surface3DChart>`,
      { chart: `<c:view3D>${val('rotX', 90)}</c:view3D>` },
      { kind: 'surface', area3D: { rotX: 90 }, series: [{}, {}] },
    ],
    [
      flat + axis('catAx', 1, val('tickLblPos', 'low')),
      { chart: val('dispBlanksAs', 'span') },
      { catAxis: { tickLblLow: true }, blanks: 'span' },
    ],
    // What holds up the steps of a waterfall is not seen, and its name may be taken out of the legend.
    [
      `<c:barChart>${series('<c:spPr><a:noFill/></c:spPr><c:dPt><c:idx val="1"/><c:spPr><a:noFill/></c:spPr></c:dPt>')}</c:barChart>`,
      { chart: `<c:legend><c:legendEntry>${val('idx', 0)}${val('delete', 1)}</c:legendEntry></c:legend>` },
      { series: [{ color: '#00000000', pointColors: [null, '#00000000'] }], unlisted: [0] },
    ],
    [
      `<c:scatterChart><c:ser><c:marker><c:spPr><a:solidFill><a:srgbClr val="FF0000"/></a:solidFill></c:spPr></c:marker><c:yVal>${numbers(1)}</c:yVal></c:ser></c:scatterChart>`,
      {},
      { series: [{ markerColor: '#FF0000' }] },
    ],
    [
      `<c:pieChart>${series(`<c:dLbls>${val('showVal', 1)}${val('showPercent', 1)}</c:dLbls>`)}</c:pieChart>`,
      {},
      { dataLabelAddsPct: true },
    ],
    [`<c:pieChart>${series(`<c:dLbls>${val('showCatName', 1)}</c:dLbls>`)}</c:pieChart>`, {}, { series: [{ dataLabels: true }] }],
    [
      `<c:barChart>${series()}${series()}</c:barChart>`,
      { space: val('style', 3) },
      { series: [{ color: '#3C65AE' }, { color: '#8EA1D4' }] },
    ],
    [`<c:lineChart>${series('<c:spPr><a:ln w="19050"><a:noFill/></a:ln></c:spPr>')}</c:lineChart>`, {}, { series: [{ lineHidden: true }] }],
    [
      `<c:stockChart>${series()}<c:hiLowLines/></c:stockChart>`,
      {},
      { kind: 'line', series: [{ fromStock: true, marker: true }], stock: { hiLowLines: {}, upDownBars: false } },
    ],
    [
      `<c:barChart>${series()}</c:barChart>${axis('valAx', 1, '<c:txPr><a:p><a:pPr><a:defRPr><a:latin typeface="Arial"/></a:defRPr></a:pPr></a:p></c:txPr>')}`,
      {},
      { textFont: 'Arial' },
    ],
    // Some programs write these lines into every chart, and make them invisible.
    [
      `<c:lineChart>${series()}<c:hiLowLines><c:spPr><a:ln w="0"><a:noFill/></a:ln></c:spPr></c:hiLowLines></c:lineChart>`,
      {},
      { stock: { hiLowLines: { color: '#00000000' } } },
    ],
    [
      `<c:barChart>${series(`<c:dLbls>${val('showVal', 1)}</c:dLbls>`)}<c:dLbls>${val('delete', 1)}</c:dLbls></c:barChart>`,
      {},
      { dataLabels: true, series: [{ dataLabels: true }] },
    ],
  ] as const) {
    const model = read(plotArea, around)
    // The plot area serves as the message, so that a failure tells which row it belongs to.
    expect(model, plotArea).toMatchObject(shown)
    // Rows that do not mention series must still yield exactly one. This catches a series that is
    // dropped or read twice while the named properties match.
    expect(model!.series).toHaveLength('series' in shown ? shown.series.length : 1)
  }
})

// `idx` decides where a value goes, not its order in the file. Gaps and texts that are no numbers
// become null, so that the later values still line up with their categories.
test('values keep their positions, and a number in the file takes no memory', () => {
  const cache = (content: string): string => `<c:numRef><c:numCache>${content}</c:numCache></c:numRef>`
  const point = (index: number, value: string): string => `<c:pt idx="${index}"><c:v>${value}</c:v></c:pt>`
  // Without a `ptCount` the highest index sets the length: "x" at 1 and "1e2" at 0 give [100,
  // null]. With a count of 1, the point at index 4,000,000,000 lies outside and is left out.
  for (const [content, values] of [
    [val('ptCount', 3) + point(0, '1') + point(2, '3'), [1, null, 3]],
    [point(1, 'x') + point(0, '1e2'), [100, null]],
    [val('ptCount', 1) + point(0, '1') + point(4_000_000_000, '2'), [1]],
  ] as const) {
    expect(read(`<c:barChart>${series('', cache(content))}</c:barChart>`)?.series[0]!.values, content).toEqual(values)
  }
  // A stated count is not trusted as an array length. Four billion positions with one real point
  // are cut to 1100, so a few characters in a file cannot ask for gigabytes.
  const huge = read(`<c:barChart>${series('', cache(val('ptCount', 4_000_000_000) + point(0, '1')))}</c:barChart>`)
  expect(huge!.series[0]!.values.length).toBe(1100)
})

test('a title that nobody has typed is called so in the language of the user', () => {
  // A function, because the title is put into words during parsing and must be read again after
  // each change of language. Neither series has a name that could serve as the title instead.
  const title = () => read(`<c:barChart>${series()}${series()}</c:barChart>`, { chart: '<c:title><c:layout/></c:title>' })?.title
  setUiLang('pt')
  expect(title()).toBe('Título do gráfico')
  setUiLang('en')
  expect(title()).toBe('Chart Title')
})

test('dates among the categories are written in their format', () => {
  setUiLang('en')
  // Serial 45292 is 1 January 2024, and the half is noon, which these formats do not show. "0" is
  // no date format, so the text comes back unchanged, fraction included.
  for (const [format, text] of [
    ['m/d/yyyy', '1/1/2024'],
    ['dd.mm.yy', '01.01.24'],
    ['[$-409]mmm yy', 'Jan 24'],
    ['mmmm', 'January'],
    ['0', '45292.5'],
  ] as const) {
    expect(dateText('45292.5', format)).toBe(text)
  }
  // Only "m/d/yyyy" follows the language: serial 45300, 9 January, becomes 09/01/2024 in
  // Portuguese. The very similar "m/d/yy" is taken literally and keeps the month first.
  setUiLang('pt')
  expect(dateText('45300', 'm/d/yyyy')).toBe('09/01/2024')
  expect(dateText('45300', 'm/d/yy')).toBe('1/9/24')
  setUiLang('en')
  const dates = `<c:numRef><c:numCache><c:formatCode>m/d/yyyy</c:formatCode>${points([45_292])}</c:numCache></c:numRef>`
  // One date for two values leaves the second category empty, so there are as many categories as
  // values.
  expect(read(`<c:barChart>${series(`<c:cat>${dates}</c:cat>`)}</c:barChart>`)?.categories).toEqual(['1/1/2024', ''])
  // The first level holds the categories themselves, the second the groups around them. The groups
  // are written in reverse, yet must come out ordered by where they start.
  const levels = `<c:lvl>${points(['a', 'b'])}</c:lvl><c:lvl><c:pt idx="1"><c:v>II</c:v></c:pt><c:pt idx="0"><c:v>I</c:v></c:pt></c:lvl>`
  const grouped = read(
    `<c:barChart>${series(`<c:cat><c:multiLvlStrRef><c:multiLvlStrCache>${levels}</c:multiLvlStrCache></c:multiLvlStrRef></c:cat>`)}</c:barChart>`,
  )
  expect([grouped?.categories, grouped?.categoryGroups]).toEqual([
    ['a', 'b'],
    [
      { label: 'I', start: 0 },
      { label: 'II', start: 1 },
    ],
  ])
})

test('funnels and sunbursts have a part of their own kind', () => {
  // The numbers have a count of 2, so the point at index 9 is dropped and the missing one at 0
  // becomes null. The category missing at index 1 becomes an empty text instead.
  const extended = (layout: string, numDim = '<cx:lvl ptCount="2"><cx:pt idx="1">7</cx:pt><cx:pt idx="9">8</cx:pt></cx:lvl>'): string =>
    `<cx:chartSpace><cx:chartData><cx:data id="0"><cx:strDim><cx:lvl ptCount="2"><cx:pt idx="0">a</cx:pt></cx:lvl></cx:strDim><cx:numDim>${numDim}</cx:numDim></cx:data></cx:chartData>` +
    `<cx:chart><cx:title><cx:tx/></cx:title><cx:plotArea><cx:plotAreaRegion><cx:series layoutId="${layout}"/></cx:plotAreaRegion><cx:axis><cx:catScaling gapWidth="0.06"/></cx:axis></cx:plotArea></cx:chart></cx:chartSpace>`
  const common = { categories: ['a', ''], series: [{ values: [null, 7] }], title: 'Chart Title' }
  // The gap is a fraction here, so 0.06 becomes 6 percent. The sunburst is built from the same
  // axis, but its model must not have a gap.
  expect(parseChartExXml(extended('funnel'), undefined)).toEqual({ kind: 'funnel', ...common, gapWidthPct: 6 })
  expect(parseChartExXml(extended('sunburst'), undefined)).toEqual({
    kind: 'sunburst',
    ...common,
    sunburst: { levels: [['a', '']], sizes: [null, 7] },
  })
  // Undefined is the answer for a layout that is not supported, for a funnel without numbers, and
  // for text that is no XML; none of them may throw.
  expect([extended('treemap'), extended('funnel', ''), 'text'].map(xml => parseChartExXml(xml, undefined))).toEqual([
    undefined,
    undefined,
    undefined,
  ])
})

test('what somebody has drawn onto a chart is read with its place and its look', () => {
  // Positions are fractions of the chart, with 0 at the left and top and 1 at the right and
  // bottom.
  const spot = (name: string, x: number, y: number): string => `<cdr:${name}><cdr:x>${x}</cdr:x><cdr:y>${y}</cdr:y></cdr:${name}>`
  const frame = (x: number, y: number, cx: number, cy: number, turn = ''): string =>
    `<a:xfrm ${turn}><a:off x="${x}" y="${y}"/><a:ext cx="${cx}" cy="${cy}"/></a:xfrm>`
  const shape = (spPr: string, text = ''): string => `<cdr:sp><cdr:spPr>${spPr}</cdr:spPr>${text}</cdr:sp>`
  const line =
    '<a:ln w="19050"><a:solidFill><a:schemeClr val="accent2"/></a:solidFill><a:prstDash val="lgDash"/><a:tailEnd type="triangle"/></a:ln>'
  const note =
    '<cdr:txBody><a:bodyPr anchor="ctr"/><a:p><a:pPr algn="r"/><a:r><a:rPr sz="900" b="1"/><a:t>Source: </a:t></a:r><a:r><a:t>own</a:t></a:r></a:p></cdr:txBody>'
  // The ellipse sits in a group with its own coordinates, which start at x 100 and measure 200 by
  // 100. Its left edge at 200 is (200 - 100) / 200 = 0.5 of the group, its right edge at 250 is
  // 0.75. The group covers only the upper half of the chart, so the top at 50 of 100 becomes 0.25
  // and the bottom 0.5.
  const anchors = [
    `<cdr:relSizeAnchor>${spot('from', 0.25, 1)}${spot('to', 0.5, 0)}${shape(`${frame(0, 0, 1, 1, 'flipV="1"')}<a:prstGeom prst="line"/>${line}`)}</cdr:relSizeAnchor>`,
    `<cdr:absSizeAnchor>${spot('from', 0.5, 0)}<cdr:ext cx="900" cy="300"/>${shape('<a:prstGeom prst="rect"/><a:solidFill><a:srgbClr val="FFFF00"/></a:solidFill>', note)}</cdr:absSizeAnchor>`,
    `<cdr:relSizeAnchor>${spot('from', 0, 0)}${spot('to', 1, 0.5)}<cdr:grpSp><cdr:grpSpPr><a:xfrm><a:chOff x="100" y="0"/><a:chExt cx="200" cy="100"/></a:xfrm></cdr:grpSpPr>` +
      `${shape(`${frame(200, 50, 50, 50)}<a:prstGeom prst="ellipse"/><a:noFill/>`)}</cdr:grpSp></cdr:relSizeAnchor>`,
    `<cdr:relSizeAnchor>${spot('from', 0, 0)}${spot('to', 0.5, 1)}<cdr:pic><cdr:blipFill><a:blip r:embed="media/logo.png"/><a:srcRect r="50000"/></cdr:blipFill><cdr:spPr/></cdr:pic></cdr:relSizeAnchor>`,
  ]
  const userShapes = `<c:userShapes>${anchors.join('')}</c:userShapes>`
  const plot = `<c:chart><c:plotArea><c:barChart>${series()}</c:barChart></c:plotArea></c:chart>`
  const model = parseChartXml(`<c:chartSpace>${plot}</c:chartSpace>`, theme, { userShapes })
  // A copied chart has them in its own text.
  expect(parseChartXml(`<c:chartSpace>${plot}${userShapes}</c:chartSpace>`, theme)).toEqual(model)
  // An anchor of absolute size has no second point, so its `to` repeats `from` and adds the size
  // as an offset in EMU. The picture loses its right half; stretching the rest over the box makes
  // the whole picture reach one box width beyond it, hence `r: -1`. `toEqual` tells -0 from 0, so
  // the signs of the other sides matter.
  expect(model?.userShapes).toEqual([
    {
      kind: 'line',
      from: { x: 0.25, y: 1 },
      to: { x: 0.5, y: 0 },
      flipY: true,
      line: { color: '#ED7D31', widthEmu: 19_050, dash: 'lgDash', endsWithArrow: true },
    },
    {
      kind: 'box',
      from: { x: 0.5, y: 0 },
      to: { x: 0.5, y: 0, dx: 900, dy: 300 },
      fill: '#FFFF00',
      text: {
        anchor: 'ctr',
        paragraphs: [{ align: 'r', runs: [{ text: 'Source: ', sizePt: 9, bold: true }, { text: 'own' }] }],
        insetsEmu: [91_440, 45_720, 91_440, 45_720],
      },
    },
    { kind: 'ellipse', from: { x: 0.5, y: 0.25, dx: 0, dy: 0 }, to: { x: 0.75, y: 0.5, dx: 0, dy: 0 } },
    {
      kind: 'box',
      from: { x: 0, y: 0 },
      to: { x: 0.5, y: 1 },
      picture: { type: 'image', mediaRef: 'media/logo.png', mode: 'stretch', fillRect: { l: -0, t: -0, r: -1, b: -0 } },
    },
  ])
})

test('the labels of each series look as it says', () => {
  const look = (color: string): string =>
    `<c:txPr><a:p><a:pPr><a:defRPr sz="1200"><a:solidFill><a:srgbClr val="${color}"/></a:solidFill></a:defRPr></a:pPr></a:p></c:txPr>`
  const box = '<c:spPr><a:solidFill><a:srgbClr val="FFFF00"/></a:solidFill></c:spPr>'
  const labels = (content: string): string => `<c:dLbls>${content}${val('showVal', 1)}</c:dLbls>`
  const [bars, line] = [labels(look('FFFFFF') + val('dLblPos', 'inEnd')), labels(box + look('112233') + val('dLblPos', 't'))]
  const model = read(`<c:barChart>${series(bars)}</c:barChart><c:lineChart>${series(line)}</c:lineChart>`)!
  // The look of the first labelled series becomes that of the whole chart. Other series carry
  // `ownLabels` only where they differ from it.
  expect(model).toMatchObject({ dataLabelColor: '#FFFFFF', dataLabelPlace: 'inEnd' })
  // The size is listed although both series ask for 1200, so a look of one's own is complete and
  // not just the difference.
  const own = { dataLabelColor: '#112233', dataLabelFill: '#FFFF00', dataLabelPt: 12, pointLabelPlace: 't' }
  expect(model.series[1]!.ownLabels).toEqual(own)
  expect(read(`<c:barChart>${series(bars).repeat(2)}</c:barChart>`)!.series[1]).not.toHaveProperty('ownLabels')

  // What a single one does not say is as in the others.
  const one = `<c:dLbl>${val('idx', 1)}${look('FF0000').replace('sz="1200"', 'b="1"')}</c:dLbl>`
  // A label that was only moved says nothing about its look, so its entry is null.
  const moved = `<c:dLbl>${val('idx', 0)}<c:layout/></c:dLbl>`
  // The label at index 1 has its size replaced by bold. The 12 points it still shows come from the
  // labels around it.
  expect(read(`<c:barChart>${series(labels(moved + one + look('FFFFFF')))}</c:barChart>`)!.series[0]!.pointLabelLooks).toEqual([
    null,
    { dataLabelColor: '#FF0000', dataLabelBold: true, dataLabelPt: 12 },
  ])
})

test('a switch without a value is on, and an empty title or legend is one', () => {
  const labels = '<c:dLbls><c:showVal/></c:dLbls>'
  const plot = (content: string): string =>
    `<c:barChart><c:ser>${content}<c:tx>${texts('Sales')}</c:tx><c:val>${numbers(1)}</c:val></c:ser></c:barChart>`
  expect(read(plot(labels) + axis('valAx', 2, '<c:delete/>'))).toMatchObject({ dataLabels: true, valAxis: { hidden: true } })
  expect(read(plot(''), { chart: '<c:title/><c:legend/>' })).toMatchObject({ title: 'Sales', legendPos: 'r' })
  // `autoTitleDeleted` without a value counts as on as well, and it wins over a title element that
  // is present but empty.
  expect(read(plot(''), { chart: '<c:title/><c:autoTitleDeleted/>' })).not.toHaveProperty('title')
  // A single series names a chart without one, unless somebody took the title away.
  expect(read(plot(''), { chart: val('autoTitleDeleted', 0) })).toMatchObject({ title: 'Sales', titlePt: 18 })
  expect(read(plot(''), { chart: val('autoTitleDeleted', 1) })).not.toHaveProperty('title')
  // With two series no single name can speak for the chart, so it gets no title even though nobody
  // removed one.
  expect(read(plot('').repeat(2), { chart: val('autoTitleDeleted', 0) })).not.toHaveProperty('title')
})

test('a line that says nothing of it is curved, but not in older files, which name their language', () => {
  const curves = (smooth: string, space = ''): unknown =>
    read(`<c:lineChart><c:ser><c:val>${numbers(1)}</c:val>${smooth}</c:ser></c:lineChart>`, { space })?.series[0]!.smooth
  // A missing `smooth` counts as on, unless the chart space names a language. "Off" is expressed
  // by leaving the property out, not by false.
  expect([curves(''), curves(val('smooth', 1)), curves(val('smooth', 0)), curves('', val('lang', 'pt'))]).toEqual([
    true,
    true,
    undefined,
    undefined,
  ])
})

test('labels and axes write numbers as the cells do, unless they say otherwise', () => {
  const values =
    '<c:val><c:numRef><c:numCache><c:formatCode>0.0%</c:formatCode><c:pt idx="0"><c:v>5</c:v></c:pt></c:numCache></c:numRef></c:val>'
  const plot = (labels: string): string =>
    `<c:barChart><c:ser>${values}</c:ser><c:dLbls>${labels}<c:dLblPos val="inEnd"/><c:showVal val="1"/></c:dLbls></c:barChart>`
  // Hides the builder of the same name above, as this test needs neither an id nor a choice of
  // axis type.
  const axis = (format: string): string => `<c:valAx>${format}</c:valAx>`
  const percent = '<c:numFmt formatCode="0%" sourceLinked="0"/>'
  // The cells have "0.0%". Here only the axis states a format, and below only the labels do, so
  // each side must fall back to the cells without picking up the format of the other.
  expect(read(plot('') + axis(percent))).toMatchObject({ dataLabelFmt: '0.0%', dataLabelPlace: 'inEnd', valAxis: { numFmt: '0%' } })
  expect(read(plot(percent) + axis(''))).toMatchObject({ dataLabelFmt: '0%', valAxis: { numFmt: '0.0%' } })
})

test('a point may have a label of its own, with what the chart fills in, or none', () => {
  const label = (index: number, content: string): string => `<c:dLbl>${val('idx', index)}${content}</c:dLbl>`
  const typed = (content: string): string => `<c:tx><c:rich><a:p>${content}</a:p></c:rich></c:tx>`
  const run = (text: string): string => `<a:r><a:t>${text}</a:t></a:r>`
  // Index 0 has no entry at all, and 4 has one with nothing but a layout. Both should mean "as the
  // others", unlike 2 and 3, which switch the label off in two different ways.
  const own =
    label(1, typed(`<a:fld type="VALUE"><a:t>[VALUE]</a:t></a:fld>${run(' mln')}`)) +
    label(2, val('delete', 1)) +
    label(3, val('showVal', 0)) +
    label(4, '<c:layout/>') +
    label(5, typed(run('437 ') + run('Mio.')))
  // Texts taken from cells are stored at the end of the series, outside the labels. The switch
  // that shows them is inside the labels, so the parser has to bring the two together.
  const cells =
    '<c:extLst><c:ext><c15:datalabelsRange><c15:dlblRangeCache><c:pt idx="6"><c:v>Cell</c:v></c:pt></c15:dlblRangeCache></c15:datalabelsRange></c:ext></c:extLst>'
  const shown = '<c:extLst><c:ext><c15:showDataLabelsRange val="1"/></c:ext></c:extLst>'
  const labels = `<c:dLbls>${own}${val('showVal', 1)}${shown}</c:dLbls>${cells}`
  // Null stands for the usual label, false for none, and a list for a text of its own, in which a
  // field stays a placeholder for the value. Runs remain separate entries instead of being joined.
  expect(read(`<c:barChart>${series(labels, numbers(1, 2, 3, 4, 5, 6, 7))}</c:barChart>`)?.series[0]?.pointLabels).toEqual([
    null,
    [{ field: 'value' }, ' mln'],
    false,
    false,
    null,
    ['437 ', 'Mio.'],
    ['Cell'],
  ])
})

test('the labels of each series have the format of its own values', () => {
  const labelled = (format: string, labels = ''): string =>
    `<c:ser><c:dLbls>${labels}${val('showVal', 1)}</c:dLbls><c:val><c:numRef><c:numCache><c:formatCode>${format}</c:formatCode>${points([1])}</c:numCache></c:numRef></c:val></c:ser>`
  const stated = '<c:numFmt formatCode="0.00" sourceLinked="0"/>'
  const plots = `<c:barChart>${labelled('#,##0')}${labelled('0%')}</c:barChart><c:lineChart>${labelled('General')}${labelled('0%', stated)}</c:lineChart>`
  const { dataLabelFmt, series: all } = read(plots)!
  // A series without a `labelFormat` uses that of the chart, which the default in the pattern
  // imitates. "General" becomes an empty text; as a default replaces only undefined, that empty
  // text stays and does not turn into "#,##0". The last series shows that a stated format beats
  // the "0%" of its cells.
  expect(all.map(({ labelFormat = dataLabelFmt }) => labelFormat)).toEqual(['#,##0', '0%', '', '0.00'])
})

test('a gradient or a pattern is one colour for a series', () => {
  const color = (fill: string): string | undefined =>
    read(
      `<c:barChart><c:ser><c:spPr>${fill}</c:spPr><c:val><c:numLit><c:pt idx="0"><c:v>5</c:v></c:pt></c:numLit></c:val></c:ser></c:barChart>`,
    )?.series[0]?.color
  const plain = (hex: string): string => `<a:srgbClr val="${hex}"/>`
  expect(color(`<a:pattFill><a:fgClr>${plain('112233')}</a:fgClr><a:bgClr>${plain('FFFFFF')}</a:bgClr></a:pattFill>`)).toBe('#112233')
  // The stops are at 0, 50000 and 100000. Once sorted by position, the one at index 3 >> 1 = 1 is
  // taken, which is the middle one.
  expect(
    color(
      `<a:gradFill><a:gsLst>${['000000', '445566', 'FFFFFF'].map((hex, at) => `<a:gs pos="${at * 50_000}">${plain(hex)}</a:gs>`).join('')}</a:gsLst></a:gradFill>`,
    ),
  ).toBe('#445566')
})

test('points beside columns keep their places, and a trend what it writes', () => {
  const trend = `<c:trendline><c:name>Forecast</c:name>${val('trendlineType', 'log')}${val('dispEq', 1)}<c:trendlineLbl><c:tx><c:rich><a:p><a:r><a:t>One</a:t></a:r><a:br/><a:r><a:t>two</a:t></a:r></a:p></c:rich></c:tx></c:trendlineLbl></c:trendline>`
  const points = `<c:ser>${trend}<c:xVal>${numbers(2, 3)}</c:xVal><c:yVal>${numbers(5, 6)}</c:yVal></c:ser>`
  const axes = (...ids: number[]): string => ids.map(id => val('axId', id)).join('')
  // `own` holds the axis ids of the scatter plot, the only thing that differs between the two
  // charts below.
  const plots = (own: string): string =>
    `<c:barChart>${series()}${axes(1, 2)}</c:barChart><c:scatterChart>${val('scatterStyle', 'lineMarker')}${points}${own}</c:scatterChart>` +
    axis('catAx', 1, val('axPos', 'b')) +
    axis('valAx', 2, val('axPos', 'l'))
  const shared = read(plots(axes(1, 2)))!
  expect(shared).toMatchObject({
    kind: 'bar',
    scatterStyle: 'lineMarker',
    series: [{}, { plotKind: 'scatter', xValues: [2, 3], values: [5, 6] }],
  })
  // A line break between runs becomes "\n" in the formula, so "One" and "two" stay on separate
  // lines.
  expect(shared.series[1]!.trendLines).toMatchObject([{ kind: 'log', name: 'Forecast', showsFormula: true, formula: 'One\ntwo' }])
  // Points that share the axes of the columns need no horizontal axis of their own; it appears
  // only with ids that differ, as in the next case.
  expect(shared.pointAxis).toBeUndefined()
  // The axis is deleted, yet its maximum must survive: a hidden axis still sets the scale along
  // which the points are placed.
  const across = axis('valAx', 3, `<c:scaling>${val('max', 9)}</c:scaling>${val('delete', 1)}${val('axPos', 't')}`)
  const apart = read(plots(axes(3, 4)) + across + axis('valAx', 4, val('axPos', 'r')))!
  expect(apart).toMatchObject({ pointAxis: { max: 9 }, series: [{}, { secondaryAxis: true }] })
})

test('what a chart leaves to its style is as thick and as large as other programs make it', () => {
  const title = '<c:title><c:tx><c:rich><a:p><a:r><a:t>Fees</a:t></a:r></a:p></c:rich></c:tx></c:title>'
  const shown = (space = ''): unknown[] => {
    const model = read(`<c:lineChart>${series()}</c:lineChart>`, { chart: title, space })!
    return [model.titlePt, model.series[0]!.lineWidthPt]
  }
  expect(shown()).toEqual([18, undefined])
  // The style changes only the width of the line here; the title keeps the same 18 points as
  // without one.
  expect(shown(val('style', 18))).toEqual([18, 3.75])
  // Titles are then a fifth larger than all other texts.
  expect(shown('<c:txPr><a:p><a:pPr><a:defRPr sz="900"/></a:pPr></a:p></c:txPr>')).toEqual([undefined, undefined])
  // The label of the unit is present but empty. It is expected as an empty text, which differs
  // from having no label at all.
  const units = `<c:dispUnits>${val('builtInUnit', 'millions')}<c:dispUnitsLbl/></c:dispUnits>`
  expect(read(`<c:lineChart>${series()}</c:lineChart>${axis('valAx', 1, val('majorTickMark', 'none') + units)}`)?.valAxis).toEqual({
    ticks: 'none',
    unit: 1e6,
    unitLabel: '',
  })
})
