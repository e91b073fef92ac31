/*
 * Draws small chart models with made-up text metrics and checks the flat lists of rectangles,
 * lines, markers and texts that come back. In most cases the fields pass through `draw`, which
 * fills up a bare model and calls `drawChart`; `texts` and `round` then bring the result into a
 * form that can be compared. A few cases call the helpers for ticks, numbers and trends directly,
 * or go on to `chartSvg` and `paintChart`. Expected positions are reckoned by hand from a box of
 * 500 by 300 pixels unless a case names another. The language of the interface is shared state, so
 * cases that set it also put the earlier one back.
 */
import { Path2D, createCanvas, loadImage } from '@napi-rs/canvas'
import { expect, test } from 'vitest'
import { getUiLang, setUiLang } from '../../../common'
import type { TextMetrics } from '../../fonts/text-metrics'
import type { ChartModel, ChartTrendLine, ChartUserShape, ChartWriting, LabelPlace, TrendKind } from '../model'
import { inBrowserPage } from '../../../test/fakes/browser-page'
import { chartSvg, drawChart, paintChart } from '.'
import { trendOf } from './trends'
import type { DrawnChart } from './channels'
import { fmtDataLabel, fmtNum, labelAt } from './numbers'
import { ppTicks } from './ticks'

/** Every character is half as wide as it is high. */
const metrics: TextMetrics = {
  // Ten letters at 16 pixels are 80 wide. Several cases rebuild the boxes of labels with the same
  // formula, `text.length * fontSizePx / 2`, so a change here has to be made there too.
  measure: (text, { fontSizePx }) => (text.length * fontSizePx) / 2,
  // With no descent and a line as high as its font, the box of a label reaches from `y` to `y +
  // fontSizePx`, which the checks for overlaps count on.
  metrics: ({ fontSizePx }) => ({ ascent: fontSizePx, descent: 0, lineHeight: fontSizePx }),
}

/**
 * The given fields replace the defaults whole, without merging nested ones such as `valAxis`.
 * `drawChart` may return undefined, which the `!` hides from the types: a net of two categories
 * does so, and its case expects just that.
 */
function draw(fields: Partial<ChartModel>, w = 500, h = 300): DrawnChart {
  const model: ChartModel = { kind: 'bar', categories: [], series: [], ...fields }
  return drawChart({ model, box: { w, h }, scale: 1, metrics })!
}

/**
 * One list for each series, not for each category: `series([1, 2], [3, 4])` is s0 with 1 and 2,
 * and s1 with 3 and 4. Legend checks find these names by the pattern `s` and a digit.
 */
const series = (...lists: (number | null)[][]) => lists.map((values, index) => ({ name: `s${index}`, values }))
/**
 * Joins the labels in the order in which they were drawn, so the expected strings also fix that
 * order: ticks of the first axis, ticks of the second, categories, then the legend.
 */
const texts = ({ labels }: DrawnChart): string => labels.map(({ text }) => text).join(' ')
const round = (value: number): number => Math.round(value * 100) / 100

// Without `hasNoHeadroom` the last tick lies above the highest value, so 80 leads to 100; with it
// the ticks end at 80 itself. Values that are all 0 get the same ticks as a range from 0 to 1. A
// unit of 0.001 on such a range would give a thousand steps and is passed over, while 0.25 is
// kept.
test('ticks are round numbers with some room above the values', () => {
  for (const [options, ticks] of [
    [{ from: 10, to: 80, maxIntervals: 8 }, [0, 20, 40, 60, 80, 100]],
    [{ from: 10, to: 80, maxIntervals: 10, hasNoHeadroom: true }, [0, 10, 20, 30, 40, 50, 60, 70, 80]],
    [{ from: 0, to: 0 }, [0, 0.2, 0.4, 0.6, 0.8, 1, 1.2]],
    [{ from: -30, to: 70, maxIntervals: 10 }, [-40, -20, 0, 20, 40, 60, 80]],
    [{ from: -20, to: 50, isLegacy: true, maxIntervals: 8 }, [-30, -20, -10, 0, 10, 20, 30, 40, 50, 60]],
    [{ from: 0, to: 1, majorUnit: 0.25 }, [0, 0.25, 0.5, 0.75, 1, 1.25]],
    [{ from: 0, to: 1, majorUnit: 0.001 }, [0, 0.2, 0.4, 0.6, 0.8, 1, 1.2]],
    [{ from: 0, to: 0.5, maxIntervals: 10 }, [0, 0.1, 0.2, 0.3, 0.4, 0.5, 0.6]],
  ] as const) {
    // The options serve as the message, since a failure in a loop would not tell which row it
    // belongs to.
    expect(ppTicks(options).ticks, JSON.stringify(options)).toEqual(ticks)
  }
})

test('words are drawn in the face that they were measured in', () => {
  const model: ChartModel = { kind: 'bar', categories: ['a'], series: series([1]), textFont: 'Own' }
  // A set, so that measuring in a second family anywhere in the drawing would add an entry and
  // fail the comparison below.
  const asked = new Set<string>()
  const measure: TextMetrics['measure'] = (text, style) => {
    asked.add(style.fontFamily)
    return metrics.measure(text, style)
  }
  const displayFamily: TextMetrics['displayFamily'] = ({ fontFamily }) => `stand-in of ${fontFamily}`
  const chart = drawChart({ model, box: { w: 500, h: 300 }, scale: 1, metrics: { ...metrics, measure, displayFamily } })
  // The chart carries the name from `displayFamily`, while `measure` is still asked for the family
  // that the model names. Handing the display name to `measure` would put it into the set in place
  // of `Own`.
  expect([chart!.fontFamily, ...asked]).toEqual(['stand-in of Own', 'Own'])
})

test('labels of a series may have their own colour, place and words, and a box', () => {
  const [first, second] = series([5], [4]) as ChartModel['series']
  // Labels of a series' own stand in place of those of the chart and are not merged with them. No
  // place is named here, so the second label stands above its column although the chart asks for
  // `inEnd`.
  const ownLabels = { dataLabelColor: '#112233', dataLabelFill: '#FFFFFF', dataLabelSerName: true, dataLabelNoValue: true } as const
  const labels = { dataLabels: true, dataLabelColor: '#FFFFFF', dataLabelPlace: 'inEnd' } as const
  const chart = draw({ categories: ['a'], series: [first!, { ...second!, ownLabels }], ...labels })
  // Takes the last match because the value axis may write a 5 as well, and its labels come earlier
  // in the list.
  const [white, dark] = ['5', 's1'].map(text => chart.labels.findLast(label => label.text === text)!)
  expect([white!.color, dark!.color]).toEqual(['#FFFFFF', '#112233'])
  expect([white!.y > chart.bars[0]!.y, dark!.y < chart.bars[1]!.y]).toEqual([true, true])
  // The box behind a label is kept among the swatches. The chart has no legend, so the white one
  // can be found by its colour.
  const box = chart.swatches.find(({ color }) => color === '#FFFFFF')!
  expect(box.x < dark!.x && box.y <= dark!.y && box.h > dark!.fontSizePx).toBe(true)

  // The second section of a format is for negative numbers and may name a colour. The -2 takes red
  // from there, while the 1 keeps the colour of the chart.
  const { labels: signed } = draw({ categories: ['a', 'b'], series: series([1, -2]), dataLabels: true, dataLabelFmt: '0;[Red]-0' })
  expect(signed.filter(({ color }) => color === '#ff0000').map(({ text }) => text)).toEqual(['-2'])

  for (const kind of ['bar', 'line', 'pie', 'scatter'] as const) {
    // The looks go by the index of the point, with null for points that have none. 30 points are
    // 30 × 96 / 72 = 40 pixels, the size expected below for the third value in each of the four
    // kinds.
    const points = { ...series([1, 2, 3])[0]!, pointLabelLooks: [null, null, { dataLabelColor: '#FF0000', dataLabelPt: 30 }] }
    const own = draw({ kind, categories: ['a', 'b', 'c'], series: [points], dataLabels: true }).labels.filter(
      ({ color }) => color === '#FF0000',
    )
    expect(own, kind).toMatchObject([{ text: '3', fontSizePx: 40 }])
  }
})

test('numbers in files decide nothing about memory', () => {
  // Beside so high a number, a step as small as the values ask for changes nothing.
  expect(ppTicks({ from: 1e16, to: 5, isFromFixed: true }).ticks.length).toBeLessThanOrEqual(1000)
  // The unit is ten times as long as the axis itself, and a colour for minor lines asks for these
  // too.
  const valAxis = { min: 0, max: 1e9, majorUnit: 1e10, minorGridColor: '#000000' }
  expect(draw({ categories: ['a'], series: series([5]), valAxis }).gridLines.length).toBeLessThan(1000)
  // Of the 500 decimal places asked for 100 are written: one digit, the point and 100 noughts make
  // 102 characters.
  expect(fmtDataLabel(1, `0.${'0'.repeat(500)}`)).toHaveLength(102)
})

test('no more points are drawn than there are pixels, and the highest is among them', () => {
  // Values run through 0 to 9 over and over, apart from a single 900 at index 77,777. Thinning
  // that merely took points at even distances would most likely miss it.
  const values = Array.from({ length: 100_000 }, (_, at) => (at === 77_777 ? 900 : at % 10))
  const categories = values.map(String)
  const { polylines, labels } = draw({ kind: 'line', categories, series: series(values) })
  const points = polylines[0]!.points
  expect(points.length / 2).toBeLessThanOrEqual(500)
  expect(labels.length).toBeLessThan(30)
  // x and y alternate in the list, so the odd entries are the heights. y grows downwards, which
  // makes the smallest of them the highest point; twice its index leads back to its x.
  const heights = points.filter((_, at) => at % 2 === 1)
  const highest = points[2 * heights.indexOf(Math.min(...heights))]!
  // The peak should lie at 77,777 / 99,999 ≈ 0.778 of the way from the first point to the last.
  // One decimal place of precision allows it to be off by 0.05, as thinning shifts points a
  // little.
  expect((highest - points[0]!) / (points.at(-2)! - points[0]!)).toBeCloseTo(0.778, 1)
  // Slices are put together, so that all have their share.
  const [wedge] = draw({ kind: 'pie', categories, series: series(values.map((_, at) => (at < 50_000 ? 1 : 3))) }).wedges!
  // Half the values are 1 and half are 3, together 200,000. The expected 0.36 degrees are 360 ×
  // 200 / 200,000, so the first slice stands for about 200 values of 1.
  expect(wedge!.sweepDeg).toBeCloseTo(360 / 250 / 4, 1)
  expect(
    draw({ kind: 'line', categories: ['a'], series: Array.from({ length: 100_000 }, () => ({ values: [1] })) }).labels.length,
  ).toBeLessThan(1000)
})

test('numbers are written as cells show them', () => {
  // Whole numbers are written without separators for thousands, and a negative zero loses its
  // sign.
  expect([1234567, -1500, 2.5, -0, 1e-7].map(fmtNum)).toEqual(['1234567', '-1500', '2.5', '0', '1e-7'])
  for (const [value, code, text] of [
    [0.256, '0.0%', '25.6%'],
    [1234.5, '#,##0.00', '1,234.50'],
    [1234.5, '#,##0', '1,235'],
    [-1234567, '#,##0;[Red](#,##0)', '(1,234,567)'],
    [1500, '0.0" EUR"', '1500.0 EUR'],
    [46_023, 'd/m/yy', '1/1/26'],
    [0.1 + 0.2, 'General', '0.3'],
  ] as const) {
    // A section for negative numbers brings its own parentheses, so -1,234,567 has no minus sign,
    // and `[Red]` is not written out. The serial 46,023 is the first of January 2026. 0.1 + 0.2 is
    // slightly more than 0.3 in binary, and `General` must not show that.
    expect(fmtDataLabel(value, code), code).toBe(text)
  }
  const model = {
    kind: 'bar',
    categories: ['May'],
    series: [{ values: [5], name: 'Rent' }],
    dataLabels: true,
    dataLabelSerName: true,
    dataLabelCatName: true,
  } as const
  // The parts come in the order series, category, value, joined by commas. The model is read-only
  // because of `as const`, hence the cast by way of `unknown`.
  expect(labelAt(model as unknown as ChartModel, 0, 0)).toBe('Rent, May, 5')
  // What a point says of its label goes before what its series says: `true` shows it although the
  // series has labels off, `false` hides it, and a list gives words mixed with fields. The share
  // among values that are all 0 would be 0 / 0 and is written as 0%.
  for (const [own, text] of [
    [{ labelFormat: '0%' }, 'Rent, May, 500%'],
    [{ pointLabels: [false] }, ''],
    [{ dataLabels: false }, ''],
    [{ dataLabels: false, pointLabels: [true] }, 'Rent, May, 5'],
    [{ labelFormat: '0.0', pointLabels: [[{ field: 'value' }, ' mln of ', { field: 'category' }]] }, '5.0 mln of May'],
    [{ values: [0, 0], pointLabels: [[{ field: 'share' }]] }, '0%'],
  ]) {
    const [series] = model.series
    // Each row is laid over the one series of the model, so a field named in the row wins and the
    // others stay as they are above.
    expect(labelAt({ ...model, series: [{ ...series, ...(own as object) }] } as unknown as ChartModel, 0, 0)).toBe(text)
  }
})

test('numbers have the signs of the language, also in formats', () => {
  // The language belongs to the whole process. It is put back before the expectation, so that a
  // failure there does not leave later cases in Portuguese.
  const before = getUiLang()
  setUiLang('pt')
  const written = [fmtNum(1234567), fmtNum(2.5), fmtDataLabel(1234.5, '#,##0.00'), fmtDataLabel(0.256, '0.0%')]
  setUiLang(before)
  expect(written).toEqual(['1234567', '2,5', '1.234,50', '25,6%'])
})

test('legends on either side lie over no other text and no bar', () => {
  const categories = ['First category', 'Second']
  for (const barDir of ['bar', 'col'] as const) {
    for (const legendPos of ['l', 'r'] as const) {
      // Lying bars also get the category in their labels, which makes these longer and brings them
      // nearer to a legend at the side.
      const named = barDir === 'bar' ? ({ dataLabelCatName: true } as const) : {}
      const model: Partial<ChartModel> = { barDir, legendPos, dataLabels: true, categories, ...named }
      const { labels, swatches, bars } = draw({ ...model, series: series([10, 99.5], [5, 7]) })
      // Boxes are rebuilt from the metrics above, since a label itself carries no width.
      const boxes = labels.map(({ text, x, y, fontSizePx }) => ({ text, x, y, w: (text.length * fontSizePx) / 2, h: fontSizePx }))
      const legend = boxes.filter(({ text }) => /^s\d$/.test(text))
      const others = [...bars, ...boxes.filter(box => !legend.includes(box))]
      // Two boxes overlap when each begins before the other ends, across as well as down. Edges
      // that merely touch do not count, as the comparisons are strict.
      const covered = others.filter(one =>
        [...legend, ...swatches].some(({ x, y, w, h }) => one.x < x + w && x < one.x + one.w && one.y < y + h && y < one.y + one.h),
      )
      // The number of legend entries is checked along with the overlaps; without it a chart that
      // drew no legend would pass.
      expect([legend.length, covered], `${barDir} ${legendPos}`).toEqual([2, []])
    }
  }
})

test('columns stand side by side, overlap or stand on each other', () => {
  const plotLayout = { x: 0, y: 0, w: 1, h: 1 }
  const bars = (fields: Partial<ChartModel>) => {
    // From -10 to 10 over 300 pixels each unit is 15 pixels high and zero lies at y = 150. Bounds
    // given by a case replace these one by one.
    const valAxis = { min: -10, max: 10, ...fields.valAxis }
    return draw({ categories: ['a'], plotLayout, ...fields, valAxis }).bars.map(({ x, y, w, h }) => [x, y, w, h].map(round))
  }
  // The gap is 150% of a column's width when none is named. The one category is 500 wide, so a
  // column takes 500 / 2.5 = 200 and begins at 150.
  expect(bars({ series: series([10]) })).toEqual([[150, 0, 200, 150]])
  // A gap of 100% gives 500 / 2 = 250 for a column. An overlap of 100% puts both at the same x;
  // the negative one hangs 5 × 15 = 75 pixels down from zero.
  expect(bars({ series: series([10], [-5]), gapWidthPct: 100, overlapPct: 100 })).toEqual([
    [125, 0, 250, 150],
    [125, 150, 250, 75],
  ])
  // Positive and negative values pile up apart from each other: 3 reaches from 150 up to 105, 4
  // goes on from there to 45, and -2 goes down from zero. The value 0 leaves no rectangle, so
  // there are three for four series.
  expect(bars({ series: series([3], [-2], [4], [0]), grouping: 'stacked', gapWidthPct: 0 })).toEqual([
    [0, 105, 500, 45],
    [0, 150, 500, 30],
    [0, 45, 500, 60],
  ])
  // The values 1 and 3 are 25% and 75% of their sum, thus 75 and 225 of the 300 pixels. The bound
  // of 1 in the model means the whole, not one percent.
  expect(bars({ series: series([1], [3]), grouping: 'percentStacked', gapWidthPct: 0, valAxis: { min: 0, max: 1 } })).toEqual([
    [0, 225, 500, 75],
    [0, 0, 500, 225],
  ])
  // Columns begin where the axis does.
  expect(bars({ series: series([60]), gapWidthPct: 0, valAxis: { min: 20, max: 100 } })).toEqual([[0, 150, 500, 150]])
})

test('lines and areas may have an axis of their own, and lines that are hidden leave their markers', () => {
  const combined = draw({
    categories: ['a', 'b', 'c'],
    series: [
      { values: [1, 2, 3] },
      { values: [100, 200, 300], plotKind: 'line', secondaryAxis: true },
      { values: [1, 1, 1], plotKind: 'line', lineHidden: true, marker: true },
    ],
  })
  // The first axis is fitted to the values up to 3 and the second to those up to 300. Were they
  // reckoned together, the columns would be flat.
  expect(texts(combined)).toBe('0 0.5 1 1.5 2 2.5 3 3.5 0 50 100 150 200 250 300 350 a b c')
  // One line of three points, which is six numbers. The series with the hidden line adds no
  // polyline but its three markers.
  expect(combined.polylines.map(({ points }) => points.length)).toEqual([6])
  expect(combined.markers).toHaveLength(3)
  // `PlottedSeries` leaves the second axis empty when no series has values for the first, so this
  // line is drawn on the first axis and the ticks appear once.
  const alone = draw({ kind: 'line', categories: ['a', 'b'], series: [{ values: [100, 200], secondaryAxis: true }] })
  expect(texts(alone)).toBe('0 50 100 150 200 250 a b')
  const stacked = draw({
    kind: 'area',
    grouping: 'stacked',
    categories: ['a', 'b'],
    series: series([1, 1], [2, 2]),
    valAxis: { min: 0, max: 3 },
    plotLayout: { x: 0, y: 0, w: 1, h: 1 },
  })
  // Each unit is 100 pixels high, and the two categories have their middles at 125 and 375. An
  // outline goes along the top from left to right and back along what it stands on: the second
  // area returns at y = 200, the top of the first.
  expect(stacked.areas.map(({ points }) => points.map(round))).toEqual([
    [125, 200, 375, 200, 375, 300, 125, 300],
    [125, 0, 375, 0, 375, 200, 125, 200],
  ])
})

test('areas lie behind the columns, unless they have the second axis', () => {
  for (const secondaryAxis of [undefined, true] as const) {
    const [area, columns] = series([3, 3], [5, 5])
    const looks = [
      { ...area!, plotKind: 'area' as const, color: '#00FF00', secondaryAxis },
      { ...columns!, color: '#FF0000' },
    ]
    const svg = chartSvg(draw({ categories: ['a', 'b'], series: looks }), '')
    // What comes later in the markup is painted over what comes earlier. An area on the second
    // axis is therefore expected after the columns, and one on the first before them.
    expect(svg.indexOf('#00FF00') < svg.indexOf('#FF0000')).toBe(!secondaryAxis)
  }
})

test('a line is broken where values are missing, unless the chart says otherwise', () => {
  const values = [1, 2, null, 3, 4]
  const categories = ['a', 'b', 'c', 'd', 'e']
  const xValues = [0, 1, 2, 3, 4]
  // After the setting come the numbers of points in each polyline. A gap in the middle gives two
  // lines of two points; `span` joins the four known values; `zero` puts a fifth point in the gap.
  for (const [blanks, ...lengths] of [
    [undefined, 2, 2],
    ['span', 4],
    ['zero', 5],
  ] as const) {
    const { polylines } = draw({ kind: 'line', categories, series: [{ values }], ...(blanks && { blanks }) })
    expect(
      polylines.map(({ points }) => points.length / 2),
      blanks,
    ).toEqual(lengths)
  }
  expect(draw({ kind: 'scatter', series: [{ values, xValues }] }).polylines).toHaveLength(2)
  // Below an area there are no gaps.
  expect(draw({ kind: 'area', categories, series: [{ values }] }).areas[0]!.points).toHaveLength(2 * (5 + 2))
})

test('the legend lists what the file wants listed, with its marks, and stacks names as the columns are', () => {
  const fields = { categories: ['a'], series: series([1], [2], [3]), legendPos: 'r', unlisted: [0] }
  const named = (more: Partial<ChartModel>) => texts(draw({ ...fields, ...more })).match(/s\d/g)
  expect(named({})).toEqual(['s1', 's2'])
  // In a legend at the side the names run downwards, so stacked columns have theirs reversed: the
  // topmost part of the stack is named first.
  expect(named({ grouping: 'stacked' })).toEqual(['s2', 's1'])
  // Columns are drawn before the lines that the file has first.
  const combined = [1, 0].map(partIndex => ({ values: [1], partIndex }))
  expect(texts(draw({ categories: ['a'], series: combined, legendPos: 'r' }))).toMatch(/Series 1 Series 2$/)
  // The legend of a pie lists its categories, so `unlisted` counts slices here and takes away x
  // rather than a series.
  expect(texts(draw({ kind: 'pie', categories: ['x', 'y'], series: series([1, 2]), legendPos: 'r', unlisted: [0] }))).toBe('y')
  // In print without colours, the marks alone tell lines apart.
  const lines = series([1], [2]).map(own => ({ ...own, marker: own.name === 's1', markerShape: 'triangle' as const }))
  const { markers, swatches } = draw({ kind: 'line', categories: ['a'], series: lines, legendPos: 'r' })
  // The single point of s1 and its entry in the legend make two markers. The series s0 has its
  // markers off and adds none to either place.
  expect(markers).toMatchObject([{ shape: 'triangle' }, { shape: 'triangle' }])
  expect(markers[1]!.x).toBe(swatches[1]!.x + swatches[1]!.w / 2)
})

test('hidden axes write nothing, and labels that are to stand low do', () => {
  const hidden = { hidden: true } as const
  for (const kind of [{ kind: 'bar', barDir: 'bar' }, { kind: 'bar' }, { kind: 'scatter' }] as const) {
    expect(texts(draw({ ...kind, categories: ['a'], series: series([5]), catAxis: hidden, valAxis: hidden }))).toBe('')
  }
  // The fields come last, so a case can add data labels while both axes stay hidden. Those labels
  // belong to the series and have to remain.
  const net = (fields: Partial<ChartModel>): string =>
    texts(draw({ kind: 'radar', categories: ['a', 'b', 'c'], series: series([1, 2, 3]), catAxis: hidden, valAxis: hidden, ...fields }))
  expect([net({}), net({ dataLabels: true, dataLabelCatName: true })]).toEqual(['', 'a, 1 b, 2 c, 3'])
  // The greatest y is the lowest place on the chart, so the first label after sorting is the one
  // at the bottom.
  const lowest = (catAxis: ChartModel['catAxis']) => {
    const { labels } = draw({ categories: ['a'], series: series([5, -5]), ...(catAxis && { catAxis }) })
    return labels.toSorted((one, other) => other.y - one.y)[0]!.text
  }
  // With values on both sides of zero the category stands at the zero line, above the tick of -6.
  // `tickLblLow` takes it down below that tick.
  expect([lowest(undefined), lowest({ tickLblLow: true })]).toEqual(['-6', 'a'])
})

test('areas reach from edge to edge where their axis stands on the first category', () => {
  const plotLayout = { x: 0, y: 0, w: 1, h: 1 }
  const xsOf = (values: ReturnType<typeof series>, plotKind?: 'bar') => {
    const valAxis = { min: 0, max: 3, standsOnCategory: true } as const
    const chart = draw({
      kind: 'area',
      categories: ['a', 'b', 'c'],
      series: values.map(own => ({ ...own, plotKind })),
      valAxis,
      plotLayout,
    })
    return plotKind ? chart.bars.map(({ x, w }) => round(x + w / 2)) : chart.areas[0]!.points.filter((_, at) => at % 2 === 0)
  }
  // With the first and last category on the edges, three categories lie 500 / 2 = 250 pixels
  // apart. The outline of an area begins and ends on its base, so 0 and 500 come twice.
  expect(xsOf(series([1, 2, 3]))).toEqual([0, 0, 250, 500, 500])
  // Columns need half a slot on either side and do not go to the edges: slots are 500 / 3 ≈ 166.67
  // wide, with the first middle at 83.33.
  expect(xsOf(series([1, 2, 3]), 'bar')).toEqual([83.33, 250, 416.67])
})

test('category labels wrap, turn, or hang at the zero line', () => {
  // The numbers of the value axis are hidden, so that the labels returned are those of the
  // categories.
  const labels = (categories: string[], fields: Partial<ChartModel> = {}, w = 500) =>
    draw({ categories, series: series(categories.map(() => 5)), valAxis: { tickLblHidden: true }, ...fields }, w).labels
  expect(labels(['First quarter', 'Second quarter', 'Third'], {}, 250).map(({ text }) => text)).toEqual([
    'First',
    'quarter',
    'Second',
    'quarter',
    'Third',
  ])
  const names = Array.from({ length: 12 }, (_, index) => `Municipality${index}`)
  // Twelve names share 300 pixels, at most 25 for each, and the names have no space to be broken
  // at. Turning them is what is left.
  expect(labels(names, {}, 300).every(({ rotationDeg }) => rotationDeg === -45)).toBe(true)
  expect(labels(names, { catAxis: { tickLblSkip: 4 } }).map(({ text }) => text)).toEqual([names[0], names[4], names[8]])
  const [label] = labels(['a'], { series: series([5, -5]), valAxis: { tickLblHidden: true, min: -10, max: 10 } })
  // From -10 to 10 the zero line runs through the middle of the plot. A label that hangs there
  // stays well above the lower end of the 300 pixels.
  expect(label!.y).toBeLessThan(200)
})

test('slices turn clockwise from the top, and move outwards', () => {
  const pie = draw({
    kind: 'pie',
    categories: ['a', 'b', 'c'],
    series: [{ values: [1, -3, 3], pointExplosionPct: [25] }],
    legendPos: 'b',
    dataLabels: true,
    dataLabelsPct: true,
  })
  // Angles count from the right, so the top is -90. The negative value has no slice and no part in
  // the sum: 1 and 3 of 4 are 90 and 270 degrees.
  expect(pie.wedges!.map(({ startDeg, sweepDeg }) => [startDeg, sweepDeg])).toEqual([
    [-90, 90],
    [0, 270],
  ])
  const [moved, still] = pie.wedges!
  // A slice is moved outwards by shifting its centre. The list of explosions has one entry, so the
  // other slice keeps its centre, and the distance between the two is the whole shift.
  expect(round(Math.hypot(moved!.cx - still!.cx, moved!.cy - still!.cy))).toBe(round(moved!.outerR / 2))
  expect(texts(pie)).toBe('25% 75% a b c')
  // A tilted pie has a wall below the front half only.
  const tilted = draw({ kind: 'pie', pseudo3D: true, rotXDeg: 10, categories: [], series: series([1, 1]) })
  // Two equal slices split the pie into a right and a left half, and each has a part at the front:
  // two tops and two walls.
  expect(tilted.paths).toHaveLength(4)
  // A lone value has to give a sweep of 360 degrees, not one that has wrapped round to 0.
  expect(draw({ kind: 'pie', holePct: 95, series: series([1]) }).wedges).toMatchObject([{ sweepDeg: 360 }])
})

test('a doughnut has a ring for each of its series, a pie shows the first', () => {
  const fields: Partial<ChartModel> = { kind: 'pie', categories: ['a', 'b'], series: series([1, 1], [3, 1]), dataLabels: true }
  const { wedges, labels } = draw({ ...fields, holePct: 50 })
  const { outerR, innerR } = wedges![0]!
  // The first series is the inner ring. The hole of the second ring has the outer radius of the
  // first, so the rings touch without a gap.
  expect(wedges!.map(wedge => [wedge.sweepDeg, wedge.innerR])).toEqual([
    [180, innerR],
    [180, innerR],
    [270, outerR],
    [90, outerR],
  ])
  // A hole of 50% makes the outermost radius twice the innermost, however many rings lie between.
  // Each of the four slices has its label.
  expect([round(wedges![2]!.outerR / innerR), labels.length]).toEqual([2, 4])
  expect(draw({ ...fields, holePct: 0 }).wedges).toHaveLength(2)
})

test('slices show their values, their shares or both, in the format of the chart', () => {
  const pie = { kind: 'pie', series: series([2, 1]), dataLabels: true } as const
  // A format without a percent sign is not used for shares, which then are whole percents: 2 of 3
  // is 67%. Where the share is added to the value, the format goes to the value and the share is
  // again rounded.
  for (const [fields, shown] of [
    [{}, '2 1'],
    [{ dataLabelsPct: true, dataLabelFmt: '#,##0' }, '67% 33%'],
    [{ dataLabelsPct: true, dataLabelFmt: '0.0%' }, '66.7% 33.3%'],
    [{ dataLabelAddsPct: true, dataLabelFmt: '0.00' }, '2.00, 67% 1.00, 33%'],
  ] as const) {
    expect(texts(draw({ ...pie, ...fields })), shown).toBe(shown)
  }
})

test('labels that are too long for their slices stand beside the pie, which leaves them room', () => {
  const pie = (...categories: string[]) => {
    const fields = { dataLabels: true, dataLabelCatName: true, dataLabelNoValue: true } as const
    const { wedges, labels } = draw({ kind: 'pie', categories, series: series([60, 36, 4]), ...fields })
    const { cx, cy, outerR } = wedges![0]!
    const boxes = labels.map(({ x, y, text, fontSizePx }) => ({ x, y, w: (text.length * fontSizePx) / 2, h: fontSizePx }))
    // A label counts as inside when its middle is nearer to the centre of the pie than the radius
    // is long.
    const isInside = boxes.map(({ x, y, w, h }) => Math.hypot(x + w / 2 - cx, y + h / 2 - cy) < outerR)
    return { outerR, isInside, areShown: boxes.every(({ x, y, w, h }) => x >= 0 && y >= 0 && x + w <= 500 && y + h <= 300) }
  }
  const [short, long] = [pie('Rent', 'Fees', ''), pie('Rent', 'Fees', 'Sundry costs')]
  // The slice of 4% sweeps 14.4 degrees, too narrow for `Sundry costs`. The third label of the
  // short version is left out of the comparison, as its name is empty.
  expect([short.isInside.slice(0, 2), long.isInside, long.areShown]).toEqual([[true, true], [true, true, false], true])
  expect(long.outerR).toBeLessThan(short.outerR)
})

test('labels of several lines keep off a tilted pie', () => {
  const categories = [
    'Investment banking and brokerage',
    'Consulting',
    'Investment management',
    'Technology',
    'Diversified services',
    'All others',
  ]
  const { paths, labels } = draw({
    kind: 'pie',
    pseudo3D: true,
    categories,
    series: series([30, 17, 10, 7, 7, 29]),
    dataLabels: true,
    dataLabelCatName: true,
    plotLayout: { x: 0.3, y: 0.4, w: 0.4, h: 0.3 },
  })
  // Reads the centre and both radii from the path of the last face, which starts at the centre,
  // goes to the rim and follows it in an arc. A change in how that path is written breaks this
  // pattern before it says anything about labels.
  const [cx, cy, rx, ry] = /^M (\S+) (\S+) L .* A (\S+) (\S+)/.exec(paths!.at(-1)!.d)!.slice(1).map(Number) as [
    number,
    number,
    number,
    number,
  ]
  const near = labels.filter(({ x, y, text, fontSizePx }) => {
    const [right, bottom] = [x + (text.length * fontSizePx) / 2, y + fontSizePx]
    // Each `Math.max` is the gap between the centre and the box in one direction, or 0 if the box
    // reaches across the centre. Divided by the radii, the ellipse becomes a circle of radius 1,
    // so a result below 1 means that the box touches the pie.
    return Math.hypot(Math.max(cx - right, x - cx, 0) / rx, Math.max(cy - bottom, y - cy, 0) / ry) < 1
  })
  expect(near.map(({ text }) => text)).toEqual([])
})

test('the other kinds of charts', () => {
  const rows = draw({ barDir: 'bar', categories: ['a', 'b'], series: series([1, 2], [3, 4]), legendPos: 'r' })
  const [first, second, , last] = rows.bars
  // Lying bars have their first category at the bottom, and y grows downwards, so the first bar
  // has the greatest y. Within the category and in the legend the later series likewise comes
  // first from above.
  expect(first!.y).toBeGreaterThan(second!.y)
  expect(first!.y).toBeGreaterThan(last!.y)
  expect(texts(rows)).toMatch(/ a b s1 s0$/)

  const points = { values: [1, 4], xValues: [1, 2] }
  expect(draw({ kind: 'scatter', series: [points] })).toMatchObject({ polylines: [{}], markers: [{}, {}] })
  expect(draw({ kind: 'scatter', series: [points], scatterStyle: 'line' }).markers).toEqual([])
  // A pixel is 9525 EMU, at 914,400 to the inch and 96 pixels to the inch.
  const border = { color: '#FFFFFF', widthEmu: 9525 }
  const bubbles = draw({ kind: 'scatter', series: [{ ...points, bubbleSizes: [1, 4], border }] })
  expect(bubbles.markers[0]!.border).toEqual({ color: '#FFFFFF', widthPx: 1 })
  // Sizes go by area, so a bubble of four times the size has twice the radius.
  expect(bubbles.markers[1]!.r / bubbles.markers[0]!.r).toBe(2)
  expect(bubbles.polylines).toEqual([])

  const radar = draw({ kind: 'radar', categories: ['a', 'b', 'c'], series: series([1, 1, 1], [1, null, 2]), radarStyle: 'filled' })
  expect(radar.polylines.at(-1)).toMatchObject({ closed: true, fill: '#4472C4' })
  expect(draw({ kind: 'radar', categories: ['a', 'b'], series: series([1, 1]) })).toBeUndefined()

  // Widths are measured against the largest value, so 60 of 100 gives 0.6. The negative value
  // still has its name written.
  const funnel = draw({ kind: 'funnel', categories: ['a', 'b', 'c'], series: series([100, 60, -5]) })
  expect(round(funnel.bars[1]!.w / funnel.bars[0]!.w)).toBe(0.6)
  expect(texts(funnel)).toBe('a b c')

  // The levels go from the outermost names to the groups at the centre. Sizes add up to 8, thus 45
  // degrees for each 1: group B has 1 + 5 = 6 and takes 270, group A has 2 and takes 90. The
  // larger group comes first, and points of one group need not be neighbours. The fourth point has
  // no name of its own and so no outer slice.
  const sunburst = draw({
    kind: 'sunburst',
    sunburst: {
      levels: [
        ['x', 'y', 'z', null!],
        ['A', 'B', 'A', 'B'],
      ],
      sizes: [1, 1, 1, 5],
      pointColors: [null, '#00FF0000'],
    },
  })
  // The second point is transparent.
  expect(sunburst.wedges!.map(({ startDeg, sweepDeg }) => [startDeg, sweepDeg])).toEqual([
    [-90, 270],
    [180, 90],
    [180, 45],
    [225, 45],
  ])
})

test('solid columns of a category stand side by side, or one row behind the other', () => {
  const bar3D = { rotX: 0, rotY: 0, depthPct: 100, rAngAx: true, gapDepthPct: 150, serAxLabels: true }
  const fronts = (grouping: string) => {
    const { paths } = draw({ bar3D, pseudo3D: true, grouping, categories: ['a'], series: series([1], [1]) })
    // Each column is drawn as three faces in a row, the front last, so each third path is a front.
    // Another number of faces or another order would make this pick the wrong ones.
    return paths!.filter((_, index) => index % 3 === 2).map(({ d }) => d)
  }
  const [one, other] = fronts('clustered')
  expect(one).not.toBe(other)
  // Seen straight from the front, with both angles 0, columns one behind the other have the same
  // outline. Two series then leave one distinct path.
  expect(new Set(fronts('standard')).size).toBe(1)
})

test('solid columns that stand on each other reach from the label of 0 to that of their sum', () => {
  const bar3D = { rotX: 15, rotY: 20, depthPct: 100, rAngAx: true, gapDepthPct: 0, serAxLabels: false }
  const { paths, labels } = draw({ bar3D, pseudo3D: true, grouping: 'percentStacked', categories: ['a'], series: series([3], [1]) })
  const fronts = paths!.filter((_, index) => index % 3 === 2)
  // Takes the y of each corner from the `M` and `L` commands of the fronts.
  const heights = fronts.flatMap(({ d }) => [...d.matchAll(/[ML] \S+ (\S+)/g)].map(([, y]) => Number(y)))
  // Labels of ticks are placed with 0.55 of their font size above the line they name, which gives
  // back the height of that line.
  const middle = (text: string) => {
    const { y, fontSizePx } = labels.find(label => label.text === text)!
    return y + fontSizePx * 0.55
  }
  expect(Math.min(...heights)).toBeCloseTo(middle('100%'), 1)
  expect(Math.max(...heights)).toBeCloseTo(middle('0%'), 1)
})

test('labels, legend and title are drawn in the size, colour and font of the chart', () => {
  const looks = (kind: ChartModel['kind'], barDir?: 'bar') => {
    const texts = { defaultTextPt: 24, textColor: '#FFFFFF', textFont: 'Georgia', legendPt: 12, legendColor: '#00FF00' }
    const categories = ['a', 'b', 'c']
    const { fontFamily, labels } = draw({ kind, barDir, categories, series: series([1, 2, 3]), title: 'T', legendPos: 'r', ...texts })
    // Takes the last label with this text, because the same word may stand below the axis before
    // it appears in the legend.
    const look = (text: string) => labels.flatMap(label => (label.text === text ? [[round(label.fontSizePx), label.color]] : [])).at(-1)
    return [fontFamily, look('T'), look(kind === 'pie' ? 'a' : 's0')]
  }
  // The default of 24 points is 32 pixels, and a title without a size of its own is a fifth
  // larger: 38.4. The legend has its own 12 points, which are 16 pixels.
  for (const [kind, barDir] of [['bar'], ['bar', 'bar'], ['line'], ['pie'], ['radar'], ['scatter']] as const)
    expect(looks(kind, barDir), kind).toEqual(['Georgia', [38.4, '#FFFFFF'], [16, '#00FF00']])
})

test('axes bear their titles in every kind of chart that has axes', () => {
  const plain = { categories: ['a', 'b'], series: series([1, 2]) }
  for (const kind of [{ kind: 'bar' }, { kind: 'bar', barDir: 'bar' }, { kind: 'scatter' }] as const) {
    const chart = draw({ ...kind, ...plain, catAxis: { title: 'Years' }, valAxis: { title: 'Fees' } })
    const titles = chart.labels.filter(({ text }) => text === 'Years' || text === 'Fees')
    // Sorted by angle, since which of the two titles stands upright depends on the direction of
    // the bars.
    expect(titles.map(({ rotationDeg = 0 }) => rotationDeg).toSorted((a, b) => a - b)).toEqual([-90, 0])
    const level = draw({
      ...kind,
      ...plain,
      catAxis: { title: 'Years', titleIsLevel: true },
      valAxis: { title: 'Fees', titleIsLevel: true },
    })
    expect(level.labels.some(({ rotationDeg }) => rotationDeg)).toBe(false)
    const before = draw({ ...kind, ...plain })
    // An upright line has the same x at both ends; the first such line is taken as the axis. It is
    // compared with the same chart without titles.
    const [line, old] = [chart, before].map(({ axisLines }) => axisLines.find(({ x1, x2 }) => x1 === x2)!)
    // Nothing is written over the other labels.
    expect([line!.x1 - old!.x1 > 10, old!.y2 - line!.y2 > 10]).toEqual([true, true])
  }
})

test('a title takes its room from the drawing, unless it lies over it', () => {
  const chart = { categories: ['a'], series: series([1]), valAxis: { hidden: true } as const }
  const plain = draw(chart)
  // 30 points are 40 pixels, so a letter is 20 wide. The 25 characters need 500 pixels where 300
  // are to be had; the title breaks after `of`, at 220.
  const titled = draw({ ...chart, title: 'The rent of all the flats', titlePt: 30 }, 300)
  expect(titled.box.h).toBe(300)
  expect(titled.labels.slice(-2).map(({ text }) => text)).toEqual(['The rent of', 'all the flats'])
  expect(titled.bars[0]!.y).toBeGreaterThan(100)
  // A title that lies over the chart must not move anything: the bars are the same as without a
  // title.
  expect(draw({ ...chart, title: 'Rent', titleOverlay: true }).bars).toEqual(plain.bars)
})

test('names of many categories are thinned out once they are turned, and all values have their place', () => {
  const categories = Array.from({ length: 60 }, (_, day) => `${String(day % 28).padStart(2, '0')}/01/2026`)
  const { labels } = draw({ categories, series: series(categories.map((_, at) => at)) })
  const turned = labels.filter(({ rotationDeg }) => rotationDeg)
  expect(turned.length).toBeGreaterThan(15)
  expect(turned.every(({ text }) => text.length === 10)).toBe(true)
  // The loop runs over the list without its first entry, so `at` is the index of the neighbour to
  // the left. Turned lines of text need at least their own height between them to stay apart.
  for (const [at, { x }] of turned.slice(1).entries()) expect(x - turned[at]!.x).toBeGreaterThan(turned[at]!.fontSizePx)
})

test('long names below a chart end inside it, and none covers what stands beside it', () => {
  const categories = Array.from({ length: 6 }, (_, at) => (at === 4 ? 'Court fee' : 'Preliminary hearing at the district court of Porto'))
  // The three ways to come by the room below: reckoned by the chart, with an angle set by the
  // file, and under a plot whose place is fixed.
  const charts: Partial<ChartModel>[] = [{}, { catAxis: { labelRotDeg: 60 } }, { plotLayout: { x: 0.1, y: 0.1, w: 0.8, h: 0.4 } }]
  for (const fields of charts) {
    const { labels } = draw({ categories, series: series(categories.map(() => 5)), ...fields }, 560, 320)
    const turned = labels.filter(({ rotationDeg }) => rotationDeg)
    expect(turned.map(({ text }) => text)).toContain('Court fee')
    for (const { text, x, y, fontSizePx, rotationDeg = 0 } of turned) {
      const [width, angle] = [(text.length * fontSizePx) / 2, (rotationDeg * Math.PI) / 180]
      // A label is turned about its upper left corner, so its far end lies at the width times
      // cosine and sine of the angle from there.
      const [endX, endY] = [x + width * Math.cos(angle), y + width * Math.sin(angle)]
      expect(Math.min(x, endX, y, endY), text).toBeGreaterThanOrEqual(0)
      expect([endX <= 560, Math.max(y, endY) <= 320], text).toEqual([true, true])
      // The short name is never cut. Long ones may lose their end, marked by an ellipsis, but keep
      // their beginning.
      expect(text).toMatch(/^(Court fee|Pr[a-z ]*…)$/i)
    }
  }
})

test('labels stand where the chart wants them, with the words that somebody has written there', () => {
  // The value is 7.3 so that its label cannot be mistaken for a tick, which is a rounder number.
  const model: Partial<ChartModel> = { categories: ['a'], series: series([7.3]), dataLabels: true }
  const placed = (fields: Partial<ChartModel>) => {
    const drawn = draw({ ...model, ...fields })
    const [bar] = drawn.bars
    const label = drawn.labels.find(({ text }) => text === '7.3')!
    return { bar: bar!, middle: label.y + label.fontSizePx / 2, left: label.x }
  }
  for (const grouping of ['clustered', 'stacked']) {
    const at = (dataLabelPlace: LabelPlace) => placed({ grouping, dataLabelPlace })
    const { bar, middle } = at('ctr')
    // A few pixels are allowed, since the middle of the line of text need not be exactly the
    // middle of the column.
    expect(Math.abs(middle - (bar.y + bar.h / 2))).toBeLessThan(4)
    expect(at('inEnd').middle).toBeLessThan(bar.y + 20)
    expect(at('inBase').middle).toBeGreaterThan(bar.y + bar.h - 20)
  }
  expect(placed({ dataLabelPlace: 'outEnd' }).middle).toBeLessThan(placed({}).bar.y)
  const [lying, inside] = [placed({ barDir: 'bar' }), placed({ barDir: 'bar', dataLabelPlace: 'inBase' })]
  expect(lying.left).toBeGreaterThan(lying.bar.x + lying.bar.w)
  expect(inside.left).toBeLessThan(inside.bar.x + 10)
  expect(texts(draw({ ...model, series: [{ values: [437.2], pointLabels: [['437 Mio.']] }] }))).toContain('437 Mio.')
  const solid = { rotX: 15, rotY: 20, depthPct: 100, rAngAx: true, gapDepthPct: 150, serAxLabels: false }
  // A solid column has several faces, and its value must still be written once.
  expect(draw({ ...model, series: series([7.3]), bar3D: solid }).labels.filter(({ text }) => text === '7.3')).toHaveLength(1)
})

test('what has no name is numbered, in the legend and below the axis', () => {
  const before = getUiLang()
  setUiLang('pt')
  const { labels } = draw({ series: [{ values: [1, 2] }, { values: [3, 4] }], categories: ['', ''], legendPos: 'b' })
  setUiLang(before)
  const written = labels.map(({ text }) => text)
  expect(written).toEqual(expect.arrayContaining(['Série 1', 'Série 2']))
  expect(written.filter(text => text === '1' || text === '2').length).toBeGreaterThan(1)
})

test('columns on the second axis stand before the others, as high as that axis says', () => {
  const second: ChartModel['series'][number] = { values: [100], secondaryAxis: true, plotKind: 'bar', color: '#00FF00' }
  // On an axis up to 200 the value 100 fills half the height, while the 1 nearly fills the first
  // axis. Both columns have the same x and width, as those on the second axis are not set beside
  // the others.
  const { bars } = draw({ categories: ['a'], series: [{ values: [1], plotKind: 'bar' }, second], valAxis2: { max: 200 } })
  const [front, back] = [bars.find(({ color }) => color === '#00FF00')!, bars.find(({ color }) => color !== '#00FF00')!]
  expect([front.x, front.w]).toEqual([back.x, back.w])
  expect(front.h).toBeLessThan(back.h)
})

test('points that all lie far from zero fill the width of the plot', () => {
  // On an axis that began at zero, the 30 between these points would be about a third of a pixel
  // out of 500.
  const { markers } = draw({ kind: 'scatter', series: [{ values: [1, 2], xValues: [46_000, 46_030] }] })
  expect(markers[1]!.x - markers[0]!.x).toBeGreaterThan(200)
})

test('an axis may grow by powers, or stand elsewhere than at zero', () => {
  const plotLayout = { x: 0, y: 0, w: 1, h: 1 }
  const tops = (fields: Partial<ChartModel>) => {
    const { bars } = draw({ categories: ['a'], series: series([1], [10], [100]), plotLayout, ...fields })
    return bars.map(({ y, h }) => [round(y), round(h)])
  }
  const powers = { logBase: 10, max: 1000 }
  // The axis goes from 1 to 1000, three powers over 300 pixels, so each takes 100. The value 1
  // lies on the base itself and is still given half a pixel, so that it can be seen.
  expect(tops({ valAxis: powers })).toEqual([
    [300, 0.5],
    [200, 100],
    [100, 200],
  ])
  // The ends go out to whole powers: 0.02 begins at 0.01, and 30 ends at 100.
  expect(texts(draw({ categories: ['a'], series: series([0.02, 30]), valAxis: { logBase: 10 } }))).toBe('0.01 0.1 1 10 100 a')
  // Columns begin where the categories stand, above or below.
  expect(tops({ valAxis: { min: 0, max: 100 }, catAxis: { crosses: 10 } })).toEqual([
    [270, 27],
    [270, 0.5],
    [0, 270],
  ])
  const sides = (valAxis: ChartModel['valAxis'], catAxis?: ChartModel['catAxis']) => {
    const { labels } = draw({ categories: ['a', 'b'], series: series([1, 2]), valAxis, ...(catAxis && { catAxis }) })
    const [tick, name] = [labels.find(({ text }) => text === '0')!, labels.find(({ text }) => text === 'a')!]
    return [tick.x > 250 ? 'right' : 'left', name.y > 150 ? 'below' : 'above']
  }
  expect(sides({})).toEqual(['left', 'below'])
  expect(sides({ crosses: 'max' }, { crosses: 'max' })).toEqual(['right', 'above'])
  // Reversing an axis moves its start to the other end, and the axis that crosses it there moves
  // along. The result is the same as crossing at `max`.
  expect(sides({ reversed: true }, { reversed: true })).toEqual(['right', 'above'])
})

test('bars that lie may have a second axis, above them', () => {
  const second: ChartModel['series'][number] = { values: [50], secondaryAxis: true, plotKind: 'bar', color: '#00FF00' }
  const { bars, labels } = draw({
    barDir: 'bar',
    categories: ['a'],
    series: [{ values: [1], plotKind: 'bar' }, second],
    valAxis: { max: 1 },
    valAxis2: { max: 100 },
  })
  const [front, back] = [bars.find(({ color }) => color === '#00FF00')!, bars.find(({ color }) => color !== '#00FF00')!]
  // 50 of 100 is half the width and 1 of 1 the whole, which makes the ratio 2.
  expect(round(back.w / front.w)).toBe(2)
  // The two texts are chosen so that each can come from one axis alone: 0.2 from the one up to 1,
  // 100 from the one up to 100.
  const [below, above] = ['0.2', '100'].map(text => labels.find(label => label.text === text)!.y)
  expect(above).toBeLessThan(below!)
})

test('dates stand where they are in time, and are written as there is room', () => {
  const drawn = (fields: Partial<ChartModel['dates']> = {}, serials = [46_023, 46_033, 46_123]) =>
    draw({
      kind: 'line',
      categories: serials.map(String),
      series: series(serials.map(() => 1)),
      catAxis: { isDate: true },
      dates: { serials, unit: 'days', format: 'yyyy-mm-dd', ...fields },
    })
  const [first, second, third] = drawn().polylines[0]!.points.filter((_, at) => at % 2 === 0) as [number, number, number]
  // The points are 10 and 100 days after the first, so the distances have the ratio 10. Evenly
  // spaced categories would give 2.
  expect(round((third - first) / (second - first))).toBe(10)
  const dates = (drawing: DrawnChart) => drawing.labels.flatMap(({ text }) => (text.startsWith('20') ? [text] : []))
  // The days run from 1 January to 11 April. There is no room for each day, so the marks fall on
  // the first of each month rather than on the dates of the points.
  expect(dates(drawn())).toEqual(['2026-01-01', '2026-02-01', '2026-03-01', '2026-04-01'])
  expect(dates(drawn({ step: { by: 2, unit: 'months' } }))).toEqual(['2026-01-01', '2026-03-01'])
  // Counted in months, neighbouring months are one place apart, and the marks show the dates of
  // the points as they are, here the last days of January and February.
  expect(dates(drawn({ unit: 'months' }, [46_053, 46_081]))).toEqual(['2026-01-31', '2026-02-28'])
})

test('trends follow the values by their kind', () => {
  const plain = { order: 2, forward: 0, backward: 0 }
  // The points lie exactly on each rule, so a right fit gives the rule back. x begins at 1 because
  // the logarithm has no value at 0.
  for (const [kind, rule] of [
    ['linear', x => 3 * x - 2],
    ['poly', x => x * x - 4 * x],
    ['exp', x => 2 * Math.exp(x / 3)],
    ['log', x => 5 * Math.log(x) + 1],
    ['power', x => 4 * x ** 1.5],
  ] as [TrendKind, (x: number) => number][]) {
    const { points: trend } = trendOf(
      { ...plain, kind, forward: 2 },
      [1, 2, 3, 4, 5].map(x => ({ x, y: rule(x) })),
    )
    // Going 2 forward from the last point at x = 5 has to end at 7.
    expect(trend.at(-1)!.x, kind).toBe(7)
    for (const { x, y } of trend) expect(y, kind).toBeCloseTo(rule(x), 6)
  }
  const average = trendOf(
    { ...plain, kind: 'movingAvg' },
    [2, 4, 8].map((y, x) => ({ x, y })),
  )
  // With an order of 2 each point is the mean of a value and the one before: (2 + 4) / 2 = 3 and
  // (4 + 8) / 2 = 6. The first value has none before it, so the trend starts at the second.
  expect(average.points).toEqual([
    { x: 1, y: 3 },
    { x: 2, y: 6 },
  ])
  expect(trendOf({ ...plain, kind: 'linear' }, [{ x: 1, y: 1 }]).points).toEqual([])
})

test('what a series adds to its points, and the lines around them, are drawn', () => {
  const plotLayout = { x: 0, y: 0, w: 1, h: 1 }
  const bars = { isAcross: false, plus: [5], minus: [], hasCaps: false, color: '#FF0000' }
  const { axisLines } = draw({ categories: ['a'], series: [{ values: [2], errorBars: [bars] }], valAxis: { min: 0, max: 10 }, plotLayout })
  // One unit is 30 pixels high. The bar starts at the value 2, which is y = 240, and goes up by 5
  // to the value 7 at y = 90. The empty `minus` adds no line downwards.
  expect(axisLines.flatMap(({ color, y1, y2 }) => (color === '#FF0000' ? [[round(y1), round(y2)]] : []))).toEqual([[240, 90]])
  const border = { color: '#FFFFFF', widthEmu: 19_050 }
  const own = { color: '#000000', widthEmu: 9525 }
  for (const kind of ['bar', 'pie'] as const) {
    // A null among the borders of points leaves that point with the border of its series: 19,050
    // EMU are 2 pixels, the point's own 9525 are 1.
    const chart = draw({ kind, categories: ['a', 'b'], series: [{ values: [1, 2], border, pointBorders: [null, own] }] })
    const shown = kind === 'pie' ? chart.wedges! : chart.bars
    expect(shown.map(one => [one.border!.color, one.border!.widthPx])).toEqual([
      ['#FFFFFF', 2],
      ['#000000', 1],
    ])
  }
})

test('a surface is seen from an angle or from above', () => {
  const fields: Partial<ChartModel> = { kind: 'surface', categories: ['a', 'b'], series: series([0, 10], [20, 30]), legendPos: 'r' }
  // At 90 degrees the surface is seen from straight above and its heights have no extent on the
  // picture, a case in which a projection may divide by zero. The paths are searched for `NaN` and
  // `Infinity` for that reason.
  for (const rotX of [15, 90]) {
    const chart = draw({ ...fields, area3D: { rotX, rotY: 20, rAngAx: false, gapDepthPct: 150, serAxLabels: true } })
    expect(new Set(chart.paths!.map(({ fill }) => fill)).size, String(rotX)).toBeGreaterThan(3)
    expect(texts(chart)).toMatch(/0–5.* 25–30/)
    expect(chart.paths!.every(({ d }) => !/NaN|Infinity/.test(d))).toBe(true)
  }
})

test('series beyond the accents of the theme have shades of their own', () => {
  const colors = (count: number) => {
    const { bars } = draw({ categories: ['a'], series: Array.from({ length: count }, () => ({ values: [1] })) })
    return bars.map(({ color }) => color)
  }
  expect(colors(6)[0]).toBe('#4472C4')
  expect(new Set(colors(18)).size).toBe(18)
})

test('groups of categories stand beyond them, below columns and beside bars', () => {
  // `start` is the index of the first category of a group, which lasts until the next one begins:
  // 2025 has a and b, 2026 has c and d.
  const categoryGroups = [
    { label: '2025', start: 0 },
    { label: '2026', start: 2 },
  ]
  const shown = (barDir: 'col' | 'bar') => {
    const { labels } = draw({ barDir, categories: ['a', 'b', 'c', 'd'], series: series([1, 2, 3, 4]), categoryGroups })
    const of = (text: string) => labels.find(label => label.text === text)!
    return { first: of('2025'), second: of('2026'), category: of('a') }
  }
  const [columns, bars] = [shown('col'), shown('bar')]
  expect(columns.first.y).toBeGreaterThan(columns.category.y)
  expect(columns.second.x).toBeGreaterThan(columns.first.x)
  expect(bars.first.x).toBeLessThan(bars.category.x)
  // Beside lying bars the order runs upwards, so the second group has the smaller y.
  expect(bars.second.y).toBeLessThan(bars.first.y)
  expect(bars.first.rotationDeg).toBe(-90)
})

test('labels of lines and points stand where the chart says, else to the right', () => {
  for (const kind of ['line', 'scatter'] as const) {
    const points = { name: 'A', values: [1, 7, 3], xValues: [1, 2, 3] }
    const [above, below, left, right] = (['t', 'b', 'l', undefined] as const).map(pointLabelPlace => {
      const { labels } = draw({ kind, categories: ['a', 'b', 'c'], series: [points], dataLabels: true, dataLabelFmt: '0', pointLabelPlace })
      // The value axis may also write a 7, earlier in the list.
      return labels.findLast(({ text }) => text === '7')!
    })
    expect(above!.x).toBe(below!.x)
    expect(above!.y).toBeLessThan(right!.y)
    expect(below!.y).toBeGreaterThan(right!.y)
    expect(left!.x).toBeLessThan(above!.x)
    expect(right!.x).toBeGreaterThan(above!.x)
  }
})

test('long labels beside a pie are broken into lines, and stand below each other', () => {
  const categories = ['Investment banking and brokerage', 'Company finance', 'Sales and trading', 'Research and consulting']
  const { labels } = draw({
    kind: 'pie',
    categories,
    series: series([80, 2, 2, 2]),
    dataLabels: true,
    dataLabelCatName: true,
    dataLabelPlace: 'outEnd',
  })
  const words = labels.filter(({ text }) => !categories.includes(text))
  expect(words.length).toBeGreaterThan(4)
  const left = words.filter(({ x }) => x < 200).map(({ y }) => y)
  // Sorted by height, each line has to lie more than 8 pixels below the one before it. Lines of
  // one label and of neighbouring labels are held to the same distance.
  for (const [at, y] of left.toSorted((a, b) => a - b).entries())
    if (at > 0) expect(y - left.toSorted((a, b) => a - b)[at - 1]!).toBeGreaterThan(8)
})

test('points stand over the columns whose numbers they name, behind the last one, or where their own axis has them', () => {
  const points = { name: 'P', plotKind: 'scatter' as const, values: [1, 2], xValues: [2, 3] }
  const shown = (pointAxis?: ChartModel['pointAxis']) => {
    const { bars, markers } = draw({ categories: ['a', 'b'], series: [{ name: 'C', values: [1, 2] }, points], pointAxis })
    const step = bars[1]!.x - bars[0]!.x
    // Turns the place of a marker into categories, counted from the middle of the first column: 0
    // is that middle, 1 the middle of the second column.
    return markers.map(({ x }) => round((x - bars[0]!.x - bars[0]!.w / 2) / step))
  }
  // The numbers of categories begin at 1, so x = 2 falls on the second column, and x = 3 one step
  // behind the last.
  expect(shown()).toEqual([1, 2])
  // With an axis of their own from 2 to 3, the points lie on the two edges of the plot, half a
  // category outside the first and the last middle.
  expect(shown({ min: 2, max: 3 })).toEqual([-0.5, 1.5])
})

test('a trend is named in the legend, and writes its formula at its end where the file wants that', () => {
  const trend = { kind: 'linear' as const, order: 2, forward: 0, backward: 0 }
  const shown = (line: Partial<ChartTrendLine>, fields: Partial<ChartModel> = {}): string[] =>
    draw({ kind: 'scatter', series: [{ name: 'A', values: [1, 3, 5], trendLines: [{ ...trend, ...line }] }], legendPos: 'r', ...fields })
      .labels.map(({ text }) => text)
      .filter(text => !/^[\d.]+$/.test(text))
  const lang = getUiLang()
  setUiLang('en')
  expect(shown({})).toEqual(['A', 'Linear (A)'])
  expect(shown({ name: 'Forecast' })).toEqual(['A', 'Forecast'])
  // It is counted behind the series.
  expect(shown({}, { unlisted: [1] })).toEqual(['A'])
  // Without x values the points are numbered from 1. The values 1, 3 and 5 at 1, 2 and 3 lie
  // exactly on 2x - 1, hence a closeness of 1.
  expect(shown({ showsFormula: true, showsCloseness: true })).toEqual(['y = 2x - 1', 'R² = 1', 'A', 'Linear (A)'])
  expect(shown({ showsFormula: true, format: '0.0' })[0]).toBe('y = 2.0x - 1.0')
  expect(shown({ formula: 'by hand' })[0]).toBe('by hand')
  setUiLang(lang)
})

test('names of axes stand where somebody has put them, legends have their box, and nets both levels of their labels', () => {
  const catAxis = { title: 'Months', titlePlace: { x: 0.5, y: 0.25 } }
  const { labels } = draw({ categories: ['a'], series: series([1]), catAxis })
  // Half of 500 and a quarter of 300: the place given is that of the upper left corner of the
  // text, not of its middle.
  expect(labels.find(({ text }) => text === 'Months')).toMatchObject({ x: 250, y: 75 })
  const legendBorder = { color: '#FF0000', widthEmu: 9525 }
  const net = draw({
    kind: 'radar',
    categories: ['Q1', 'Q2', 'Q1'],
    categoryGroups: [
      { label: '2025', start: 0 },
      { label: '2026', start: 2 },
    ],
    series: series([1, 2, 3]),
    legendPos: 'r',
    legendBorder,
  })
  // A net has no second row for groups, so the group is written before each category. That keeps
  // the two called Q1 apart.
  expect(texts(net)).toContain('2025 Q1 2025 Q2 2026 Q1')
  const [swatch] = net.swatches
  expect(net.legendBox!.border!.color).toBe('#FF0000')
  expect(net.legendBox!.x).toBeLessThan(swatch!.x)
  expect(net.legendBox!.y + net.legendBox!.h).toBeGreaterThan(swatch!.y + swatch!.h)
})

test('axes have short lines at their marks, and count in the unit that the file names', () => {
  const ticksOf = (valAxis: ChartModel['valAxis']) => {
    const fields = {
      categories: ['a'],
      series: series([4_000_000]),
      catAxis: { hidden: true as const },
      valAxis: { min: 0, max: 4_000_000, majorUnit: 2_000_000, ...valAxis },
    }
    const { axisLines, labels } = draw(fields)
    // The category axis is hidden, so the first line is the value axis and the rest are its short
    // marks.
    const [axis, ...ticks] = axisLines
    // Takes just the side on which each mark begins and ends: 0 on the axis, -1 to its left, 1 to
    // its right. Turned into strings, equal pairs fall together in the set, which would keep
    // arrays apart.
    return {
      ends: [...new Set(ticks.map(({ x1, x2 }) => [x1, x2].map(x => Math.sign(round(x - axis!.x1)))).map(String))],
      texts: labels.map(({ text }) => text),
    }
  }
  expect(ticksOf({})).toEqual({ ends: ['0,-1'], texts: ['0', '2000000', '4000000'] })
  expect(ticksOf({ ticks: 'in' }).ends).toEqual(['1,0'])
  expect(ticksOf({ ticks: 'cross' }).ends).toEqual(['1,-1'])
  expect(ticksOf({ ticks: 'none', unit: 1e6, unitLabel: '' })).toEqual({
    ends: [],
    texts: ['0', '2', '4', `× ${fmtDataLabel(1e6, '#,##0')}`],
  })
  // The name of the unit joins the title of the axis in one label.
  expect(ticksOf({ unit: 1e6, unitLabel: 'Millions', title: 'Euro' }).texts.at(-1)).toBe('Euro Millions')
})

test('lines of a chart may be joined by bars behind them, in the colours of their direction', () => {
  const { areas, axisLines } = draw({
    kind: 'line',
    categories: ['a', 'b'],
    series: series([1, 4], [3, 2]),
    stock: { hiLowLines: {}, upDownBars: true, upColor: '#00FF00' },
  })
  // A bar goes from the first series to the last: 1 to 3 rises in the first category, 4 to 2 falls
  // in the second. The falling one has no colour in the model and gets the default.
  expect(areas.map(({ fill }) => fill)).toEqual(['#00FF00', '#404040'])
  expect(axisLines.filter(({ color }) => color === '#000000')).toHaveLength(2)
})

test('a table below the plot has the numbers under their categories', () => {
  const { labels, bars } = draw({
    categories: ['a', 'b'],
    series: series([11, 12], [21, null]),
    dataTable: { hasKeys: true, hasLines: true },
  })
  // The last match is the one in the table, since the value axis may have written the same number
  // before.
  const at = (text: string) => labels.findLast(label => label.text === text)!
  expect(at('11').x).toBeCloseTo(at('21').x)
  expect(at('s0').y).toBe(at('12').y)
  expect(at('21').y).toBeGreaterThan(at('12').y)
  expect(at('11').y).toBeGreaterThan(at('a').y)
  expect(at('s1').x).toBeLessThan(bars[0]!.x)
})

test('points without a line have their mark in the legend, and no box', () => {
  const points = { name: 'A', values: [1, 2], lineHidden: true as const, marker: true }
  const { markers, swatches } = draw({
    kind: 'scatter',
    series: [points, { ...points, name: 'B', lineHidden: undefined }],
    legendPos: 'r',
    scatterStyle: 'lineMarker',
  })
  // Two series of two points and their two marks in the legend make six markers. Just B has a
  // line, so there is one swatch.
  expect([markers.length, swatches.length]).toEqual([6, 1])
})

test('what is drawn onto a chart lies over it: lines mirrored and dashed, texts in their boxes', () => {
  const line = { color: '#FF0000', widthEmu: 9525, dash: 'dash', endsWithArrow: true } as const
  const text = { paragraphs: [{ runs: [{ text: 'Unaudited figures', sizePt: 12 }] }], insetsEmu: [0, 0, 0, 0] } as ChartWriting
  const { over = [] } = draw({
    categories: ['a'],
    series: series([1]),
    userShapes: [
      { kind: 'line', from: { x: 0.2, y: 0.1 }, to: { x: 0.8, y: 0.5 }, flipY: true, line },
      { kind: 'box', from: { x: 0.5, y: 0 }, to: { x: 0.5, y: 0, dx: 762_000, dy: 381_000 }, fill: '#FFFF00', text },
    ],
  })
  const [rising, arrow] = over[0]!.polylines
  // The ends are (100, 30) and (400, 150) in pixels. Mirroring exchanges the heights, so the line
  // rises from (100, 150) to (400, 30), and the arrow has its tip at that second end.
  expect(rising).toMatchObject({ points: [100, 150, 400, 30], color: '#FF0000', dash: [4, 3] })
  expect(arrow!.points.slice(0, 2)).toEqual([400, 30])
  // `dx` and `dy` are added to the place that x and y name: 762,000 EMU are 80 pixels and 381,000
  // are 40. At 12 points a letter is 8 pixels wide, so ten fill the line, and the next begins 16 ×
  // 1.2 = 19.2 lower.
  expect(over[1]!.polylines).toMatchObject([{ points: [250, 0, 330, 0, 330, 40, 250, 40], fill: '#FFFF00', closed: true }])
  // Eighty pixels have room for ten letters.
  expect(over[1]!.labels.map(({ text: word, x, y }) => [word, x, round(y)])).toEqual([
    ['Unaudited ', 250, 0],
    ['figures', 250, 19.2],
  ])
})

test('a picture on a chart is turned and mirrored, on slides as on sheets', async () => {
  const picture = createCanvas(40, 40)
  const pen = picture.getContext('2d')
  // The left half is red and the right half blue, so that turning and mirroring each leave a
  // different pattern.
  for (const [x, colour] of ['#FF0000', '#0000FF'].entries()) {
    pen.fillStyle = colour
    pen.fillRect(20 * x, 0, 20, 40)
  }
  const image = await loadImage(picture.toBuffer('image/png'))
  const cases = [{}, { turnDeg: 90 }, { flipX: true }, { turnDeg: 90, flipX: true }] as const
  const userShapes = cases.map((turn, at): ChartUserShape => {
    // A tenth of 400 and half of 80 make each place 40 by 40 pixels. Being square, a picture
    // turned by 90 degrees fills the same place.
    const from = { x: at / 10, y: 0 }
    return { kind: 'box', from, to: { x: at / 10 + 0.1, y: 0.5 }, picture: { type: 'image', mediaRef: 'p', mode: 'stretch' }, ...turn }
  })
  const model: ChartModel = { kind: 'bar', categories: ['a'], series: series([1]), userShapes }
  const media = Object.assign(() => picture.toDataURL('image/png'), { sizeOf: () => undefined })
  const chart = drawChart({ model, box: { w: 400, h: 80 }, scale: 1, metrics, media })!
  const onSlide = await inBrowserPage(undefined, async page => {
    // Without the margin of the page the chart starts at the corner of the screenshot, and both
    // pictures can be read at the same pixels.
    await page.setContent(`<style>body { margin: 0 }</style>${chartSvg(chart, 'c')}`)
    return loadImage(await page.screenshot())
  })
  const [slide, sheet] = [1, 2].map(() => createCanvas(400, 80).getContext('2d'))
  slide!.drawImage(onSlide, 0, 0)
  paintChart(sheet as unknown as CanvasRenderingContext2D, chart, {
    fontStack: family => family,
    pathOf: d => new Path2D(d) as never,
    pictureOf: () => image as never,
  })
  for (const context of [slide!, sheet!]) {
    const isRed = (x: number, y: number): boolean => context.getImageData(x, y, 1, 1).data[0]! > 127
    // The middles of the four quarters, away from the edges, where colours may blend.
    const corners = [
      [10, 10],
      [30, 10],
      [10, 30],
      [30, 30],
    ]
    const red = cases.map((_, at) => corners.map(([x, y]) => (isRed(40 * at + x!, y!) ? 'red' : 'blue')).join(' '))
    // The corners are read as upper left, upper right, lower left, lower right. The last case
    // fixes the order of the two steps: mirrored first, blue is on the left and turns to the top;
    // turned first, red would stay on top.
    expect(red).toEqual(['red blue red blue', 'red red blue blue', 'blue red blue red', 'blue blue red red'])
  }
})

test('values beyond the bounds of their axis end at the edge of the plot', () => {
  const plotLayout = { x: 0, y: 0.5, w: 1, h: 0.5 }
  const valAxis = { min: 0, max: 10 }
  const fields: Partial<ChartModel> = { categories: ['a', 'b'], series: series([5, 50]), plotLayout, valAxis, dataLabels: true }
  // The plot is the lower half, from 150 to 300, so 5 of 10 is 75 pixels high. The 50 is cut to
  // the full 150 and does not reach into the room above.
  expect(draw(fields).bars.map(({ y, h }) => [y, h])).toEqual([
    [225, 75],
    [150, 150],
  ])
  const lines = draw({ ...fields, kind: 'line' })
  // Lines are not shortened but clipped to the plot. The label of a point outside it is left out,
  // as it would otherwise stand apart from any line.
  expect([lines.clip, texts(lines).includes('50')]).toEqual([{ x: 0, y: 150, w: 500, h: 150 }, false])
  expect(chartSvg(lines, 'c')).toContain('clip-path')
  // Bounds fitted to the values have nothing beyond them, so no clip is set.
  expect(draw({ ...fields, kind: 'line', valAxis: {} }).clip).toBeUndefined()
})

test('years below a plot that has its place are written whole, if need be only some', () => {
  const years = Array.from({ length: 16 }, (_, at) => String(1995 + at))
  const below = (labelSizePt: number): string[] =>
    draw({
      categories: years,
      series: series(years.map(() => 1)),
      plotLayout: { x: 0.1, y: 0.1, w: 0.9, h: 0.8 },
      catAxis: { labelSizePt },
      valAxis: { hidden: true },
    }).labels.map(({ text }) => text)
  // The plot gives each year 450 / 16 ≈ 28 pixels. Four digits at 9 points, or 12 pixels, need 24
  // and fit; at 20 points they need about 53, so some years have to go, but none may be cut.
  expect(below(9)).toEqual(years)
  const some = below(20)
  expect([some.length > 4, some.every(text => years.includes(text))]).toEqual([true, true])
})

test('the numbers of a net have room below each other', () => {
  const { labels } = draw({ kind: 'radar', categories: ['a', 'b', 'c'], series: series([32, 28, 12]), defaultTextPt: 18 }, 270, 300)
  // Keeps the numbers of the rings and leaves out the letters of the categories, then sorts them
  // from top to bottom.
  const tops = labels.flatMap(({ text, y }) => (/^\d+$/.test(text) ? y : [])).toSorted((one, other) => one - other)
  expect(tops.length).toBeGreaterThan(2)
  for (const [at, top] of tops.slice(1).entries()) expect(top - tops[at]!).toBeGreaterThan(18)
})
