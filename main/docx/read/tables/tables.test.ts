/*
 * Feeds small hand-built WordprocessingML tables to `extractTable` and compares the models that
 * come back. The builders nest as the markup does: paragraphs go into `cell`, cells into `row`,
 * rows and an optional `grid` into `table`, and `read` hands the string over with the one shared
 * `CONTEXT`. The cases run from column widths and borders through merged cells, properties and
 * styles to cell contents, nesting and malformed or oversized input. `toEqual` ignores keys that
 * are undefined but fails on extra ones, so most expectations also say what must stay out of a
 * model.
 */
import { expect, test } from 'vitest'
import { runContext } from '../../../../test/fakes/docx'
import type { BuildContext, StyleInfo, TableCellModel, TableModel } from '../../model'
import { extractTable } from './table'

/**
 * Each layer has a colour of its own, so that a result tells which layer it came from. The table's
 * own fill is 000001, the odd band's is 000002, the last column's is 000003, and 000004 is the
 * text colour of the whole table.
 */
const STYLE: StyleInfo = {
  styleId: 'T',
  name: 'T',
  type: 'table',
  tableDisplay: {
    fill: '000001',
    band1Fill: '000002',
    firstRow: { isHeader: true, bold: true, color: 'FFFFFF', borders: { bottom: { style: 'double' }, insideV: { style: 'nil' } } },
    lastCol: { fill: '000003', paraJc: 'right' },
    wholeTable: { color: '000004' },
    borders: { top: { style: 'single' } },
    cellMarTwips: { left: 10 },
  },
}
/**
 * Holds just the style `T` and the list number 5, which counts as ordered. The styles `X` and `S`
 * named further down are not in the map, so they show how unknown ids come through.
 */
const CONTEXT = {
  ...runContext({ styles: new Map([['T', STYLE]]) }),
  numbering: new Map(),
  numFormats: new Map([['5', 'ordered']]),
  mediaByRid: new Map(),
  externalTxbxByRid: new Map(),
} as unknown as BuildContext

/**
 * An empty string of properties writes no `w:pPr` or `w:rPr` at all, since `'' && …` stays empty.
 * `cell` and `row` do the same, so a bare cell really has no `w:tcPr`.
 */
const text = (words: string, properties = '', runProperties = '') =>
  `<w:p>${properties && `<w:pPr>${properties}</w:pPr>`}<w:r>${runProperties && `<w:rPr>${runProperties}</w:rPr>`}<w:t>${words}</w:t></w:r></w:p>`
const dxa = (name: string, twips: number) => `<w:${name} w:w="${twips}" w:type="dxa"/>`
const cell = (content: string, properties = '') => `<w:tc>${properties && `<w:tcPr>${properties}</w:tcPr>`}${content}</w:tc>`
/**
 * A `w:gridSpan` is written only above 1, so that ordinary cells have nothing but a width.
 */
const wide = (twips: number, span = 1) => cell('<w:p/>', dxa('tcW', twips) + (span > 1 ? `<w:gridSpan w:val="${span}"/>` : ''))
const row = (cells: string, properties = '') => `<w:tr>${properties && `<w:trPr>${properties}</w:trPr>`}${cells}</w:tr>`
const grid = (...widths: number[]) => `<w:tblGrid>${widths.map(width => `<w:gridCol w:w="${width}"/>`).join('')}</w:tblGrid>`
/**
 * `w:tblPr` is there even when empty. Tests that need a table without it write the tags by hand.
 */
const table = (content: string, properties = '') => `<w:tbl><w:tblPr>${properties}</w:tblPr>${content}</w:tbl>`
const read = (xml: string) => extractTable(xml, CONTEXT)
/**
 * For tests of a single cell. The assertions make a test fail at once when no table is found.
 */
const one = (content: string, properties = '') => read(table(row(cell(content, properties))))!.rows[0]![0]!
/**
 * Spans row by row, with a gap before or after the cells as a negative number: a gap of one column
 * and two plain cells read `[-1, 1, 1]`. An absent `colSpan` counts as 1.
 */
const spans = (model: TableModel) => model.rows.map(cells => cells.map(({ colSpan = 1, gridGap }) => (gridGap ? -colSpan : colSpan)))

// Cells of 3000 each replace a grid of 2000, 3000 and 4000, and a grid of zeros gives way too. A
// difference of 10 twips is ignored unless the layout is fixed. The grid also stays when one cell
// spans all of it, or when `w:tblW` equals its sum of 4000. With no widths anywhere the result is
// undefined rather than a guess.
test('column widths come from the grid, unless the cells tell another story', () => {
  const fixed = '<w:tblLayout w:type="fixed"/>'
  for (const [xml, widths] of [
    [table(grid(2000, 3000) + row(wide(2000) + wide(3000))), [2000, 3000]],
    [table(grid(2000, 3000, 4000) + row(wide(3000) + wide(3000) + wide(3000))), [3000, 3000, 3000]],
    [table(grid(0, 0) + row(wide(100) + wide(200))), [100, 200]],
    [table(grid(1000, 1000) + row(wide(1010) + wide(1010))), [1000, 1000]],
    [table(grid(1000, 1000) + row(wide(1010) + wide(1010)), fixed), [1010, 1010]],
    [table(grid(1000, 1000) + row(wide(300, 2))), [1000, 1000]],
    [table(grid(1000, 3000) + row(wide(2000) + wide(4000)), dxa('tblW', 4000)), [1000, 3000]],
    [table(grid(1000, 3000) + row(wide(3000) + wide(3000))), [1000, 3000]],
    [table(grid(2000, 2000) + row(wide(1000) + wide(5000))), [1000, 5000]],
    [table(row(cell('<w:p/>'))), undefined],
  ] as const)
    expect(read(xml)!.colWidthsTwips, xml).toEqual(widths)
  // Shares are taken of the sum of the grid: 1000 and 3000 of 4000 give 25 and 75, and a column of
  // no width stays as 0 instead of being dropped.
  expect(read(table(grid(1000, 3000, 0) + row(wide(1000, 3))))).toMatchObject({ colWidthsPct: [25, 75, 0] })
})

// The lines come from `w:tblPrEx`, which replaces table borders for one row. Which of them a cell
// gets depends on where it stands in the table.
test('a row may have lines of its own, which those of its cells overrule', () => {
  const line = (side: string, size: number) => `<w:${side} w:val="single" w:sz="${size}"/>`
  // The size is the index plus one, so top is 1, left is 2, insideH is 3 and insideV is 4, and
  // each number in the results names its source.
  const own = `<w:tblPrEx><w:tblBorders>${['top', 'left', 'insideH', 'insideV'].map((side, index) => line(side, index + 1)).join('')}</w:tblBorders></w:tblPrEx>`
  const cells = cell('<w:p/>') + cell('<w:p/>', `<w:tcBorders>${line('left', 10)}</w:tcBorders>`)
  const [first, second] = read(table(`<w:tr>${own}${cells}</w:tr><w:tr>${own}${cells}</w:tr>`))!.rows
  const sizes = ({ borders = {} }: TableCellModel) =>
    Object.fromEntries(Object.entries(borders).map(([side, { szEighths }]) => [side, szEighths]))
  // A second row follows, so the bottom edge is the inner horizontal line, 3. The inner vertical
  // line, 4, is the right edge of the first cell. It would be the left edge of the second too, but
  // that cell's own 10 wins. No outer right or bottom line is declared, so the second cell has no
  // right edge.
  expect(first!.map(sizes)).toEqual([
    { top: 1, bottom: 3, left: 2, right: 4 },
    { top: 1, bottom: 3, left: 10 },
  ])
  // In the last row the inner horizontal line moves to the top, and there is no bottom edge, since
  // the row names no outer one.
  expect(second!.map(sizes)[0]).toEqual({ top: 3, left: 2, right: 4 })
})

// The shared grid is the union of the cell edges of all rows. In the first case the edges 3000,
// 6000, 9000 and 4500, 9000 give columns of 3000, 1500, 1500 and 3000, so the middle cell of the
// first row spans two. In the second case 3015 falls together with 3000, and the next column is
// 4015 - 3000 = 1015.
test('rows that do not line up get one grid for all', () => {
  const cells = (...widths: number[]) => widths.map(width => wide(width)).join('')
  for (const [content, widths, expected] of [
    [
      grid(3000, 3000, 3000) + row(cell('').repeat(3)) + row(cells(4500, 4500)),
      [3000, 1500, 1500, 3000],
      [
        [1, 2, 1],
        [2, 2],
      ],
    ],
    // Edges that lie close are one.
    [
      grid(3000, 3000) + row(cells(3000, 3000)) + row(cells(3015, 1000, 1985)),
      [3000, 1015, 1985],
      [
        [1, 2],
        [1, 1, 1],
      ],
    ],
    // A cell narrower than that cannot be placed.
    [
      grid(3000, 3000) + row(cells(3000, 3000)) + row(cells(3000, 15, 2985)),
      [3000, 3000, 2985],
      [
        [1, 1],
        [1, 1, 1],
      ],
    ],
    [
      grid(500, 1000, 1000) + row(cells(1000, 1000), '<w:gridBefore w:val="1"/><w:wBefore w:w="500"/>') + row(cells(500, 1000, 1000)),
      [500, 1000, 1000],
      [
        [-1, 1, 1],
        [1, 1, 1],
      ],
    ],
  ] as const) {
    const model = read(table(content))!
    expect(model.colWidthsTwips).toEqual(widths)
    // In the last case the space before the first row takes the column of 500, hence the -1, and
    // both rows still cover three columns.
    expect(spans(model)).toEqual(expected)
  }
})

// `w:hMerge` is the older way to merge sideways: `restart` opens the merged cell, and a cell with
// the bare element continues it.
test('cells merged to the side become one, and keep no properties of their own', () => {
  const model = read(
    table(
      row(cell(text('a'), '<w:hMerge w:val="restart"/>') + cell('<w:p/>', '<w:hMerge/>') + cell(text('b')), '<w:tblHeader/>') +
        row(cell(text('c'), '<w:vMerge w:val="restart"/>') + cell(text('d'), '<w:shd w:fill="00FF00"/>') + cell(text('e'))),
    ),
  )!
  // The merged cell gets a span of 2 although the markup has no `w:gridSpan`. The row below keeps
  // its three cells.
  expect(spans(model)).toEqual([
    [2, 1],
    [1, 1, 1],
  ])
  // The raw properties of the first cell would still say `w:hMerge`, which no longer fits the one
  // cell that is left, so they are dropped. The cell `b` had none to begin with.
  expect(model.rows[0]!.map(one => one.rawTcPr)).toEqual([undefined, undefined])
  // Cells that were not merged keep their `w:tcPr` letter for letter, and a cell without one has
  // undefined.
  expect(model.rows[1]!.map(one => one.rawTcPr)).toEqual([
    '<w:tcPr><w:vMerge w:val="restart"/></w:tcPr>',
    '<w:tcPr><w:shd w:fill="00FF00"/></w:tcPr>',
    undefined,
  ])
  // One entry for each row, with null where a row has no `w:trPr`, so that the indexes match those
  // of `rows`.
  expect(model.rawTrPrs).toEqual(['<w:trPr><w:tblHeader/></w:trPr>', null])
  // Rows in a content control are shown, but nothing raw is kept that might belong to another row.
  const wrapped = read(table(`<w:sdt><w:sdtContent>${row(cell(text('x'), '<w:noWrap/>'), '<w:cantSplit/>')}</w:sdtContent></w:sdt>`))!
  expect([wrapped.rows[0]![0]!.paras, wrapped.rows[0]![0]!.rawTcPr, wrapped.rawTrPrs]).toEqual([['x'], undefined, undefined])
})

test('properties of the table and its rows', () => {
  // The first row carries everything a row can say here, the second nothing, so each list in the
  // model must show a value and then its empty counterpart.
  const rows =
    row(cell('<w:p/>'), '<w:cantSplit w:val="on"/><w:trHeight w:val="40000" w:hRule="auto"/><w:ins w:author="A"/>') + row(cell('<w:p/>'))
  // Keys that each model below has but whose contents other tests look at.
  const common = { repeatHeaderRows: [false, false], tableLook: expect.anything(), rows: expect.anything() }
  const full = read(
    table(
      rows,
      '<w:tblStyle w:val="X"/><w:bidiVisual/><w:jc w:val="end"/><w:tblInd w:w="-100"/><w:tblCellSpacing w:w="20"/><w:tblBorders><w:top w:val="single"/></w:tblBorders>' +
        '<w:tblpPr w:tblpXSpec="right" w:vertAnchor="page" w:leftFromText="180" w:topFromText="-1"/>',
    ),
  )
  // The height of 40000 is capped at 31680, and the rule `auto` is read as `atLeast`. `end`
  // becomes `right`, and the distance of -1 is left out while the 180 stays. The `satisfies`
  // clause makes the type check fail when `TableModel` gains a key that is neither expected here
  // nor listed as omitted.
  expect(full).toEqual({
    ...common,
    wholeRows: [true, false],
    autoFit: 'contents',
    autoLayout: true,
    cellSpacingTwips: 20,
    borders: { top: { style: 'single' } },
    align: 'right',
    floatSide: 'right',
    floatPos: { xTwips: 9360, yTwips: 0, vertAnchor: 'page', distanceTwips: { left: 180 } },
    indentTwips: -100,
    tblStyleId: 'X',
    bidiVisual: true,
    rowHeightsTwips: [31_680, null],
    rowHeightRules: ['atLeast', null],
    rowRevisions: [{ kind: 'ins', author: 'A' }, null],
    rawTrPrs: expect.anything(),
  } satisfies Record<
    keyof Omit<TableModel, 'isTextAlone' | 'colWidthsPct' | 'colWidthsTwips' | 'isFixedLayout' | 'widthPct' | 'cellMarTwips' | 'fill'>,
    unknown
  >)

  // Plain numbers of type `pct` are fiftieths of a percent, so 5000 is 100, whereas `50%` is taken
  // as written. 9999 would be nearly 200 percent: it gives no `widthPct`, and the table counts as
  // fixed. A float at 5000 twips is put on the right side.
  for (const [properties, expected] of [
    ['', { autoFit: 'contents', autoLayout: true }],
    ['<w:tblW w:w="0" w:type="auto"/>', { autoFit: 'contents', autoLayout: true }],
    ['<w:tblW w:w="5000" w:type="pct"/>', { autoFit: 'window', autoLayout: true, widthPct: 100 }],
    ['<w:tblW w:w="50%" w:type="pct"/>', { autoFit: 'contents', autoLayout: true, widthPct: 50 }],
    ['<w:tblW w:w="9999" w:type="pct"/>', { autoFit: 'fixed' }],
    ['<w:tblW w:w="5000"/>', { autoFit: 'fixed' }],
    ['<w:tblLayout w:type="fixed"/>', { autoFit: 'fixed', isFixedLayout: true }],
    ['<w:tblpPr w:tblpX="5000"/>', { autoFit: 'contents', autoLayout: true, floatSide: 'right', floatPos: { xTwips: 5000, yTwips: 0 } }],
  ] as const)
    expect(read(table(row(cell('<w:p/>')), properties)), properties).toEqual({ ...common, repeatHeaderRows: [false], ...expected })
})

test('a table style fills in what cells do not say', () => {
  // Turns on the first row, the last column and, through `noHBand="0"`, the bands. The first
  // column is off.
  const look = '<w:tblStyle w:val="T"/><w:tblLook w:firstRow="1" w:lastColumn="1" w:firstColumn="0" w:noHBand="0"/>'
  // The first cell says nothing about its looks, so the style shows through. The second has a fill
  // and a text colour of its own, which must win everywhere.
  const three = row(wide(1) + cell(text('x', '', '<w:color w:val="FF0000"/>'), '<w:shd w:fill="FFFFFF"/>'))
  const model = read(table(three + three + three, look))!
  const shown = model.rows.map(cells => cells.map(({ fill, color, bold }) => [fill, color, bold]))
  // The header row is not counted as a band and its style names no fill, so it shows the table's
  // 000001. The bands begin below it: the second row gets 000002, and the third falls back to
  // 000001 because no second band is defined. White header text beats the 000004 of the whole
  // table, and bold reaches even the cell with its own colour.
  expect(shown).toEqual([
    [
      ['000001', 'FFFFFF', true],
      ['FFFFFF', 'FF0000', true],
    ],
    [
      ['000002', '000004', undefined],
      ['FFFFFF', 'FF0000', undefined],
    ],
    [
      ['000001', '000004', undefined],
      ['FFFFFF', 'FF0000', undefined],
    ],
  ])
  expect(model.rows.map(cells => cells.map(({ paraJc }) => paraJc))).toEqual(Array.from({ length: 3 }, () => [undefined, 'right']))
  // The XML has no `w:tblHeader`, so the repeated header comes from `isHeader` in the style.
  expect(model).toMatchObject({ borders: { top: { style: 'single' } }, cellMarTwips: { left: 10 }, repeatHeaderRows: [true, false, false] })
  const [bottom, nil] = [{ style: 'double' }, { style: 'nil' }]
  // Within the header row, `insideV` turns into the right edge of the first cell and the left edge
  // of the second. The outer edges stay unset.
  expect(model.rows.map(cells => cells.map(({ borders }) => borders))).toEqual([
    [
      { bottom, right: nil },
      { bottom, left: nil },
    ],
    [undefined, undefined],
    [undefined, undefined],
  ])
})

test('a cell with its paragraphs', () => {
  // A revision on the paragraph mark concerns the paragraph itself, so it must come out as
  // `blockRevision`, apart from the `ins` of the run.
  const mark = '<w:rPr><w:ins w:author="A"/></w:rPr>'
  const content =
    text('one', '<w:pStyle w:val="S"/><w:jc w:val="both"/>', '<w:b/><w:color w:val="FF0000"/>') +
    `<w:p><w:pPr><w:numPr><w:numId w:val="5"/></w:numPr><w:jc w:val="both"/>${mark}</w:pPr><w:ins w:author="A"><w:r><w:t>two</w:t></w:r></w:ins></w:p>` +
    '<w:p><w:pPr><w:rPr><w:rFonts w:ascii="Arial"/><w:sz w:val="40"/></w:rPr></w:pPr></w:p>'
  // The third paragraph has no text and does not disturb the alignment the other two share. Its
  // mark still gives a size and a font, for whoever types there. The level of the list is missing
  // and becomes 0, and `rest` and `tbRlV` are turned into the names the model uses.
  expect(
    one(content, '<w:vAlign w:val="bottom"/><w:textDirection w:val="tbRlV"/><w:cellDel w:author="B"/><w:cellMerge w:vMerge="rest"/>'),
  ).toEqual({
    paras: ['one', 'two', ''],
    vMerge: 'restart',
    vAlign: 'bottom',
    textDirection: 'tbRl',
    cellRevision: { kind: 'del', author: 'B' },
    align: 'justify',
    bold: true,
    color: 'FF0000',
    rawTcPr: expect.any(String),
    richParas: [
      { align: 'justify', styleId: 'S', runs: [expect.objectContaining({ text: 'one', bold: true, color: 'FF0000' })] },
      {
        align: 'justify',
        list: { kind: 'ordered', numId: '5', ilvl: 0 },
        blockRevision: { kind: 'ins', author: 'A' },
        runs: [{ text: 'two', ins: { author: 'A' } }],
      },
      { emptyRunSizeHalfPoints: 40, emptyRunFontFamily: 'Arial', runs: [] },
    ],
  } satisfies TableCellModel)
  // Looks are lifted to the cell only where its paragraphs agree. Left and centre differ and only
  // one of the texts is bold, so nothing is lifted.
  const mixed = one(text('a', '<w:jc w:val="left"/>', '<w:b/>') + text('b', '<w:jc w:val="center"/>') + text('', '<w:jc w:val="right"/>'))
  expect([mixed.align, mixed.bold, mixed.color]).toEqual([undefined, undefined, undefined])
})

test('floating boxes of a cell stand beside its text', () => {
  const box = (inside: string) => `<w:r><w:drawing><wp:anchor><wp:wrapNone/><a:graphic>${inside}</a:graphic></wp:anchor></w:drawing></w:r>`
  const shape = `<wps:wsp><wps:txbx><w:txbxContent>${text('boxed')}</w:txbxContent></wps:txbx></wps:wsp>`
  const older = `<w:r><w:pict><v:rect><w:txbxContent>${text('older')}</w:txbxContent></v:rect></w:pict></w:r>`
  // The empty paragraph in front makes the expected anchor 1, which a default of 0 could not pass
  // for.
  const found = one(`<w:p/><w:p>${box(shape)}<w:r><w:t>own</w:t></w:r>${older}</w:p>`)
  // The words in the boxes must not leak into the paragraph they hang on. Both boxes point to that
  // paragraph by its index in `paras`.
  expect([found.paras, found.anchoredBoxAnchors]).toEqual([
    ['', 'own'],
    [1, 1],
  ])
  // The drawing and the older `w:pict` form end in the same list, in the order of the document.
  expect(found.anchoredBoxes!.map(({ paras }) => paras[0]!.runs[0]!.text)).toEqual(['boxed', 'older'])
})

test('tables in tables, as tables down to the eighth level', () => {
  // Each cell holds its depth as text, then the next table down to 12, then an empty paragraph.
  const nest = (depth: number): string => table(row(cell(text(String(depth)) + (depth < 12 ? nest(depth + 1) : '') + '<w:p/>')))
  let model = read(nest(1))!
  for (let depth = 1; depth < 8; depth++) {
    const { paras, nestedTables, nestedTableAnchors } = model.rows[0]![0]!
    // The anchor 1 says that the inner table stands before the paragraph with that index, between
    // the number and the empty paragraph.
    expect([paras, nestedTableAnchors]).toEqual([[String(depth), ''], [1]])
    model = nestedTables![0]!
  }
  // The model is now the eighth level. The table inside it comes out as a single cell: the numbers
  // 9 to 12 on the way in, then one empty paragraph for each of those four levels on the way out.
  expect(model.rows[0]![0]!.nestedTables![0]!.rows).toEqual([[expect.objectContaining({ paras: ['9', '10', '11', '12', '', '', '', ''] })]])
})

test('hostile tables end without a model or with a small one', () => {
  const deep = 12_000
  // Deep enough that a reader calling itself once for each level would be likely to exhaust the
  // stack.
  const nested = `${'<w:tbl><w:tr><w:tc>'.repeat(deep)}${text('x')}${'</w:tc></w:tr></w:tbl>'.repeat(deep)}`
  expect(read(nested)!.rows).toHaveLength(1)
  // The same depth problem inside a paragraph: the text must survive 60,000 wrappers.
  const wrapped = table(row(cell(`<w:p>${'<w:ins>'.repeat(60_000)}<w:r><w:t>x</w:t></w:r>${'</w:ins>'.repeat(60_000)}</w:p>`)))
  expect(read(wrapped)!.rows[0]![0]!.richParas).toEqual([{ runs: [{ text: 'x' }] }])
  const huge = '<w:gridSpan w:val="4000000000"/>'
  // Both the gap and the span are cut to 1000 columns, so a number in the markup cannot make the
  // model huge.
  expect(spans(read(table(row(cell('', huge), '<w:gridBefore w:val="4000000000"/>') + row(cell(''))))!)).toEqual([[-1000, 1000], [1]])
  // An unclosed table, no table, a table without rows and a row without cells all give undefined,
  // not an empty model.
  for (const xml of ['<w:tbl>', '<w:p/>', table(''), table('<w:tr/>')]) expect(read(xml), xml).toBeUndefined()
})
