/*
 * Charts come from two places here: buildChartXml makes whole ones, and small pieces of XML are
 * written by hand where the exact result matters. They go through applyChartEdit, which hands back
 * new text, and that text is checked by the schema, compared with expected text, searched by
 * pattern, or read again with readChartData. Nothing is shared between the tests but the chart
 * builder and two constant lists, so they can run in any order. A new kind of change belongs in
 * the list of changes, with the chart types that refuse it, and then runs against every chart
 * type.
 */
import { expect, test } from 'vitest'
import { ChartEditError, applyChartEdit, readChartData, type ChartEdit } from '.'
import { chartProblems } from '../../../test/fakes/chart-schema'
import { CHART_TYPES, EDITABLE_TYPES } from '../kinds'
import { buildChartXml, type NewChart } from '../write'

/**
 * The rest is spread last, so a list of series given there replaces both of these and is not
 * merged with them. The two differ on purpose of coverage: A carries cell references and
 * categories, B has bare values and no categories, so both ways of storing data pass through each
 * edit.
 */
const chart = (chartType: NewChart['chartType'], rest: Partial<NewChart> = {}): string =>
  buildChartXml({
    chartType,
    title: 'T',
    series: [
      { name: 'A', categories: ['1', '2'], values: [3, 4], valuesRef: 'S!$B$1:$B$2', categoriesRef: 'S!$A$1:$A$2' },
      { name: 'B', categories: [], values: [5, 6] },
    ],
    ...rest,
  })
/**
 * These serve both as starting positions in the first test and as changes in the list below. They
 * must stand above that list, which reads them as soon as the module loads.
 */
const PLACES = ['center', 'inside-end', 'outside-end'] as const

/** Everything a user can change, each with the types of chart that refuse it. */
const CHANGES: [change: ChartEdit, refused: string][] = [
  [{ title: 'New' }, ''],
  ...(['none', 'right'] as const).map((legend): [ChartEdit, string] => [{ legend }, '']),
  ...EDITABLE_TYPES.map((chartType): [ChartEdit, string] => [{ chartType }, 'scatter radar']),
  ...PLACES.map((dataLabelPosition): [ChartEdit, string] => [{ dataLabelPosition, dataLabelFormat: '0.0' }, '']),
  [{ dataLabels: 'category-percent' }, ''],
  [{ axisTitles: { category: 'X', value: 'Y' } }, 'pie doughnut'],
  ...(['clustered', 'stacked', 'percentStacked'] as const).map((grouping): [ChartEdit, string] => [
    { grouping },
    'pie doughnut scatter radar',
  ]),
  [{ gridlines: true }, 'pie doughnut'],
  [{ showsHidden: true }, ''],
  [{ valueAxis: { min: -1.5, max: null } }, 'pie doughnut'],
  [{ gapWidthPct: 40 }, 'line area pie doughnut scatter radar'],
  [{ holeSizePct: 40 }, 'column bar line area pie scatter radar combo'],
  [{ explosionPct: 40 }, 'column bar line area scatter radar combo'],
  [{ pointExplosions: { 7: 10, 1: 20 } }, 'column bar line area scatter radar combo'],
  [{ seriesColors: { 1: '#a0b0c0' }, pointColors: { 0: { 10: '#000000', 9: '#ffffff' } } }, ''],
  [{ seriesSet: [{ name: 'N', values: [1, 2], categories: ['x', 'y', 'z'], color: '#123456' }] }, 'combo'],
  [{ series: [{ index: 1, name: 'N', values: [], categories: ['x'] }] }, ''],
]

// The cases multiply: each chart type is built six times, from two groupings and three label
// positions, and each of these six meets the whole list of changes.
test('every chart and every change of one is what strict readers accept', () => {
  for (const type of CHART_TYPES) {
    // An edit cannot ask for "standard", since its type leaves that out, so the starting chart is
    // the one way to have it here.
    for (const grouping of ['standard', 'stacked'] as const) {
      for (const dataLabelPosition of PLACES) {
        // Pies and doughnuts get axis titles and bounds as well. Building must put up with what
        // does not fit the type, while the same wishes sent as an edit are refused.
        const xml = chart(type, {
          grouping,
          dataLabelPosition,
          gridlines: true,
          axisTitles: { category: 'X', value: 'Y' },
          valueAxis: { min: 1, max: 2 },
        })
        // The untouched chart is checked first, so that a problem found further down comes from
        // the change and not from the start.
        expect(chartProblems(xml), `${type} ${grouping}`).toEqual([])
        // Each change is applied to the same starting text, not to the result of the one before,
        // so the order of the list does not matter.
        for (const [change, refused] of CHANGES) {
          const name = `${type} ${grouping} ${dataLabelPosition} ${JSON.stringify(change)}`
          // The refused types are split into words, because a plain text search would also find a
          // type's name inside a longer one. The refusing call sits in a function so that expect
          // can catch it, and it must throw a ChartEditError; another kind of error fails the
          // test. An accepted change is called directly, so a throw there fails it too.
          if (refused.split(' ').includes(type)) expect(() => applyChartEdit(xml, change), name).toThrow(ChartEditError)
          else expect(chartProblems(applyChartEdit(xml, change)), name).toEqual([])
        }
      }
    }
  }
})

test('a change writes what it says and nothing else', () => {
  // No namespaces are declared in these pieces, so edits have to work with the bare "c:" and "a:"
  // prefixes.
  const part = (content: string): string => `<?xml version="1.0"?>\n<c:chartSpace><c:chart>${content}</c:chart></c:chartSpace>`
  const plots = (content: string): string => part(`<c:autoTitleDeleted val="0"/><c:plotArea>${content}</c:plotArea>`)
  // Both numbers follow the index, which is 0 unless given. That is why a replaced set of series,
  // where 4 and 7 stood before, is expected to start again at 0.
  const series = (content: string, index = 0): string => `<c:ser><c:idx val="${index}"/><c:order val="${index}"/>${content}</c:ser>`
  const pie = (content: string): string => plots(`<c:pieChart>${content}</c:pieChart>`)
  const bars = (content: string): string => plots(`<c:barChart>${content}</c:barChart>`)
  // The same frame serves before and after, so a case shows just the runs that differ. The title
  // made from c:txPr is spelled out in its own case because its body has no a:lstStyle.
  const title = (run: string): string =>
    `<c:title><c:tx><c:rich><a:bodyPr/><a:lstStyle/><a:p>${run}</a:p></c:rich></c:tx><c:overlay val="0"/></c:title>`
  // The kind names both the reference and its cache: "num" gives c:numRef around c:numCache, "str"
  // gives c:strRef around c:strCache.
  const cells = (kind: string, data: string, reference: string): string =>
    `<c:${kind}Ref><c:f>${reference}</c:f><c:${kind}Cache>${data}</c:${kind}Cache></c:${kind}Ref>`
  // The count and the positions come from the arguments: points(0, 5, 2) writes a count of 3 and
  // the positions 0, 1 and 2. Values are not escaped.
  const points = (...values: (string | number)[]): string =>
    `<c:ptCount val="${values.length}"/>${values.map((value, index) => `<c:pt idx="${index}"><c:v>${value}</c:v></c:pt>`).join('')}`
  // Expected colours are passed in capitals, since edits write "#00aaff" as 00AAFF.
  const fill = (color: string): string => `<a:solidFill><a:srgbClr val="${color}"/></a:solidFill>`
  const axes = '<c:axId val="1"/><c:axId val="2"/>'
  // The column series has index 0 and the points have index 1, so a change to series 1 must be
  // found in the second plot: series are counted across plots.
  const scatter = (content: string): string =>
    plots(`<c:barChart>${series('<c:val/>')}</c:barChart><c:scatterChart>${series(content, 1)}</c:scatterChart>`)

  // Results are compared as exact text, so the order of elements counts as much as their values.
  // Some numbers to know: stacking writes an overlap of 100 and clustering one of -27; the last
  // two digits of "#11223300" become an alpha of 0; a new set with two values keeps two of its
  // three categories. On the scatter plot the categories "a" and "5" become 0 and 5, as a word
  // gives way to its position counted from 0 and a number stays.
  for (const [before, change, after] of [
    // The first run of a title keeps its look; a title out of a cell becomes a plain one.
    [
      part(
        title('<a:r><a:rPr b="1"/><a:t>A</a:t></a:r><a:r><a:t/></a:r><a:r><a:t>C</a:t></a:r>') +
          '<c:autoTitleDeleted val="1"/><c:plotArea/>',
      ),
      { title: 'N<' },
      part(
        title('<a:r><a:rPr b="1"/><a:t>N&lt;</a:t></a:r><a:r><a:t></a:t></a:r><a:r><a:t></a:t></a:r>') +
          '<c:autoTitleDeleted val="0"/><c:plotArea/>',
      ),
    ],
    [
      part('<c:title><c:tx><c:strRef/></c:tx></c:title><c:plotArea/>'),
      { title: 'N' },
      part(`${title('<a:r><a:t>N</a:t></a:r>')}<c:autoTitleDeleted val="0"/><c:plotArea/>`),
    ],
    // Labels leave places that the plot loses, and may take those that the same change brings.
    [
      bars(
        `<c:grouping val="clustered"/>${series('<c:dLbls><c:dLblPos val="outEnd"/></c:dLbls>')}<c:dLbls><c:dLblPos val="ctr"/></c:dLbls>${axes}`,
      ),
      { grouping: 'stacked' },
      bars(
        `<c:grouping val="stacked"/>${series('<c:dLbls></c:dLbls>')}<c:dLbls><c:dLblPos val="ctr"/></c:dLbls><c:overlap val="100"/>${axes}`,
      ),
    ],
    [
      bars(
        `<c:grouping val="stacked"/>${series('')}<c:dLbls><c:dLbl><c:idx val="0"/><c:numFmt formatCode="0"/></c:dLbl><c:showVal val="1"/></c:dLbls><c:overlap val="100"/>`,
      ),
      { grouping: 'clustered', dataLabelPosition: 'outside-end', dataLabelFormat: '"a"' },
      bars(
        `<c:grouping val="clustered"/>${series('')}<c:dLbls><c:dLbl><c:idx val="0"/><c:numFmt formatCode="0"/></c:dLbl>` +
          '<c:numFmt formatCode="&quot;a&quot;" sourceLinked="0"/><c:dLblPos val="outEnd"/><c:showVal val="1"/></c:dLbls><c:overlap val="-27"/>',
      ),
    ],
    // Points without lines between them get none with their new colour, which their markers show.
    [
      scatter(
        `<c:spPr><a:ln w="9"><a:noFill/></a:ln></c:spPr><c:marker><c:spPr>${fill('111111')}<a:ln w="9">${fill('111111')}</a:ln></c:spPr></c:marker>`,
      ),
      { seriesColors: { 1: '#00aaff' } },
      scatter(
        `<c:spPr>${fill('00AAFF')}<a:ln w="9"><a:noFill/></a:ln></c:spPr><c:marker><c:spPr>${fill('00AAFF')}<a:ln w="9">${fill('00AAFF')}</a:ln></c:spPr></c:marker>`,
      ),
    ],
    [
      pie(series('<c:val/>')),
      { pointColors: { 0: { 0: '#11223300' } } },
      pie(
        series(
          '<c:dPt><c:idx val="0"/><c:bubble3D val="0"/><c:spPr><a:solidFill><a:srgbClr val="112233"><a:alpha val="0"/></a:srgbClr></a:solidFill></c:spPr></c:dPt><c:val/>',
        ),
      ),
    ],
    // Points stay in order, and a new fill leaves the line.
    [
      pie(
        series(
          '<c:dPt><c:idx val="0"/></c:dPt><c:dPt><c:idx val="5"/><c:spPr><a:gradFill/><a:ln><a:noFill/></a:ln></c:spPr></c:dPt><c:val/>',
        ),
      ),
      { pointExplosions: { 2: 30 }, pointColors: { 0: { 5: '#00aaff' } }, explosionPct: 5 },
      pie(
        series(
          '<c:explosion val="5"/><c:dPt><c:idx val="0"/></c:dPt><c:dPt><c:idx val="2"/><c:bubble3D val="0"/><c:explosion val="30"/></c:dPt>' +
            `<c:dPt><c:idx val="5"/><c:spPr>${fill('00AAFF')}<a:ln><a:noFill/></a:ln></c:spPr></c:dPt><c:val/>`,
        ),
      ),
    ],
    // A column chart that becomes a line chart loses what only columns have.
    [
      plots(
        `<c:barChart><c:barDir val="col"/><c:grouping val="clustered"/>${series('<c:invertIfNegative val="0"/><c:dPt><c:idx val="1"/><c:invertIfNegative val="0"/></c:dPt><c:val/>')}` +
          `<c:dLbls><c:dLblPos val="ctr"/><c:showVal val="1"/></c:dLbls><c:gapWidth val="9"/>${axes}</c:barChart><c:catAx><c:axId val="1"/></c:catAx>`,
      ),
      { chartType: 'line' },
      plots(
        `<c:lineChart><c:grouping val="standard"/><c:varyColors val="0"/>${series('<c:marker><c:symbol val="none"/></c:marker><c:dPt><c:idx val="1"/></c:dPt><c:val/><c:smooth val="0"/>')}` +
          `<c:dLbls><c:dLblPos val="t"/><c:showVal val="1"/></c:dLbls><c:marker val="1"/>${axes}</c:lineChart><c:catAx><c:axId val="1"/></c:catAx>`,
      ),
    ],
    // What filled the columns colours the lines, and the other way round.
    [
      bars(
        `${series(`<c:spPr>${fill('00AA00')}<a:ln w="9"><a:noFill/></a:ln><a:effectLst/></c:spPr><c:dLbls><c:spPr>${fill('FFFFFF')}</c:spPr></c:dLbls>`)}${axes}`,
      ),
      { chartType: 'line' },
      plots(
        `<c:lineChart><c:grouping val="standard"/><c:varyColors val="0"/>${series(
          `<c:spPr><a:ln w="28575" cap="rnd">${fill('00AA00')}<a:round/></a:ln><a:effectLst/></c:spPr><c:marker><c:symbol val="none"/></c:marker>` +
            `<c:dLbls><c:spPr>${fill('FFFFFF')}</c:spPr></c:dLbls><c:smooth val="0"/>`,
        )}<c:marker val="1"/>${axes}</c:lineChart>`,
      ),
    ],
    [
      plots(
        `<c:lineChart>${series(`<c:spPr><a:ln w="28575">${fill('00AA00')}</a:ln></c:spPr><c:marker><c:spPr>${fill('FFFFFF')}</c:spPr></c:marker>`)}${axes}</c:lineChart>`,
      ),
      { chartType: 'area' },
      plots(
        `<c:areaChart><c:grouping val="standard"/><c:varyColors val="0"/>${series(`<c:spPr>${fill('00AA00')}</c:spPr>`)}${axes}</c:areaChart>`,
      ),
    ],
    // A new colour leaves a line as wide as it was.
    [
      plots(`<c:lineChart>${series(`<c:spPr><a:ln w="9">${fill('00AA00')}<a:prstDash val="dot"/></a:ln></c:spPr>`)}</c:lineChart>`),
      { seriesColors: { 0: '#112233' } },
      plots(
        `<c:lineChart>${series(`<c:spPr>${fill('112233')}<a:ln w="9">${fill('112233')}<a:prstDash val="dot"/></a:ln></c:spPr>`)}</c:lineChart>`,
      ),
    ],
    // A title that nobody had typed looks as before.
    [
      part(
        '<c:title><c:overlay val="0"/><c:txPr><a:bodyPr/><a:p><a:pPr><a:defRPr b="0"/></a:pPr><a:endParaRPr/></a:p></c:txPr></c:title><c:plotArea/>',
      ),
      { title: 'N' },
      part(
        '<c:title><c:tx><c:rich><a:bodyPr/><a:p><a:pPr><a:defRPr b="0"/></a:pPr><a:r><a:t>N</a:t></a:r></a:p></c:rich></c:tx><c:overlay val="0"/></c:title>' +
          '<c:autoTitleDeleted val="0"/><c:plotArea/>',
      ),
    ],
    [
      bars(`<c:barDir val="col"/><c:gapWidth val="9"/>${axes}`),
      { chartType: 'bar' },
      bars(`<c:barDir val="bar"/><c:gapWidth val="9"/>${axes}`),
    ],
    // Hidden series lie in the extension.
    [
      bars(`<c:varyColors val="0"/>${series('', 4)}${series('', 7)}<c:gapWidth val="9"/>${axes}<c:extLst/>`),
      { seriesSet: [{ name: 'N', values: [1, 2], categories: ['a', 'b', 'c'], categoriesRef: 'S!A1:A3' }] },
      bars(
        `<c:varyColors val="0"/>${series(`<c:tx><c:v>N</c:v></c:tx><c:cat>${cells('str', points('a', 'b'), 'S!A1:A3')}</c:cat><c:val><c:numLit>${points(1, 2)}</c:numLit></c:val>`)}` +
          `<c:gapWidth val="9"/>${axes}`,
      ),
    ],
    // Values without names go on being counted.
    [
      bars(series('<c:val/>')),
      { series: [{ index: 0, categories: ['', ''], values: [1, 2] }] },
      bars(series(`<c:val><c:numLit><c:formatCode>General</c:formatCode>${points(1, 2)}</c:numLit></c:val>`)),
    ],
    // Dates among the categories stay dates, and values their format.
    [
      bars(
        series(
          `<c:cat>${cells('num', '<c:formatCode>d/m</c:formatCode>', 'A')}</c:cat><c:val>${cells('num', '<c:formatCode>0&amp;</c:formatCode>', 'B')}</c:val>`,
        ),
      ),
      { series: [{ index: 0, categories: ['5', ' 6 '], categoriesRef: 'C', values: [0.5] }] },
      bars(
        series(
          `<c:cat>${cells('num', `<c:formatCode>d/m</c:formatCode>${points(5, 6)}`, 'C')}</c:cat>` +
            `<c:val><c:numLit><c:formatCode>0&amp;</c:formatCode>${points(0.5)}</c:numLit></c:val>`,
        ),
      ),
    ],
    // Beside columns, too, a series of points has places of its own.
    [
      scatter('<c:yVal/>'),
      {
        series: [
          { index: 1, categories: ['a', '5', ''], name: 'N' },
          { index: 0, name: 'M' },
        ],
      },
      plots(
        `<c:barChart>${series('<c:tx><c:v>M</c:v></c:tx><c:val/>')}</c:barChart><c:scatterChart>` +
          `${series(`<c:tx><c:v>N</c:v></c:tx><c:xVal><c:numLit><c:formatCode>General</c:formatCode>${points(0, 5, 2)}</c:numLit></c:xVal><c:yVal/>`, 1)}</c:scatterChart>`,
      ),
    ],
  ] as [string, ChartEdit, string][])
    expect(applyChartEdit(before, change), JSON.stringify(change)).toBe(after)
})

test('a new chart shows what was asked for', () => {
  // Gives what the first group of the pattern caught, in document order, and an empty list when
  // nothing matches. Patterns need the g flag, or matchAll throws.
  const shown = (type: NewChart['chartType'], rest: Partial<NewChart>, pattern: RegExp): string[] =>
    Array.from(chart(type, rest).matchAll(pattern), ([, found]) => found!)
  const one = { name: 'A', categories: ['1', '', '3'], values: [1, 2, 3], categoriesRef: 'S!A1:A3' }
  // One series needs no legend on columns, but a pie keeps one, as it names slices. In the pie
  // with three values, "#abcdef" takes the place of the second slice's colour, and the pull on
  // slice 5, which does not exist, adds no colour. A number format alone switches value labels on,
  // unless labels are "none". On the last scatter chart a single word moves every point: "a", "2",
  // "3" are placed at 0, 1, 2 and written as literal numbers without the reference.
  for (const [type, rest, pattern, found] of [
    ['column', {}, /<c:legendPos val="(\w)"/g, ['b']],
    ['column', { series: [one] }, /<c:legendPos val="(\w)"/g, []],
    ['pie', { series: [one] }, /<c:legendPos val="(\w)"/g, ['b']],
    [
      'pie',
      { series: [{ ...one, pointColors: { 1: '#abcdef' }, pointExplosions: { 5: 9 } }] },
      /srgbClr val="(\w+)"/g,
      ['4472C4', 'ABCDEF', 'A5A5A5'],
    ],
    ['line', { grouping: 'clustered' }, /<c:grouping val="(\w+)"/g, ['standard']],
    ['combo', { grouping: 'stacked' }, /<c:(?:grouping|crosses) val="(\w+)"/g, ['clustered', 'standard', 'max']],
    ['column', { dataLabelFormat: '0' }, /<c:show(\w+) val="1"/g, ['Val']],
    ['column', { dataLabelFormat: '0', dataLabels: 'none' }, /(dLbls)/g, []],
    ['scatter', { series: [one] }, /<c:xVal>(.*)<\/c:xVal>/g, [expect.stringMatching(/S!A1:A3.*>1<.*>0<.*>3</)]],
    [
      'scatter',
      { series: [{ ...one, categories: ['a', '2', '3'] }] },
      /<c:xVal>(.*)<\/c:xVal>/g,
      [expect.stringMatching(/^<c:numLit>.*>0<.*>1<.*>2</)],
    ],
  ] as [NewChart['chartType'], Partial<NewChart>, RegExp, unknown[]][])
    expect(shown(type, rest, pattern), `${type} ${JSON.stringify(rest)}`).toEqual(found)
})

// Both axes of a scatter chart are c:valAx, so the element's name cannot tell which one the values
// belong to; the position does.
test('on a scatter chart, what is said of the values goes to the axis that stands upright', () => {
  const titles = applyChartEdit(chart('scatter'), {
    axisTitles: { category: 'Hours', value: 'Fees' },
    valueAxis: { max: 9 },
    gridlines: true,
  })
  // The match is lazy, as a greedy one would run from the first axis to the end of the second and
  // return them as one.
  const axes = Array.from(titles.matchAll(/<c:valAx>.*?<\/c:valAx>/g), ([axis]) => axis)
  // Reduces an axis to its position, title, upper bound and gridlines, with undefined for what it
  // lacks. The bound's pattern takes a single digit, which suits the 9 above.
  const shown = axes.map(axis =>
    [/<c:axPos val="(.)"/, /<a:t>(\w+)/, /<c:max val="(\d)"/, /<(c:majorGridlines)/].map(one => one.exec(axis)?.[1]),
  )
  expect(shown).toEqual([
    ['b', 'Hours', undefined, undefined],
    ['l', 'Fees', '9', 'c:majorGridlines'],
  ])
})

test('columns and a line become each other kind and come back, with their data and colours', () => {
  // Labels are added by an edit and the axis title while building, so the conversions below start
  // from a chart that has both.
  const combined = applyChartEdit(chart('combo', { axisTitles: { value: 'Fees' } }), { dataLabels: 'value' })
  for (const chartType of ['column', 'line', 'area', 'bar'] as const) {
    // Each type starts from the combined chart again, so losses in one round cannot hide in the
    // next.
    const plain = applyChartEdit(combined, { chartType })
    expect(plain.match(/<c:\w+Chart>/g), chartType).toHaveLength(1)
    // One pair of axes may stay. The combined chart has a further value axis, which has to go
    // along with the plot that used it.
    expect(plain.match(/<c:(?:cat|val)Ax>/g)).toHaveLength(2)
    const again = applyChartEdit(plain, { chartType: 'combo' })
    // The data is compared at both stages, so a loss on the way out is told apart from one on the
    // way back.
    for (const xml of [plain, again]) expect(readChartData(xml)).toEqual(readChartData(combined))
    // Labels are held by each plot, so after the split the columns and the line must both have
    // them.
    expect(again.match(/<c:dLbls>/g)).toHaveLength(2)
    expect(again.match(/srgbClr val="\w+"/g)).toEqual(combined.match(/srgbClr val="\w+"/g))
  }
})

test('a change that the chart has no place for says so', () => {
  // These charts have no c:chart element and no series, just plots with one axis number each. So a
  // title has nowhere to go, while other changes get as far as the plots and fail there.
  const plots = (...names: string[]): string =>
    `<c:chartSpace><c:plotArea>${names.map(name => `<c:${name}><c:axId val="1"/></c:${name}>`).join('')}</c:plotArea></c:chartSpace>`
  const seriesSet = [{ name: '', values: [] }]
  // Given an error object, toThrow compares its message, so the wording is fixed here. Which check
  // comes first shows as well: columns with a line pass as a combination and fail for want of
  // series, whereas columns with a stock plot are refused as a combination.
  for (const [xml, change, message] of [
    [plots('barChart'), { title: 'N' }, 'Chart part has no c:chart element.'],
    [plots('barChart'), { dataLabels: 'value' }, 'This chart has no series to label.'],
    [plots('barChart'), { seriesColors: { 2: '#000000' } }, 'Chart has no series with index 2.'],
    [plots('barChart', 'lineChart'), { chartType: 'pie' }, 'This chart has no series to convert.'],
    // Without its axes the other plot would damage the file.
    [plots('barChart', 'stockChart'), { chartType: 'pie' }, 'Combo charts cannot be converted.'],
    [plots('stockChart'), { chartType: 'pie' }, 'This chart type cannot be converted.'],
    [plots('bar3DChart'), { chartType: 'pie' }, 'Converting a bar3DChart is not supported.'],
    [plots('bar3DChart'), { seriesSet }, 'Replacing series on a bar3DChart is not supported.'],
    [plots('pieChart'), { explosionPct: 1 }, 'This chart has no series.'],
  ] as [string, ChartEdit, string][])
    expect(() => applyChartEdit(xml, change)).toThrow(new ChartEditError(message))
})

test('charts that other programs wrote with another prefix, or none, are edited as well', () => {
  const usual = chart('column')
  // The declaration is renamed along with the tags, or the new prefix would stand for nothing.
  const other = usual.replaceAll(/(<\/?)c:/g, '$1x:').replace('xmlns:c=', 'xmlns:x=')
  // Here the chart's namespace becomes the default one, and drawing elements keep their "a:"
  // prefix.
  const none = usual.replaceAll(/(<\/?)c:/g, '$1').replace('xmlns:c=', 'xmlns=')
  // This extension has a default namespace of its own and a title inside, which must not be
  // mistaken for the chart's.
  const extension = '<extLst><ext uri="u"><own xmlns="urn:own"><title/></own></ext></extLst>'
  for (const xml of [other, none, none.replace('</chartSpace>', `${extension}</chartSpace>`)]) {
    const written = applyChartEdit(xml, { title: 'New', gridlines: true })
    // The edited text is expected with the usual "c:" prefix, whatever it came with. Namespace
    // declarations and the extension are taken out first, because they differ between the inputs
    // by design.
    expect(written.replaceAll(/ xmlns(:\w+)?="[^"]*chart"/g, '').replace(/<c:extLst>.*<\/c:extLst>/, '')).toBe(
      applyChartEdit(usual, { title: 'New', gridlines: true }).replace(/ xmlns:c="[^"]*"/, ''),
    )
    // One check for all three inputs: without the extension both sides are false, and with it the
    // foreign element must have kept its own names and declaration.
    expect(written.includes('urn:own')).toBe(written.includes('<own xmlns="urn:own"><title/></own>'))
  }
})
