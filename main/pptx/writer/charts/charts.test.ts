/*
 * Builds small decks in memory, puts a chart on the first slide, edits it and compares what comes
 * back with what was asked for. Every test starts from a deck with one new chart, and an edit
 * becomes visible in the model only once the slide is materialized again. Edits within a test
 * build on one another through the same archive and deck, so their order matters. Some checks go
 * past the model to the text of the chart part, to the embedded workbook or to the saved package.
 */
import { expect, test } from 'vitest'
import { ZipArchive } from '../../../files/zip'
import { attrsOf, collectNodes, textOf, xmlParser } from '../../../office-graphics/xml'
import { deckProblems } from '../../../../test/fakes/deck-problems'
import { pptxBytes } from '../../../../test/fakes/pptx'
import {
  addChart,
  editChartElement,
  getChartElementData,
  keepsChartDetails,
  markChartEditable,
  materializeSlide,
  savePptx,
  type ChartEditPatch,
  type ChartSpec,
} from '..'
import { coloursWithout } from '../../../charts/edit'
import type { ChartModel } from '../../../charts/model'
import type { ChartElement, OpenedDeck } from '../../model'
import { openPptx } from '../../reader'

const OFFSET = { x: 1, y: 2, cx: 3_000_000, cy: 2_000_000 }
/**
 * The lengths differ on purpose: A has a value more than there are categories and reads back as
 * [1, 2, 3], B has one fewer and stays at two. JavaScript prints 0.0000001 as 1e-7, so it also
 * tests numbers in exponent form, and the title needs escaping in XML.
 */
const SPEC: ChartSpec = {
  kind: 'bar',
  title: 'Fees & costs',
  categories: ['Q1', 'Q2', 'Q3'],
  series: [
    { name: 'A', values: [1, 2, 3, 4] },
    { name: 'B', values: [5, 0.0000001] },
  ],
}

/**
 * The second slide stays empty, so that a test can copy the first one onto it. A chart that is
 * refused fails here and not in a later lookup.
 */
async function deckWith(spec: ChartSpec): Promise<OpenedDeck> {
  const opened = await openPptx(await pptxBytes({ slides: ['', ''] }))
  expect(addChart(opened, 0, { ...spec, offset: OFFSET })).not.toBeNull()
  return opened
}

/**
 * The cast is not checked, so the index has to be that of a chart. Call it again after an edit,
 * since an element held from before may still show the old chart.
 */
const chartOf = ({ deck }: OpenedDeck, slide = 0, index = 0): ChartElement => deck.slides[slide]!.elements[index] as ChartElement
/**
 * Looks at the bytes as saved, so it covers the relationships and content types of the package as
 * well as the chart.
 */
const problemsOf = async (opened: OpenedDeck): Promise<string[]> => deckProblems(await savePptx(opened))

/**
 * The edit itself changes only the archive and marks the slide, so without materializeSlide the
 * returned model would be the one from before. An edit that is refused fails the test.
 */
function edited(opened: OpenedDeck, patch: ChartEditPatch, slide = 0, index = 0): ChartModel {
  expect(editChartElement(opened, slide, chartOf(opened, slide, index).id, patch)).toBe(true)
  materializeSlide(opened, slide)
  return chartOf(opened, slide, index).chart
}

test('every kind of chart is one that strict readers accept, and comes back as it was asked for', async () => {
  const line = { kind: 'line', series: [{ marker: false }, {}] }
  // Each row names only what its kind decides; toMatchObject lets the other fields be.
  for (const [kind, shown] of [
    ['bar', { kind: 'bar', grouping: 'clustered', barDir: 'bar' }],
    ['barStacked', { grouping: 'stacked', overlapPct: 100 }],
    ['barPercentStacked', { grouping: 'percentStacked' }],
    ['bar3D', { pseudo3D: true, bar3D: { serAxLabels: true } }],
    ['line', line],
    ['area', { kind: 'area' }],
    ['pie', { kind: 'pie', holePct: 0 }],
    ['pie3D', { kind: 'pie', pseudo3D: true }],
    ['doughnut', { holePct: 50 }],
    // Its points stand one after the other, and keep their names for another kind.
    ['scatter', { kind: 'scatter', categories: SPEC.categories, series: [{}, {}] }],
    ['radar', { kind: 'radar' }],
    ['comboBarLine', { kind: 'bar', series: [{ plotKind: 'bar' }, { plotKind: 'line', secondaryAxis: true }] }],
  ] as const) {
    const look = { barDir: 'bar', dataLabels: true, gridlines: true, catAxisTitle: 'x', valAxisTitle: 'y', gapWidthPct: 50.4 }
    // One colour for two series: both are expected to come back with it. The point colour belongs
    // to the second point of A, so the first point, which is compared below, shows the colour of
    // the scheme.
    const opened = await deckWith({ ...SPEC, ...look, kind, colorScheme: ['#ff0000'], pointColors: [[null, '#00ff00']] })
    const { chart, name, transform } = chartOf(opened)
    // The spec asks for no legend position, so 'b' is what a new chart gets by itself.
    expect(chart, kind).toMatchObject({ title: 'Fees & costs', legendPos: 'b', dataLabels: true, ...shown })
    // Slices have colours of their own: that of the series would be that of the whole pie.
    expect(
      chart.series.map(({ name: own, values, color, pointColors }) => [own, values, color ?? pointColors?.[0]]),
      kind,
    ).toEqual([
      ['A', [1, 2, 3], '#FF0000'],
      ['B', [5, 0.0000001], '#FF0000'],
    ])
    // The number in the name is the id of the frame, which is 2 for the first chart on an empty
    // slide.
    expect([name, transform.offset]).toEqual(['Chart 2 - Fees & costs', OFFSET])
    expect(await problemsOf(opened), kind).toEqual([])
  }
})

test('dates from left to right are written as such, at their axis and in the data', async () => {
  const opened = await deckWith({ kind: 'scatter', categories: ['45292', '45350'], series: [{ name: 'Paid', values: [10, 20] }] })
  const path = 'ppt/charts/chart1.xml'
  // A new chart writes its places as plain numbers, so the date format is put into the part by
  // hand. Without a global flag only the first match changes, which is the format of the places
  // and not that of the values.
  const dated = opened.archive.readText(path)!.replace(/(?<=<c:xVal>.*?<c:formatCode>)General/, 'dd/mm/yyyy')
  opened.archive.writeText(path, dated)
  // An edit of the title alone has to keep the date format; it also reads the slide again, which
  // brings the changed part into the model.
  const shown = edited(opened, { title: 'Payments' })
  expect(shown).toMatchObject({ catAxis: { numFmt: 'dd/mm/yyyy' }, series: [{ xValues: [45_292, 45_350] }] })
  expect(shown.valAxis?.numFmt).toBe(undefined)
  const { categories, arePlaces, series } = getChartElementData(opened.deck.slides[0]!, chartOf(opened).id)!
  // Day 45292 is 01/01/2024, and 45350 is 58 days later. Once written as dates the categories no
  // longer count as plain numbers, so arePlaces is missing.
  expect([categories, arePlaces]).toEqual([['01/01/2024', '28/02/2024'], undefined])
  // A word is no date, and moves nothing.
  for (const [typed, place] of [
    ['02/01/2024', 45_293],
    ['May', 45_293],
  ] as const) {
    const changed = edited(opened, { categories: [typed, '28/02/2024'], series })
    // 'May' expects 45293 because the row before has moved the point there from 45292; the order
    // of the rows matters.
    expect(changed.series[0]!.xValues).toEqual([place, 45_350])
  }
})

test('an edit changes what it names, and gaps stay gaps', async () => {
  const series = [{ name: '', values: [1, null, 3] }]
  const line = await deckWith({ kind: 'line', categories: ['a', 'b', 'c'], series })
  expect(edited(line, { title: 'New' })).toMatchObject({ kind: 'line', title: 'New', series: [{ values: [1, null, 3] }] })
  // A number of 0 is none, wherever it comes to stand.
  expect(edited(line, { categories: ['b', 'c'], series: [{ name: '', values: [null, 0] }] }).series).toMatchObject([{ values: [null, 0] }])
  // The categories are still 'b' and 'c' from the edit before, and its gap at the first place now
  // becomes a real 0.
  expect(edited(line, { series: [{ name: '', values: [0, 0] }] }).series).toMatchObject([{ values: [0, 0] }])

  // Categories that are all numbers become the places of the points, and categoriesOf turns those
  // back into text.
  const scatter = await deckWith({ kind: 'scatter', categories: ['10', '20', '40'], series })
  expect(getChartElementData(scatter.deck.slides[0]!, chartOf(scatter).id)).toMatchObject({
    categories: ['10', '20', '40'],
    series: [{ name: '', values: [1, null, 3] }],
  })
  expect(edited(scatter, { title: 'New' }).series).toMatchObject([{ xValues: [10, 20, 40] }])

  // Whoever tries one kind after the other finds the names again.
  const tried = await deckWith(SPEC)
  // Each kind starts from the result of the one before, so a name lost on the way through scatter
  // would be missing at the end.
  for (const kind of ['scatter', 'radar', 'scatter', 'line'] as const) edited(tried, { kind })
  expect(chartOf(tried).chart).toMatchObject({ kind: 'line', categories: SPEC.categories })
  // As places they count once all are numbers.
  edited(tried, { kind: 'scatter' })
  // One number among words is not enough: the points have no places of their own until the next
  // edit makes all three numeric.
  expect(edited(tried, { categories: ['5', 'Q2', 'Q3'] }).series[0]!.xValues).toBe(undefined)
  expect(edited(tried, { categories: ['5', '7', '8'] }).series[0]!.xValues).toEqual([5, 7, 8])

  const opened = await deckWith({ ...SPEC, kind: 'doughnut' })
  // Series 1, point 2 is the third slice of B. The empty title is not nullish, so it wins over the
  // old one in editedSpec.
  const colored = edited(opened, { pointColors: { 1: { 2: '#123456' } }, title: '' })
  expect(colored).toMatchObject({ holePct: 50, series: [{}, { pointColors: [null, null, '#123456'] }] })
  expect(colored).not.toHaveProperty('title')
  // The colour changes places with its value: from series 1, point 2 to series 2, point 1. B has
  // no third value, so Q3 ends in null.
  expect(edited(opened, { switchRowCol: true, kind: 'bar' })).toMatchObject({
    categories: ['A', 'B'],
    series: [{ name: 'Q1', values: [1, 5] }, { name: 'Q2' }, { name: 'Q3', values: [3, null], pointColors: [null, '#123456'] }],
  })
})

test('amounts stay those of their money, whatever kind of chart shows them', async () => {
  const euros = '#,##0.00 "€"'
  const opened = await deckWith({ ...SPEC, series: [{ name: 'Fees', values: [10, 20, 30], typedFormat: euros }] })
  // The edits run in this order on one chart, so the format has to survive every change of kind,
  // including the return to scatter.
  const kinds = ['scatter', 'bar', 'radar', 'line', 'scatter'] as const
  expect(kinds.map(kind => edited(opened, { kind }).valAxis?.numFmt)).toEqual(kinds.map(() => euros))
})

test('other programs edit a chart by its workbook, which holds what the chart shows', async () => {
  const opened = await deckWith({ kind: 'scatter', categories: ['10', 'b'], series: [{ name: 'Fees', values: [1, null, 3] }] })
  const workbook = async (): Promise<string[][]> => {
    // Exactly one workbook may exist, also after an edit: an old one left beside the new would
    // show up here.
    const books = [...opened.archive.entries.keys()].filter(path => path.endsWith('.xlsx'))
    expect(books).toHaveLength(1)
    const book = ZipArchive.open(opened.archive.readBytes(books[0]!)!)
    const strings = collectNodes(xmlParser.parse((await book.text('xl/sharedStrings.xml'))!), 'si').map(textOf)
    return collectNodes(xmlParser.parse((await book.text('xl/worksheets/sheet1.xml'))!), 'c').map(cell => {
      const { r = '', t } = attrsOf(cell)
      // A cell of type 's' holds an index into the shared strings; other cells hold their value
      // itself.
      return [r, t === 's' ? strings[Number(textOf(cell))]! : textOf(cell)]
    })
  }
  // The word 'b' is no number, so its row has its position, 2. The gap leaves no cell B3, and the
  // third value has no category and so no row.
  expect(await workbook()).toEqual([['A1', ''], ['B1', 'Fees'], ['A2', '10'], ['B2', '1'], ['A3', '2']]) // prettier-ignore
  edited(opened, { kind: 'bar', categories: ['x'], series: [{ name: 'Costs', values: [5] }] })
  expect(await workbook()).toEqual([['A1', ''], ['B1', 'Costs'], ['A2', 'x'], ['B2', '5']]) // prettier-ignore
  expect(await problemsOf(opened)).toEqual([])
})

test('the edit of a copy leaves the original as it was', async () => {
  const opened = await deckWith(SPEC)
  const { archive, deck } = opened
  const [slide, other] = deck.slides
  // A second frame for the same part on the slide itself, and the whole slide once more.
  slide!.elements.push({
    ...chartOf(opened),
    id: 'copy',
    anchor: { originalXml: chartOf(opened).anchor.originalXml.replace('id="2"', 'id="3"') },
  })
  // Has to come before the copy below, so that the text of the slide already holds both frames.
  materializeSlide(opened, 0)
  archive.writeText(other!.path, archive.readText(slide!.path)!)
  archive.entries.set('ppt/slides/_rels/slide2.xml.rels', archive.readBytes('ppt/slides/_rels/slide1.xml.rels')!)
  // The copied relationships make the frames of both slides name the same chart part; reading the
  // deck again gives the copy elements of its own.
  deck.slides = (await openPptx(await savePptx({ deck: { ...deck, slides: [] }, archive }))).deck.slides

  // Both frames use one relationship, so this one needs a new id. Changing the target of the old
  // id would take the first frame along.
  expect(edited(opened, { title: 'Second frame' }, 0, 1).title).toBe('Second frame')
  expect(edited(opened, { title: 'Copied slide' }, 1, 0).title).toBe('Copied slide')
  expect([chartOf(opened, 0, 0), chartOf(opened, 0, 1)].map(({ chart }) => chart.title)).toEqual(['Fees & costs', 'Second frame'])
  expect(await problemsOf(opened)).toEqual([])
})

test('charts of other programs are written anew only when that was agreed to', async () => {
  const opened = await deckWith(SPEC)
  const xml = chartOf(opened).anchor.originalXml.replace(' descr="veltrane-chart"', '')
  opened.deck.slides[0]!.elements[0]!.anchor.originalXml = xml
  // Reads the slide again, so that the chart loses the mark in the model too and counts as one of
  // another program.
  const slide = materializeSlide(opened, 0)!
  const { id } = chartOf(opened)
  const path = 'ppt/charts/chart1.xml'
  const drawnOnto = '<c:userShapes r:id="rId9"/></c:chartSpace>'
  opened.archive.writeText(path, opened.archive.readText(path)!.replace('</c:chartSpace>', drawnOnto))
  // A change to radar cannot be made in the text of the part, and without the mark writing it anew
  // is refused. Once marked, the same edit goes through and keeps the drawing on the chart.
  expect(editChartElement(opened, 0, id, { kind: 'radar' })).toBe(false)
  expect([markChartEditable(slide, id), markChartEditable(slide, 'other')]).toEqual([true, false])
  expect(editChartElement(opened, 0, id, { kind: 'radar' })).toBe(true)
  expect(opened.archive.readText(path)).toContain(drawnOnto)
  const funnel = chartOf(opened)
  // Even with the mark and an empty patch, this kind is turned away.
  funnel.chart.kind = 'funnel'
  expect([editChartElement(opened, 0, id, {}), markChartEditable(slide, id)]).toEqual([false, false])
  expect(addChart(opened, 9, { ...SPEC, offset: OFFSET })).toBeNull()
  expect(addChart(opened, 0, { ...SPEC, categories: [], offset: OFFSET })).toBeNull()
})

test('an edit of a chart of another program leaves everything else of it as it was, and its workbook follows', async () => {
  const opened = await deckWith({ ...SPEC, kind: 'comboBarLine' })
  const { archive, deck } = opened
  const path = [...archive.entries.keys()].find(part => part.startsWith('ppt/charts/'))!
  // Its line stands before its columns, and has something that no model knows.
  const own = archive
    .readText(path)!
    .replace(/(<c:barChart>.*<\/c:barChart>)(<c:lineChart>.*<\/c:lineChart>)/, '$2$1')
    .replace('<c:marker val="1"/>', '<c:dropLines/><c:marker val="1"/>')
  archive.writeText(path, own)
  // Without the mark the edit can succeed only in the text of the part, which is what this test is
  // about.
  deck.slides[0]!.elements[0]!.anchor.originalXml = chartOf(opened).anchor.originalXml.replace(' descr="veltrane-chart"', '')
  materializeSlide(opened, 0)
  const { categories, series } = getChartElementData(deck.slides[0]!, chartOf(opened).id)!
  // The series keep their order although B, drawn as the line, now stands first in the file.
  expect(series.map(({ name }) => name)).toEqual(['A', 'B'])
  const changed = series.with(0, { ...series[0]!, values: [1, 77, 3] })
  edited(opened, { categories, series: changed })
  // Compares the whole text, so any other change would fail, including a lost dropLines or a
  // changed order. Only A has a 2 as its second value, so the replacement hits the right point.
  expect(archive.readText(path)).toBe(own.replace('<c:pt idx="1"><c:v>2</c:v>', '<c:pt idx="1"><c:v>77</c:v>'))
  const saved = ZipArchive.open(await savePptx(opened))
  const book = ZipArchive.open((await saved.bytes(saved.entries().find(entry => entry.path.endsWith('.xlsx'))!.path))!)
  expect(await book.text('xl/worksheets/sheet1.xml')).toContain('<v>77</v>')
})

test('a chart that loses a series or a category keeps its details, and the colours of single columns stay with their numbers', async () => {
  const [RED, BLUE] = ['#FF0000', '#0000FF']
  // Gives 1 2 3, 4 5 6 and 7 8 9. No number occurs twice, so the result shows which value a colour
  // has stayed with; red belongs to 3 and blue to 5.
  const series = [1, 4, 7].map(first => ({ name: `From ${first}`, values: [first, first + 1, first + 2] }))
  const colours = [
    [null, null, RED],
    [null, BLUE],
  ]
  for (const [gone, left] of [
    [{ series: 0 }, `4 5${BLUE} 6, 7 8 9`],
    [{ series: 1 }, `1 2 3${RED}, 7 8 9`],
    [{ series: 2 }, `1 2 3${RED}, 4 5${BLUE} 6`],
    [{ row: 0 }, `2 3${RED}, 5${BLUE} 6, 8 9`],
    [{ row: 2 }, `1 2, 4 5${BLUE}, 7 8`],
  ] as [{ series?: number; row?: number }, string][]) {
    const opened = await deckWith({ kind: 'bar', categories: ['a', 'b', 'c'], series, pointColors: colours })
    const { id } = chartOf(opened)
    const data = getChartElementData(opened.deck.slides[0]!, id)!
    // toSpliced limits Infinity to the length of the list, so an index that is not given removes
    // nothing.
    const without = <T>(all: readonly T[], at = Infinity): T[] => all.toSpliced(at, 1)
    const patch = {
      categories: without(data.categories, gone.row),
      series: without(data.series, gone.series).map(one => ({ ...one, values: without(one.values, gone.row) })),
      pointColors: coloursWithout(data, gone),
    }
    // Asked before the edit, since the answer depends on the part and the model as they stand.
    expect(keepsChartDetails(opened, opened.deck.slides[0]!, id, patch), left).toBe(true)
    // Writes each colour right behind its number: without the first row, the first series reads 2
    // 3#FF0000.
    const shown = edited(opened, patch).series.map(({ values, pointColors }) =>
      values.map((value, at) => `${value}${pointColors?.[at] ?? ''}`).join(' '),
    )
    expect(shown.join(', ')).toBe(left)
  }
})
