/*
 * Builds charts and their workbooks in memory, changes or copies them, then unzips and parses the
 * results to compare single cells, relationships and part names. Chart XML comes from the same
 * writer that the app uses, so its references and the workbook's cells are checked against each
 * other. Where a workbook must hold something that the builder does not write, such as formulas,
 * styles or a table, the test edits the stored XML by hand before it goes on.
 */
import { expect, test } from 'vitest'
import { ZipArchive } from '../../files/zip'
import { attrsOf, collectNodes, textOf, xmlParser } from '../../office-graphics/xml'
import { readNumberFormats } from '../../xlsx/package'
import { buildChartSpaceXml } from '../write'
import { copiedChartHtml, readChartData, setChartData, takeCopiedCharts } from '../edit'
import { userShapesOf } from '../parts'
import { addChartParts, buildChartWorkbook, followChart, learnFormulas, withResults, withWorkbook, workbookOfChart } from '.'

const SHAPES = '<c:userShapes xmlns:c="c" xmlns:a="a" xmlns:r="r" xmlns:cdr="d">'
/**
 * The edge cases in one place: a text used both as category and as series name, a character that
 * needs escaping, an empty category, a gap, two values more than there are categories, and a
 * series with neither name nor values.
 */
const DATA = {
  categories: ['North', 'Sou<th', ''],
  series: [{ name: 'North', values: [1, null, 0.1, 4, 5] }, { values: [] }],
}

test('the workbook holds the same cells, each text once', async () => {
  const archive = ZipArchive.open(buildChartWorkbook(DATA))
  const tree = async (path: string) => xmlParser.parse((await archive.text(path))!)
  const strings = collectNodes(await tree('xl/sharedStrings.xml'), 'si').map(textOf)
  // A cell of type `s` holds an index into the shared strings, so its text is looked up there;
  // other cells hold the number itself.
  const cells = collectNodes(await tree('xl/worksheets/sheet1.xml'), 'c').map(cell => {
    const { r, t } = attrsOf(cell)
    return [r, t === 's' ? strings[Number(textOf(cell))] : Number(textOf(cell))]
  })
  // The empty corner takes index 0, and the nameless second series and the empty last category use
  // it again. "North" keeps index 1 for both B1 and A2.
  expect(strings).toEqual(['', 'North', 'Sou<th'])
  // Gaps leave no cell, so B3 is absent, and so is column C below its heading. Rows come from the
  // categories, which is why the values 4 and 5 appear nowhere.
  expect(cells).toEqual([
    ['A1', ''],
    ['B1', 'North'],
    ['C1', ''],
    ['A2', 'North'],
    ['B2', 1],
    ['A3', 'Sou<th'],
    ['A4', ''],
    ['B4', 0.1],
  ])
  expect(archive.entries().map(entry => entry.path)).toEqual([
    '[Content_Types].xml',
    '_rels/.rels',
    'xl/workbook.xml',
    'xl/_rels/workbook.xml.rels',
    'xl/worksheets/sheet1.xml',
    'xl/sharedStrings.xml',
  ])
})

test('what is drawn onto a chart goes with its copy, pictures too, but for what stays in the old file', async () => {
  const related = (...all: [id: string, kind: string, target: string][]): string =>
    `<Relationships>${all.map(([id, kind, target]) => `<Relationship Id="${id}" Type="t/${kind}" Target="${target}"/>`).join('')}</Relationships>`
  const anchor = (content: string): string => `<cdr:relSizeAnchor>${content}</cdr:relSizeAnchor>`
  const [note, logo] = [
    anchor('<cdr:sp>Unaudited</cdr:sp>'),
    (id: string): string => anchor(`<cdr:pic><a:blip r:embed="${id}"/></cdr:pic>`),
  ]
  // A chain of relationships: the chart names its drawing by rId9, and the drawing names two
  // pictures by rId4 and rId5.
  const old: Record<string, string> = {
    'xl/charts/_rels/chart7.xml.rels': related(['rId9', 'chartUserShapes', '../drawings/drawing3.xml']),
    'xl/drawings/drawing3.xml': `<?xml version="1.0"?>${SHAPES}${note}${logo('rId4')}${logo('rId5')}</c:userShapes>`,
    'xl/drawings/_rels/drawing3.xml.rels': related(['rId4', 'image', '../media/logo.png'], ['rId5', 'image', '../media/plan.emf']),
    'xl/media/logo.png': 'PNG',
    'xl/media/plan.emf': 'EMF',
  }
  const bytesIn = (parts: Record<string, string>) => (path: string) =>
    parts[path] === undefined ? undefined : new TextEncoder().encode(parts[path])
  const userShapes = await userShapesOf('xl/charts/chart7.xml', bytesIn(old))
  // The id has to be the rId9 of the old relationships. The workbook's own reference, rId1, is
  // already in the XML.
  const xml = buildChartSpaceXml({ kind: 'bar', categories: ['Q1'], series: [{ name: 'Fees', values: [1] }] }, 'rId1').replace(
    '</c:chartSpace>',
    '<c:userShapes r:id="rId9"/></c:chartSpace>',
  )
  const [copy] = takeCopiedCharts(copiedChartHtml({ xml, userShapes, widthPx: 9, heightPx: 9 })!).charts

  const parts: Record<string, string> = {}
  const path = addChartParts(copy!.xml, {
    folder: 'word',
    // Answers as if no number were taken yet, which gives chart1, drawing1, workbook1 and image1.
    freePath: (before, after) => `${before}1${after}`,
    put: (part, content) => void (parts[part] = typeof content === 'string' ? content : new TextDecoder().decode(content)),
  })
  expect(Object.keys(parts).toSorted()).toEqual([
    'word/charts/_rels/chart1.xml.rels',
    'word/charts/chart1.xml',
    'word/drawings/_rels/drawing1.xml.rels',
    'word/drawings/drawing1.xml',
    'word/embeddings/workbook1.xlsx',
    'word/media/image1.png',
  ])
  expect(parts['word/media/image1.png']).toBe('PNG')
  // The PNG is numbered anew, from rId4 to rId1, and the anchor around the EMF is gone together
  // with its picture.
  expect(parts['word/drawings/drawing1.xml']).toContain(`${SHAPES}${note}${logo('rId1')}</c:userShapes>`)
  expect(parts[path]).not.toContain('Unaudited')
  // Read back from the new parts, the picture is inlined as a data URI; UE5H is "PNG" in base64.
  expect(await userShapesOf(path, bytesIn(parts))).toContain(`${note}${logo('data:image/png;base64,UE5H')}`)
})

test('the workbook of a changed chart says the same, and keeps all else that it holds', async () => {
  const chart = buildChartSpaceXml(
    {
      kind: 'bar',
      categories: ['Q1', 'Q2'],
      series: [
        { name: 'Fees', values: [1, 2] },
        { name: 'Sum', values: [3, 4] },
      ],
    },
    'rId1',
  )
  const archive = ZipArchive.open(buildChartWorkbook(readChartData(chart)!))
  const sheet = 'xl/worksheets/sheet1.xml'
  const stored = (await archive.text(sheet))!
  // C3 becomes a styled formula that keeps its stored result 4, and B3 gets a style only. Both
  // must outlive the change of data below.
  archive.set(sheet, stored.replace('<c r="C3">', '<c r="C3" s="7"><f>B3*2</f>').replace('<c r="B3">', '<c r="B3" s="5">'))
  archive.set(
    'xl/worksheets/_rels/sheet1.xml.rels',
    '<Relationships><Relationship Id="r" Type="t/table" Target="../tables/table1.xml"/></Relationships>',
  )
  // The names of table columns repeat the heading cells, so a renamed series has to be renamed
  // here as well.
  archive.set(
    'xl/tables/table1.xml',
    '<table ref="A1:C3"><tableColumns><tableColumn name=" "/><tableColumn name="Fees"/><tableColumn name="Sum"/></tableColumns></table>',
  )
  const workbook = await archive.write()
  // `toBe` asks for the very same bytes object: a workbook that already agrees with its chart is
  // handed back, not packed again.
  expect(await followChart(workbook, chart)).toBe(workbook)

  const data = {
    categories: ['Q1', 'Q2', 'Q3'],
    series: [
      { name: 'Net', values: [1, 9, 5] },
      { name: 'Sum', values: [3, 8, 6] },
    ],
  }
  const followed = ZipArchive.open(await followChart(workbook, setChartData(chart, data)))
  const cells = collectNodes(xmlParser.parse((await followed.text(sheet))!), 'c').map(cell => [
    attrsOf(cell)['r'],
    textOf(cell),
    attrsOf(cell)['s'],
  ])
  // Text that was there stays an index, so C1 is still 2 for "Sum", while new text such as "Net"
  // and "Q3" stands in the cell itself. C3 reads as its formula B3*2 followed by the old result 4:
  // the 8 from the chart does not replace a formula.
  expect(cells.filter(([address]) => /[BC]\d|A4/.test(address!))).toEqual([
    ['B1', 'Net', undefined],
    ['C1', '2', undefined],
    ['B2', '1', undefined],
    ['C2', '3', undefined],
    ['B3', '9', '5'],
    ['C3', 'B3*24', '7'],
    ['A4', 'Q3', undefined],
    ['B4', '5', undefined],
    ['C4', '6', undefined],
  ])
  expect(await followed.text('xl/tables/table1.xml')).toContain('<tableColumn name="Net"/><tableColumn name="Sum"/>')
})

test('the cells are written as the chart is, or others would take its percent and euros away', async () => {
  const chart = buildChartSpaceXml(
    {
      kind: 'bar',
      categories: ['Q1'],
      series: [
        { name: 'Share', values: [0.45] },
        { name: 'Fees', values: [7] },
      ],
    },
    'rId1',
  )
  const data = readChartData(chart)!
  // This workbook has no styles part, so the one read below must have been added while following
  // the chart.
  const workbook = buildChartWorkbook(data)
  const [share, fees] = data.series
  const series = [
    { ...share!, areShares: true },
    { ...fees!, typedFormat: '#,##0 "€"' },
  ]
  const written = setChartData(chart, { ...data, series })
  const followed = await followChart(workbook, written, chart)
  const archive = ZipArchive.open(followed)
  const codes = readNumberFormats((await archive.text('xl/styles.xml'))!).map(code => code('en'))
  const cells = collectNodes(xmlParser.parse((await archive.text('xl/worksheets/sheet1.xml'))!), 'c').map(attrsOf)
  // A cell's `s` is a place in the list of formats. Headings and categories have none and drop out
  // here.
  expect(cells.filter(({ s }) => s).map(({ r, s }) => [r, codes[Number(s)]])).toEqual([
    ['B2', '0%'],
    ['C2', '#,##0 "€"'],
  ])
  // What stays the same is not written again.
  expect(await followChart(followed, written)).toBe(followed)
})

test('a chart from elsewhere gets a workbook with the cells that it names', async () => {
  const chart = buildChartSpaceXml({ kind: 'line', categories: ['Q1'], series: [{ name: 'Fees', values: [7] }] }, 'rId1')
  // Moves the series to column D of a sheet named P&L, while the categories stay in column A of
  // Sheet1.
  const archive = ZipArchive.open(workbookOfChart(chart.replaceAll('$B', '$D').replaceAll('Sheet1!$D', "'P&amp;L'!$D"))!)
  expect(await archive.text('xl/workbook.xml')).toContain('<sheet name="P&amp;L" sheetId="1"')
  expect(await archive.text('xl/worksheets/sheet1.xml')).toContain('<c r="D2"><v>7</v></c>')
  // Both sheets share one table of strings: "Fees" from the first sheet is 0, so "Q1" is 1.
  expect(await archive.text('xl/worksheets/sheet2.xml')).toContain('<c r="A2" t="s"><v>1</v></c>')
  // A bracket in the sheet's name points into another workbook. With all cells skipped, there is
  // nothing to build.
  expect(workbookOfChart(chart.replaceAll('Sheet1!', '[2]Sheet1!'))).toBeUndefined()
  // The chart starts out with rId1, so this shows the reference being replaced, and removed when
  // no id is given.
  const named = (id?: string): string | undefined => /<c:externalData[^>]* r:id="(\w+)"/.exec(withWorkbook(chart, id))?.[1]
  expect([named('rId7'), named()]).toEqual(['rId7', undefined])
})

test('totals follow the numbers that they are made of, unless somebody has typed over them', async () => {
  const chart = (first: number[], total: number[]) => ({
    categories: ['a', 'b', 'c'],
    series: [
      { name: 'Fees', values: first },
      { name: 'Total', values: total },
    ],
  })
  const old = chart([1, 2, 3], [2, 4, 7])
  const archive = ZipArchive.open(buildChartWorkbook(old))
  const sheet = 'xl/worksheets/sheet1.xml'
  // C3 has no text of its own and takes the formula of C2 one row further down, as B3*2. C4 points
  // into another file.
  const formulas = { C2: '<f t="shared" ref="C2:C3" si="0">B2*2</f>', C3: '<f t="shared" si="0"/>', C4: '<f>[1]Rates!B4</f>' }
  const withFormulas = Object.entries(formulas).reduce(
    (xml, [cell, formula]) => xml.replace(new RegExp(`(<c r="${cell}"[^>]*>)`), `$1${formula}`),
    (await archive.text(sheet))!,
  )
  archive.set(sheet, withFormulas)
  const workbook = await archive.write()

  const before = buildChartSpaceXml({ kind: 'bar', ...old }, 'rId1')
  const totals = (data: ReturnType<typeof chart>): unknown =>
    readChartData(withResults(setChartData(before, data), before, workbook))!.series[1]!.values
  // Until the workbook's formulas have been learned, the totals stay as given, although Fees went
  // from 1 to 5.
  expect(totals(chart([5, 2, 9], [2, 4, 7]))).toEqual([2, 4, 7])
  // Reading a workbook is asynchronous and `withResults` is not, so this has to be awaited first.
  // After it, 5 gives 10.
  await learnFormulas(workbook)
  // What comes from another file is not known here.
  expect(totals(chart([5, 2, 9], [2, 4, 7]))).toEqual([10, 4, 7])
  // The first total was changed from 2 to 11 by hand and is kept; the second was left at 4 and
  // becomes 6*2 = 12.
  expect(totals(chart([5, 6, 3], [11, 4, 7]))).toEqual([11, 12, 7])
  // Other programs calculate again when they open the data.
  const followed = ZipArchive.open(await followChart(workbook, setChartData(before, chart([5, 2, 3], [10, 4, 7])), before))
  expect(await followed.text('xl/workbook.xml')).toContain('fullCalcOnLoad="1"')
  expect(await followed.text(sheet)).toContain('B2*2</f>')
})
