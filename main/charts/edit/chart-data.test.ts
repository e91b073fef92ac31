/*
 * Builds small charts as text, edits them through setChartData or applyChartEdit, and compares the
 * result with an expected text or with what readChartData and readAnyChart find in it. Many
 * expected texts are the same fixture with one replacement, so a change anywhere else makes the
 * test fail. The language is state that the tests share: those that switch it to read numbers and
 * dates set it to English at their end, and what follows relies on that.
 */
import { expect, test } from 'vitest'
import { setUiLang } from '../../../common'
import { chartProblems } from '../../../test/fakes/chart-schema'
import { readAnyChart } from '../read'
import { ChartEditError, amountIn, applyChartEdit, formatTyped, readChartData, setChartData, type ChartData } from '.'

/**
 * Spelled exactly as listChanges writes a new point, because results are compared as text.
 */
const point = (index: number, value: string | number): string => `<c:pt idx="${index}"><c:v>${value}</c:v></c:pt>`
/**
 * The format stands before the count, where formatChange inserts one. Without a format nothing is
 * written there.
 */
const cells = (kind: 'str' | 'num', reference: string, values: readonly (string | number)[], format = ''): string =>
  `<c:${kind}Ref><c:f>${reference}</c:f><c:${kind}Cache>${format && `<c:formatCode>${format}</c:formatCode>`}<c:ptCount val="${values.length}"/>` +
  `${values.map((value, index) => point(index, value)).join('')}</c:${kind}Cache></c:${kind}Ref>`
const red = '<c:spPr><a:solidFill><a:srgbClr val="C00000"/></a:solidFill><a:ln w="9"/></c:spPr>'
/**
 * Both series name the same category cells but have a value column each. `look` stands between
 * name and categories, so labels can be passed there as well as a colour.
 */
const series = (index: number, column: string, name: string, values: readonly number[], look = red): string =>
  `<c:ser><c:idx val="${index}"/><c:order val="${index}"/><c:tx>${cells('str', `S!$${column}$1`, [name])}</c:tx>${look}` +
  `<c:cat>${cells('str', 'S!$A$2:$A$3', ['Q1', 'Q2'])}</c:cat><c:val>${cells('num', `S!$${column}$2:$${column}$3`, values, '0.0')}</c:val></c:ser>`
/**
 * A plot names two neighbouring axes: 1 gives 1 and 2, 3 gives 3 and 4.
 */
const axisIds = (from: number): string => `<c:axId val="${from}"/><c:axId val="${from + 1}"/>`
/**
 * Value axes lie at the bottom here too. That does not disturb their formats, because formatOf
 * looks for c:val before it looks for places.
 */
const axis = (name: string, id: number, crossing: number): string =>
  `<c:${name}><c:axId val="${id}"/><c:scaling/><c:axPos val="b"/><c:crossAx val="${crossing}"/></c:${name}>`
const BARS = `<c:barChart><c:barDir val="col"/>${series(0, 'B', 'Fees', [10, 20])}${axisIds(1)}</c:barChart>`
const LINE = `<c:lineChart><c:grouping val="standard"/>${series(1, 'C', 'Hours', [3, 4])}${axisIds(3)}</c:lineChart>`
/**
 * The axes of the second plot come last, so combined(BARS, '') is exactly what remains once the
 * line and its axes are gone.
 */
const combined = (plots = BARS + LINE, axes = axis('catAx', 3, 4) + axis('valAx', 4, 3)): string =>
  `<c:chartSpace xmlns:c="c"><c:chart><c:plotArea>${plots}${axis('catAx', 1, 2)}${axis('valAx', 2, 1)}${axes}</c:plotArea></c:chart></c:chartSpace>`
/**
 * What combined() holds, as a table. toEqual passes over keys that are undefined, so optional ones
 * are left out.
 */
const DATA: ChartData = {
  categories: ['Q1', 'Q2'],
  series: [
    { name: 'Fees', values: [10, 20] },
    { name: 'Hours', values: [3, 4] },
  ],
}
const withFirst = (change: Partial<ChartData['series'][number]>): ChartData => ({
  ...DATA,
  series: [{ ...DATA.series[0]!, ...change }, DATA.series[1]!],
})

test('a change of the data changes its own points and no other byte', () => {
  expect(readChartData(combined())).toEqual(DATA)
  // Data that are set as they were read must give back the very same text.
  expect(setChartData(combined(), DATA)).toBe(combined())
  // Each case gives the data, the old text and the new. Q2 stands in the caches of both series,
  // hence replaceAll. A null takes its point away, while the count stays 2.
  for (const [data, old, now] of [
    [withFirst({ values: [10, 21.5] }), point(1, 20), point(1, 21.5)],
    [withFirst({ values: [null, 20] }), point(0, 10), ''],
    [withFirst({ name: 'A & B' }), point(0, 'Fees'), point(0, 'A &amp; B')],
    [{ ...DATA, categories: ['Q1', 'H2'] }, point(1, 'Q2'), point(1, 'H2')],
  ] as const)
    expect(setChartData(combined(), data)).toBe(combined().replaceAll(old, now))
})

test('shares are written in percent, on their axis as well', () => {
  // 0.125 is 12.5%, so whole percents would not do: the format expected below is '0.00%'.
  const shares = { values: [0.15, 0.125], areShares: true }
  const xml = setChartData(combined(), withFirst(shares))
  expect(readChartData(xml)).toEqual(withFirst(shares))
  expect(setChartData(xml, withFirst(shares))).toBe(xml)
  // Some programs ask only the axis.
  expect(xml.match(/<c:numFmt [^>]*>/g)).toEqual(['0.00%', '0.0'].map(code => `<c:numFmt formatCode="${code}" sourceLinked="1"/>`))
  expect(readAnyChart(xml, undefined)).toMatchObject({ series: [{ areShares: true }, {}], valAxis: { numFmt: '0.00%' } })
  // `false` says that these are shares no longer, so wantedFormat drops the percent format for the
  // typed one, or for 'General' when none was typed. With undefined, '0.00%' would stay.
  const amounts = setChartData(xml, withFirst({ values: [1500, 0.125], areShares: false, typedFormat: '#,##0 "€"' }))
  expect(readChartData(amounts)).toEqual(withFirst({ values: [1500, 0.125] }))
  expect(readAnyChart(amounts, undefined)?.valAxis?.numFmt).toBe('#,##0 "€"')
  // "150000%" would stand beside them.
  const plain = setChartData(xml, withFirst({ values: [1500, 0.125], areShares: false }))
  // The axis takes 'General' only because its '0.00%' had come from the series. Otherwise
  // withAxisFormats leaves an axis alone when its series have no more than 'General' to say.
  expect(plain.match(/<c:numFmt [^>]*>/)![0]).toBe('<c:numFmt formatCode="General" sourceLinked="1"/>')
})

test('an axis with shares and amounts is written as the amounts are, which are all that can be seen there', () => {
  // With 'General' everywhere no format is in the way of the new ones, and as columns both series
  // stand on one value axis.
  const columns = applyChartEdit(combined().replaceAll(/<c:formatCode>[^<]*/g, '<c:formatCode>General'), { chartType: 'column' })
  const axisOf = (xml: string): string | undefined => readAnyChart(xml, undefined)?.valAxis?.numFmt
  const shares = { values: [0.15, 0.12], areShares: true }
  const euros = { values: [1500, 1200], areShares: undefined, typedFormat: '#,##0 "€"' }
  // Changes are merged by position: {} leaves a series as it was read, and series without an
  // argument stay too.
  const set = (xml: string, ...series: object[]): string => {
    const data = readChartData(xml)!
    return setChartData(xml, { ...data, series: data.series.map((one, at) => ({ ...one, ...series[at] })) })
  }
  // The first series has shares and the second amounts. 1500 is larger than 0.15, so formatOf
  // takes the format of the second and marks it as not linked.
  const mixed = set(set(columns, shares), {}, euros)
  expect(axisOf(mixed)).toBe('#,##0 "€"')
  // As a combination the series part again, and the first axis has only shares to follow.
  expect(axisOf(applyChartEdit(mixed, { chartType: 'combo' }))).toBe('0%')
  expect(axisOf(set(mixed, {}, shares))).toBe('0%')
  // Whoever has chosen a format keeps it.
  const chosen = mixed.replace(/(<c:numFmt formatCode=")[^"]*/, '$10.0')
  // '0.0' is not linked and differs from what the series gave the axis before, so withAxisFormats
  // does not count the axis as following.
  expect(axisOf(set(chosen, {}, shares))).toBe('0.0')
})

test('amounts are written as they were typed, where their series has no format yet', () => {
  // In Portuguese the point groups digits and the comma begins the decimals: '2.300' is 2300 here,
  // but 2.3 in English.
  setUiLang('pt')
  // Types one amount into the first cell, as a user would: number and format both come from the
  // same text. The 7 beside it is whole, so it asks for no decimals.
  const typed = (xml: string, text: string): string => {
    const data = readChartData(xml)!
    const first = { ...data.series[0]!, values: [amountIn(text)!, 7], typedFormat: formatTyped(text) }
    return setChartData(xml, { ...data, series: data.series.with(0, first) })
  }
  const plain = combined().replaceAll('>0.0<', '>General<')
  // '950,75' has no groups and no currency, so formatTyped finds nothing and 'General' stays in
  // spite of the cents.
  for (const [text, format] of [
    ['1.250,50 €', '#,##0.00 "€"'],
    ['R$ 2.300', '"R$"#,##0'],
    ['2.300', '#,##0'],
    ['950,75', 'General'],
  ] as const) {
    expect(typed(plain, text), text).toContain(`<c:formatCode>${format}</c:formatCode>`)
  }
  const whole = typed(plain, '2.300 €')
  expect(readAnyChart(whole, undefined)!.valAxis!.numFmt).toBe('#,##0 "€"')
  // Cents that come later are seen, and a format of somebody else stays.
  expect(typed(whole, '950,75')).toContain('<c:formatCode>#,##0.00 "€"</c:formatCode>')
  // The series has '0.0' already. A format without money is not replaced by a typed one.
  expect(typed(combined(), '2.300 €')).not.toContain('€')
  // But dollars do not become euros by their number alone.
  for (const dollars of ['"$"#,##0', '[$$-409]#,##0', '\\$#,##0']) {
    // The replacement is a function because a replacement string would turn $$ into a single $ and
    // spoil the second format.
    const other = typed(
      combined().replaceAll('>0.0<', () => `>${dollars}<`),
      '2.300 €',
    )
    expect(readAnyChart(other, undefined)!.valAxis!.numFmt, dollars).toBe('#,##0 "€"')
  }
  // Both formats write euros, though differently, so the one that was there stays.
  expect(typed(combined().replaceAll('>0.0<', '>[$€-816] #,##0.0<'), '2.300 €')).toContain('[$€-816] #,##0.0<')
  setUiLang('en')
})

test('a series keeps categories of its own, however many it has', () => {
  // One category only, from a cell of its own, while the table shows the two of the first series.
  const own = `<c:cat>${cells('str', 'S!$E$2', ['H1'])}</c:cat>`
  const xml = combined(BARS + LINE.replace(/<c:cat>.*?<\/c:cat>/, own))
  const edited = (...categories: string[]): string => setChartData(xml, { ...DATA, categories })
  expect(edited('Q1', 'Q2')).toBe(xml)
  // Row 0 changed, so both lists take '2026' there. Row 1 did not, so the shorter list does not
  // grow.
  expect(edited('2026', 'Q2')).toBe(xml.replace(point(0, 'Q1'), point(0, '2026')).replace(point(0, 'H1'), point(0, '2026')))
  // With another number of rows each series takes all categories of the table, hence two.
  expect(edited('Q1', 'Q2', 'Q3').match(/<c:v>Q3/g)).toHaveLength(2)
})

test('rows and series come and go with the cells that they name', () => {
  const longer: ChartData = {
    categories: [...DATA.categories, 'Q3'],
    series: DATA.series.map(one => ({ ...one, values: [...one.values, 5] })),
  }
  const grown = setChartData(combined(), longer)
  expect(readChartData(grown)).toEqual(longer)
  // References grow along with the caches, those of the shared categories once in each series.
  expect(grown.match(/S!\$\w\$2:\$\w\$4/g)).toEqual(['S!$A$2:$A$4', 'S!$B$2:$B$4', 'S!$A$2:$A$4', 'S!$C$2:$C$4'])
  // Shrinking must undo growth to the byte: points, counts and references.
  expect(setChartData(grown, DATA)).toBe(combined())

  const wider = { ...DATA, series: [...DATA.series, { name: 'Costs', values: [7, 8] }] }
  const added = setChartData(combined(), wider)
  expect(readChartData(added)).toEqual(wider)
  // The order of elements matters in a series, and reading the data back would not notice a wrong
  // one.
  expect(chartProblems(added)).toEqual([])
  // The others keep their colour, and the new one gets that of its number.
  expect(added.match(/C00000/g)).toHaveLength(2)
  // A, B and C are taken by the categories and the two series, so D is the next column.
  expect(added).toContain('<c:f>S!$D$2:$D$3</c:f>')
  expect(setChartData(added, DATA)).toBe(combined())
  // With its last series a plot goes, and so do the axes that nobody else stands on.
  expect(setChartData(combined(), { ...DATA, series: DATA.series.slice(0, 1) })).toBe(combined(BARS, ''))
})

test('dates stay dates, and become words beside one', () => {
  // 46023 is 1 January 2026, and 46054 is 31 days later.
  const dates = `<c:cat>${cells('num', 'S!$A$2:$A$3', [46_023, 46_054], 'dd/mm/yyyy')}</c:cat>`
  const xml = combined().replaceAll(/<c:cat>.*?<\/c:cat>/g, dates)
  expect(readChartData(xml)!.categories).toEqual(['01/01/2026', '01/02/2026'])
  const edited = setChartData(xml, { ...DATA, categories: ['01/01/2026', '15/02/2026'] })
  expect(edited).toBe(xml.replaceAll('46054', '46068'))
  // 'later' is neither date nor number, so categoryChanges writes both lists anew as words, with
  // the dates as they were shown.
  const words = setChartData(xml, { ...DATA, categories: ['01/01/2026', 'later'] })
  expect(words.match(/<c:cat><c:strRef>/g)).toHaveLength(2)
  expect(readChartData(words)!.categories).toEqual(['01/01/2026', 'later'])
})

test('a date is read as the others stand there, else as the user writes it', () => {
  // The format decides first: '3/4/26' under 'm/d/yy' is 4 March even in Portuguese. '15/03/2026'
  // cannot have its month first, so there the day leads. Under 'm/d/yyyy' the language decides,
  // and '3/4/2026' is 3 April in Portuguese but 4 March in English.
  for (const [lang, format, texts] of [
    ['pt', 'm/d/yy', { '3/4/26': '2026-03-04', '15/03/2026': '2026-03-15', '2/20/69': '1969-02-20', '2026-03-15': '2026-03-15' }],
    // Workbooks call the reader's own short date so.
    ['pt', 'm/d/yyyy', { '3/4/2026': '2026-04-03', '3.4.26': '2026-04-03' }],
    ['en', 'm/d/yyyy', { '3/4/2026': '2026-03-04', '15/3/2026': '2026-03-15' }],
    ['pt', 'mmm-yy', { 'fev/26': '2026-02-01', 'março de 2026': '2026-03-01', '01/02/2026': '2026-02-01', 'Apr-26': '2026-04-01' }],
    ['pt', 'yyyy', { 2027: '2027-01-01' }],
  ] as const) {
    setUiLang(lang)
    const dates = `<c:cat>${cells('num', 'S!$A$2:$A$3', [46_023, 46_054], format)}</c:cat>`
    const xml = combined().replaceAll(/<c:cat>.*?<\/c:cat>/g, dates)
    // The first date goes back as it was shown, so only the second may change.
    const [first] = readChartData(xml)!.categories
    for (const [typed, day] of Object.entries(texts)) {
      // Dates without a time are parsed as UTC, so the division gives whole days. 2026-03-04 is
      // day 20516 since 1970, and with 25569 its serial is 46085.
      const serial = Date.parse(day) / 86_400_000 + 25_569
      const edited = setChartData(xml, { ...DATA, categories: [first!, typed] })
      expect(edited, `${lang} ${format} ${typed}`).toBe(xml.replaceAll('46054', String(serial)))
    }
  }
  setUiLang('en')
})

test('bubbles, and points that each series places for itself, have columns of their own', () => {
  const list = (name: string, column: string, ...values: number[]): string =>
    `<c:${name}><c:numRef><c:f>S!$${column}$2:$${column}$3</c:f><c:numCache><c:ptCount val="2"/>${values.map((value, at) => `<c:pt idx="${at}"><c:v>${value}</c:v></c:pt>`).join('')}</c:numCache></c:numRef></c:${name}>`
  // The name stands in the chart itself, without a cell, so no reference belongs to it.
  const one = (index: number, name: string, x: string, y: string, sizes = ''): string =>
    `<c:ser><c:idx val="${index}"/><c:order val="${index}"/><c:tx><c:v>${name}</c:v></c:tx>${x}${y}${sizes}</c:ser>`
  const chart = (plot: string, ...series: string[]): string =>
    `<c:chartSpace><c:chart><c:plotArea><c:${plot}>${series.join('')}</c:${plot}></c:plotArea></c:chart></c:chartSpace>`

  const bubbles = chart('bubbleChart', one(0, 'Fees', list('xVal', 'A', 1, 2), list('yVal', 'B', 3, 4), list('bubbleSize', 'C', 5, 6)))
  const data = readChartData(bubbles)!
  // The x values become the categories, and the sizes a column after the one that they belong to.
  expect(data).toEqual({
    categories: ['1', '2'],
    arePlaces: true,
    series: [
      { name: 'Fees', values: [3, 4] },
      { name: 'Fees ⌀', values: [5, 6] },
    ],
  })
  expect(setChartData(bubbles, { ...data, series: data.series.with(1, { name: 'Fees ⌀', values: [5, 9] }) })).toBe(
    bubbles.replace('<c:v>6</c:v>', '<c:v>9</c:v>'),
  )
  // 'Tax' comes without a column of sizes, and its bubbles all get 1.
  const more = setChartData(bubbles, { ...data, series: [...data.series, { name: 'Tax', values: [7, 8] }] })
  expect(readChartData(more)!.series.slice(2)).toEqual([
    { name: 'Tax', values: [7, 8] },
    { name: 'Tax ⌀', values: [1, 1] },
  ])
  // The new series shares the places in A with the first. Its values and sizes take D and E, the
  // next free columns.
  expect(Array.from(more.matchAll(/<c:f>S!\$(\w)/g), ([, column]) => column).join('')).toBe('ABCADE')

  // The places differ in the second point, 2 and 5, so one column of categories cannot serve both
  // series.
  const apart = chart(
    'scatterChart',
    one(0, 'A', list('xVal', 'A', 1, 2), list('yVal', 'B', 3, 4)),
    one(1, 'B', list('xVal', 'C', 1, 5), list('yVal', 'D', 5, 6)),
  )
  const table = readChartData(apart)!
  expect(table.series.map(({ name }) => name)).toEqual(['A x', 'A', 'B x', 'B'])
  expect(setChartData(apart, table)).toBe(apart)
  // A series goes with all that it has.
  expect(readChartData(setChartData(apart, { ...table, series: table.series.toSpliced(1, 1) }))!.series).toEqual([
    { name: 'B', values: [5, 6] },
  ])
  // No series are found in a chart of the newer kind, so there is no table to change.
  expect(() => setChartData('<cx:chartSpace/>', DATA)).toThrow(ChartEditError)
})

test('points beside columns keep their places when the data change', () => {
  // These points stand on the axes of the columns, with places 7 and 8 and no name.
  const points = `<c:scatterChart><c:ser><c:idx val="1"/><c:order val="1"/><c:xVal>${cells('num', 'S!$D$2:$D$3', [7, 8])}</c:xVal><c:yVal>${cells('num', 'S!$C$2:$C$3', [3, 4])}</c:yVal></c:ser>${axisIds(1)}</c:scatterChart>`
  const chart = combined(BARS + points, '')
  const data = readChartData(chart)!
  expect(data).toEqual({ ...DATA, series: [DATA.series[0], { name: '', values: [3, 4] }] })
  const changed = { ...data, categories: ['Q1', 'H2'], series: [data.series[0]!, { name: '', values: [3, 5] }] }
  // The new category goes to the columns alone: 7 and 8 must not be overwritten by words.
  expect(setChartData(chart, changed)).toBe(chart.replace(point(1, 'Q2'), point(1, 'H2')).replace(point(1, 4), point(1, 5)))
})

test('labels follow what is chosen for the chart, also those of a series and its points, which are what is seen', () => {
  const labelled = (settings: string): string => `<c:txPr/>${settings}`
  const share = '<c:showVal val="0"/><c:showCatName val="0"/><c:showPercent val="1"/>'
  const own = [0, 1].map(index => `<c:dLbl><c:idx val="${index}"/>${labelled(share)}</c:dLbl>`).join('')
  // The series asks for category names, but each point has a label that asks for percentages. The
  // points win, as the first expectation shows.
  const slices = series(0, 'B', 'Fees', [10, 20], `<c:dLbls>${own}<c:showCatName val="1"/></c:dLbls>`)
  const pie = `<c:chartSpace xmlns:c="c"><c:chart><c:plotArea><c:pieChart>${slices}</c:pieChart></c:plotArea></c:chart></c:chartSpace>`
  const shown = (xml: string) => {
    const { dataLabelsPct, dataLabelCatName, series } = readAnyChart(xml, undefined)!
    return [series[0]!.dataLabels, dataLabelsPct, dataLabelCatName]
  }
  expect(shown(pie)).toEqual([true, true, undefined])
  expect(applyChartEdit(pie, { dataLabels: 'none' })).not.toContain('dLbl')
  const values = applyChartEdit(pie, { dataLabels: 'value' })
  expect(shown(values)).toEqual([true, undefined, undefined])
  // The labels of the points are gone, and their text properties now stand with the series, which
  // had none.
  expect(values).toContain('<c:dLbls><c:txPr/>')

  // The third slice gets a label like those of the others. Without one it would show the category
  // name that the series asks for.
  const longer = setChartData(pie, { categories: ['Q1', 'Q2', 'Q3'], series: [{ name: 'Fees', values: [10, 20, 30] }] })
  expect(longer).toContain(`<c:dLbl><c:idx val="2"/>${labelled(share)}</c:dLbl>`)
  expect(shown(longer)).toEqual([true, true, undefined])
})
