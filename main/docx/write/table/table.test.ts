/*
 * Checks the markup that `generateTableModelXml` writes for a table model. Each test passes a few
 * fields to `write`, which fills in a table of one empty cell, and the helpers cut out the table
 * properties, the row properties or the cell content. Since exact text is compared, the order of
 * elements and attributes counts as much as their values.
 */
import { expect, test } from 'vitest'
import type { TableCellModel, TableModel } from '../../model'
import { generateTableModelXml } from './table'

const text = (value: string, fields: Partial<TableCellModel> = {}): TableCellModel => ({ paras: [value], ...fields })
const write = (fields: Partial<TableModel>): string => generateTableModelXml({ rows: [[text('')]], ...fields })
const tblPr = (fields: Partial<TableModel>): string => /<w:tblPr>(.*?)<\/w:tblPr>/.exec(write(fields))![1]!
const row = (fields: Partial<TableModel>): string => /<w:tr>(.*?)<w:tc>/.exec(write(fields))![1]!
/**
 * The match is greedy, so it runs to the last closing tag and keeps nested tables whole.
 */
const cell = (model: TableCellModel): string => /<w:tc>(.*)<\/w:tc>/.exec(write({ rows: [[model]] }))![1]!
/**
 * A lone column takes the full text width of 9360.
 */
const WIDTH = '<w:tcW w:w="9360" w:type="dxa"/>'
const r = (value: string): string => `<w:r><w:t xml:space="preserve">${value}</w:t></w:r>`

test('columns share the text width unless they have widths that fit', () => {
  const grid = (fields: Partial<TableModel>): string[] =>
    Array.from(
      write({ rows: [[text('a'), text('b', { colSpan: 2 })]], ...fields }).matchAll(/<w:gridCol w:w="(\d+)"/g),
      ([, width]) => width!,
    )
  // A span of 2 makes three columns, and 9360 / 3 is 3120.
  expect(grid({})).toEqual(['3120', '3120', '3120'])
  expect(grid({ colWidthsPct: [50, 25, 25] })).toEqual(['4680', '2340', '2340'])
  // Widths are rounded, and 0 is raised to 1. Two widths for three columns do not fit, so the next
  // case falls back to equal shares.
  expect(grid({ colWidthsTwips: [100.4, 0, 300] })).toEqual(['100', '1', '300'])
  expect(grid({ colWidthsTwips: [100, 200] })).toEqual(['3120', '3120', '3120'])
})

test('table properties stand in schema order', () => {
  const line = (side: string): string => `<w:${side} w:val="single" w:sz="4" w:space="0" w:color="auto"/>`
  const borders = `<w:tblBorders>${['top', 'left', 'bottom', 'right', 'insideH', 'insideV'].map(line).join('')}</w:tblBorders>`
  expect(tblPr({})).toBe(`<w:tblW w:w="9360" w:type="dxa"/>${borders}<w:tblLayout w:type="fixed"/>`)
  // A table 6000 wide on the right starts at 9360 - 6000 = 3360. An empty border record gives an
  // empty element instead of default lines. A style without a look gets the default one, whose
  // bits 0x20, 0x80 and 0x400 add up to `04A0`.
  expect(
    tblPr({
      tblStyleId: 'TableGrid',
      floatSide: 'right',
      bidiVisual: true,
      colWidthsTwips: [6000],
      align: 'center',
      indentTwips: 9.6,
      borders: {},
      cellMarTwips: { right: 5, top: 1 },
    }),
  ).toBe(
    '<w:tblStyle w:val="TableGrid"/><w:tblpPr w:vertAnchor="page" w:horzAnchor="page" w:tblpX="3360" w:tblpY="0"/><w:tblOverlap w:val="overlap"/>' +
      '<w:bidiVisual/><w:tblW w:w="6000" w:type="dxa"/><w:jc w:val="center"/><w:tblInd w:w="10" w:type="dxa"/><w:tblBorders/><w:tblLayout w:type="fixed"/>' +
      '<w:tblCellMar><w:top w:w="1" w:type="dxa"/><w:right w:w="5" w:type="dxa"/></w:tblCellMar>' +
      '<w:tblLook w:val="04A0" w:firstRow="1" w:lastRow="0" w:firstColumn="1" w:lastColumn="0" w:noHBand="0" w:noVBand="1"/>',
  )
  // A position is enough to float without a side. The distance of -3 is raised to 0, and distances
  // not given are left out.
  expect(tblPr({ autoFit: 'window', floatPos: { xTwips: 5000, yTwips: 7, distanceTwips: { left: -3 } } })).toContain(
    '<w:tblpPr w:leftFromText="0" w:vertAnchor="page" w:horzAnchor="page" w:tblpX="5000" w:tblpY="7"/><w:tblOverlap w:val="overlap"/><w:tblW w:w="5000" w:type="pct"/>',
  )
  // A side of null stops the floating although a position is there, and an empty style id counts
  // as no style, so no look is written either.
  expect(tblPr({ autoLayout: true, floatSide: null, floatPos: { xTwips: 1, yTwips: 1 }, tblStyleId: '', align: 'left' })).toBe(
    `<w:tblW w:w="0" w:type="auto"/>${borders}<w:tblLayout w:type="autofit"/>`,
  )
})

test('rows keep their properties where the model says nothing else', () => {
  // The gap spans two of three columns, so it becomes 2 * 3120 = 6240 before the row instead of a
  // cell. The model overrules the raw properties: its header flag replaces the stored one, and a
  // stored height goes when the model has none, which leaves no `w:trPr` at all. What the model
  // does not cover, such as `w:ins` and `w:cantSplit`, stays.
  const rows: [Partial<TableModel>, string][] = [
    [{}, ''],
    [
      { rows: [[text('', { gridGap: true, colSpan: 2 }), text('a')]] },
      '<w:trPr><w:gridBefore w:val="2"/><w:wBefore w:w="6240" w:type="dxa"/></w:trPr>',
    ],
    [{ repeatHeaderRows: [true] }, '<w:trPr><w:tblHeader/></w:trPr>'],
    [
      {
        repeatHeaderRows: [true],
        rowHeightsTwips: [300],
        rowHeightRules: ['exact'],
        rawTrPrs: ['<w:trPr><w:tblHeader w:val="0"/><w:ins/></w:trPr>'],
      },
      '<w:trPr><w:tblHeader/><w:trHeight w:val="300" w:hRule="exact"/><w:ins/></w:trPr>',
    ],
    [{ rawTrPrs: ['<w:trPr><w:trHeight w:val="5"/></w:trPr>'] }, ''],
    [{ rawTrPrs: ['<w:trPr><w:cantSplit/><w:tblHeader/></w:trPr>'], repeatHeaderRows: [false] }, '<w:trPr><w:cantSplit/></w:trPr>'],
  ]
  for (const [fields, expected] of rows) expect(row(fields)).toBe(expected)
})

test('cells keep their properties, and always end with a paragraph', () => {
  const nested: TableModel = { rows: [[text('in')]] }
  const inner = generateTableModelXml(nested)
  const del = { kind: 'del', author: 'A', id: '1' } as const
  const mark = '<w:pPr><w:rPr><w:del w:id="1" w:author="A"/></w:rPr></w:pPr>'
  // Two anchors serve three nested tables: the first two stand before paragraph 0, the third
  // follows the text and needs an empty paragraph after it to end the cell. Of two deleted
  // paragraphs only the first carries the mark, as the last one closes the cell. The raw shading
  // goes because the model names no fill, while `w:noWrap` stays.
  const rows: [TableCellModel, string][] = [
    [{ paras: [] }, `<w:tcPr>${WIDTH}</w:tcPr><w:p></w:p>`],
    [
      text('a', {
        rawTcPr: '<w:tcPr><w:tcW w:w="1"/><w:shd/><w:noWrap/></w:tcPr>',
        vMerge: 'continue',
        borders: { top: { style: 'nil' } },
      }),
      `<w:tcPr>${WIDTH}<w:vMerge/><w:tcBorders><w:top w:val="nil"/></w:tcBorders><w:noWrap/></w:tcPr><w:p>${r('a')}</w:p>`,
    ],
    [
      text('a', { nestedTables: [nested, nested, nested], nestedTableAnchors: [0, 0] }),
      `<w:tcPr>${WIDTH}</w:tcPr>${inner}${inner}<w:p>${r('a')}</w:p>${inner}<w:p/>`,
    ],
    [
      {
        paras: [],
        richParas: [
          { runs: [], blockRevision: del },
          { runs: [], blockRevision: del },
        ],
      },
      `<w:tcPr>${WIDTH}</w:tcPr><w:p>${mark}</w:p><w:p></w:p>`,
    ],
    [
      { paras: [], richParas: [{ runs: [], align: 'center', list: { kind: 'bullet', numId: '1', ilvl: 2 } }] },
      `<w:tcPr>${WIDTH}</w:tcPr><w:p><w:pPr><w:numPr><w:ilvl w:val="2"/><w:numId w:val="1"/></w:numPr><w:jc w:val="center"/></w:pPr></w:p>`,
    ],
  ]
  for (const [model, expected] of rows) expect(cell(model)).toBe(expected)
})
