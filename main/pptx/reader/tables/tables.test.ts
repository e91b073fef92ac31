/*
 * Checks how a table's XML becomes cells with fills, borders and text, mostly by way of the whole
 * table reader and not of its helpers. Small tables are built as strings, parsed with the colours
 * of a test theme, and then reduced to colours or border sides that can be compared at a glance.
 * Style lists given as strings stand in for those of a presentation; without one, the gallery's
 * styles apply. The column counting is tested directly on plain objects. Each table is built
 * afresh, so the tests share no state and can run in any order.
 */
import { expect, test } from 'vitest'
import { THEME } from '../../../../test/fakes/pptx'
import { xmlParser } from '../../../office-graphics/xml'
import type { TableElement } from '../../model'
import { parseTheme } from '../theme/theme'
import { tableRowGridCols } from './cell-styles'
import { parseTable } from './tables'

const MEDIUM_2 = '{5C22544A-7EE6-4342-B048-85BDC9FD1C3A}'

interface TestTable {
  styleId?: string
  flags?: string
  tableStyles?: string
}

/** Each cell is what stands in its properties. */
function tableOf(rows: readonly (readonly string[])[], { styleId = MEDIUM_2, flags = '', tableStyles }: TestTable = {}): TableElement {
  // An empty string stands for a cell that states nothing, so what it shows comes from the style.
  const cells = (row: readonly string[]): string =>
    row.map(tcPr => `<a:tc><a:txBody><a:p><a:r><a:t>x</a:t></a:r></a:p></a:txBody>${tcPr || '<a:tcPr/>'}</a:tc>`).join('')
  const xml =
    `<a:tbl><a:tblPr ${flags}><a:tableStyleId>${styleId}</a:tableStyleId></a:tblPr><a:tblGrid>${'<a:gridCol w="9"/>'.repeat(rows[0]!.length)}</a:tblGrid>` +
    `${rows.map(row => `<a:tr h="7">${cells(row)}</a:tr>`).join('')}</a:tbl>`
  // The key is left out when no styles are given, as for a presentation without a table style
  // part.
  const ctx = { theme: parseTheme(THEME), mediaRels: new Map<string, string>(), ...(tableStyles && { tableStyles }) }
  return parseTable({}, xmlParser.parse(xml)[0]!, { originalXml: '' }, ctx)!
}

/**
 * Undefined stands for a cell without a fill as well as for one whose fill is not solid.
 */
const fillsOf = ({ rows }: TableElement): unknown[][] =>
  rows.map(row => row.map(({ fill }) => (fill?.type === 'solid' ? fill.color : undefined)))

test('the gallery paints header, bands and lines from the colours of the theme', () => {
  const table = tableOf(
    [
      ['', ''],
      ['', ''],
      ['', ''],
      ['', ''],
    ],
    { flags: 'firstRow="1" bandRow="1"' },
  )
  // Bands are counted from below the header: row 1 gives (1 - 1) % 2 = 0, the first band, row 2
  // the second and row 3 the first again.
  expect(fillsOf(table)).toEqual([
    ['#4472C4', '#4472C4'],
    ['#CDD4EA', '#CDD4EA'],
    ['#E8EBF5', '#E8EBF5'],
    ['#CDD4EA', '#CDD4EA'],
  ])
  expect(table.rows[0]![0]!.text!.paragraphs[0]!.runs).toMatchObject([{ bold: true, boldImplicit: true, color: '#FFFFFF' }])
  const white = { fill: { type: 'solid', color: '#FFFFFF' }, width: 12_700 }
  // Row 1 has no top line because that line is the bottom one of row 0. For the same reason the
  // second cell has no left line.
  expect(table.rows[1]!.map(({ borders }) => borders)).toEqual([
    { l: white, r: white, b: white },
    { r: white, b: white },
  ])
  // Without a header the count starts at row 0, which is in the first band. The last row is in no
  // band and takes its own fill.
  expect(fillsOf(tableOf([[''], ['']], { flags: 'bandRow="1" lastRow="1"' }))).toEqual([['#CDD4EA'], ['#4472C4']])
})

test('a cell that says "none" has none, whatever the style paints', () => {
  const off = '<a:tcPr anchor="ctr" marL="1"><a:lnR><a:noFill/></a:lnR><a:lnB w="3"/><a:noFill/></a:tcPr>'
  const [cell] = tableOf([
    [off, ''],
    ['', ''],
  ]).rows[0]!
  // The property must be absent, not merely undefined in effect: "none" overrides the style and is
  // then dropped.
  expect(cell).not.toHaveProperty('fill')
  // The right line is off by noFill. The bottom one states a width but no paint, and there is
  // still a line. The order of the names counts too.
  expect(Object.keys(cell!.borders!)).toEqual(['l', 't', 'b'])
  expect(cell!.text).toMatchObject({ anchor: 'middle', insets: { l: 1, t: 45_720 } })
})

test('styles that a presentation defines stand alone; those that this program added take nothing away', () => {
  const list = (id: string): string =>
    `<a:tblStyleLst><a:tblStyle styleId="${id}"><a:tblBg><a:fillRef idx="1"><a:schemeClr val="accent2"/></a:fillRef></a:tblBg>` +
    `<a:wholeTbl><a:tcStyle><a:tcBdr><a:left><a:lnRef idx="3"><a:schemeClr val="accent1"/></a:lnRef></a:left></a:tcBdr></a:tcStyle></a:wholeTbl></a:tblStyle></a:tblStyleLst>`
  // A list without styles, or with one under this program's own prefix, leaves the gallery in
  // force. The foreign style {1} switches it off, and {2} is found nowhere.
  for (const [tableStyles, styleId, fill] of [
    [undefined, MEDIUM_2, '#E8EBF5'],
    ['<a:tblStyleLst/>', MEDIUM_2, '#E8EBF5'],
    [list('{5EC7A0B1-0000-4000-9000-000000000001}'), MEDIUM_2, '#E8EBF5'],
    [list('{1}'), MEDIUM_2, undefined],
    [undefined, '{2}', undefined],
  ] as const) {
    expect(fillsOf(tableOf([['']], { styleId, tableStyles })), `${tableStyles} ${styleId}`).toEqual([[fill]])
  }
  const own = tableOf([['']], { styleId: '{1}', tableStyles: list('{1}') })
  expect(own.bgFill).toEqual({ type: 'solid', color: '#ED7D31' })
  // The reference gives the colour, and its idx 3 picks the third line style of the theme for the
  // width. The style says nothing about other edges, so they are missing.
  expect(own.rows[0]![0]!.borders).toEqual({ l: { fill: { type: 'solid', color: '#4472C4' }, width: 19_050 } })
})

test('a header takes the colour that its style refers to', () => {
  const header = '<a:firstRow><a:tcStyle><a:tcBdr/><a:fillRef idx="1"><a:schemeClr val="accent1"/></a:fillRef></a:tcStyle></a:firstRow>'
  const tableStyles = `<a:tblStyleLst><a:tblStyle styleId="{1}">${header}</a:tblStyle></a:tblStyleLst>`
  expect(fillsOf(tableOf([[''], ['']], { styleId: '{1}', flags: 'firstRow="1"', tableStyles }))).toEqual([['#4472C4'], [undefined]])
})

test('bands, header and columns have lines of their own, of which the strongest part wins, and texts the font of the style', () => {
  // An empty colour writes a line with noFill, which says that there is to be none; that differs
  // from leaving the edge out.
  const line = (edge: string, color: string): string =>
    `<a:${edge}><a:ln w="9"><a:${color ? 'solidFill' : 'noFill'}>${color && `<a:srgbClr val="${color}"/>`}</a:${color ? 'solidFill' : 'noFill'}></a:ln></a:${edge}>`
  const part = (name: string, lines: string, text = ''): string =>
    `<a:${name}>${text}<a:tcStyle><a:tcBdr>${lines}</a:tcBdr></a:tcStyle></a:${name}>`
  const style = [
    part('wholeTbl', line('insideH', '111111') + line('bottom', '111111'), '<a:tcTxStyle><a:fontRef idx="major"/></a:tcTxStyle>'),
    part('band1H', line('top', '222222') + line('bottom', '222222')),
    part('firstCol', line('right', '333333') + line('insideH', '')),
    part('firstRow', line('bottom', '444444')),
  ].join('')
  const tableStyles = `<a:tblStyleLst><a:tblStyle styleId="{1}">${style}</a:tblStyle></a:tblStyleLst>`
  const rows = [0, 1, 2, 3].map(() => ['', ''])
  const table = tableOf(rows, { styleId: '{1}', flags: 'firstRow="1" firstCol="1" bandRow="1"', tableStyles })
  // Each border shrinks to its side and the first digit of its colour, so "b4" is a bottom line
  // that the header row gave.
  const colours = table.rows.map(row =>
    row.map(({ borders = {} }) =>
      Object.entries(borders).map(([side, { fill }]) => side + (fill.type === 'solid' ? fill.color.slice(1, 2) : '')),
    ),
  )
  // In the first column, the "none" of firstCol beats the bands between rows, so rows 1 and 2 have
  // no bottom line. In row 2, the second cell takes the top line of the band below, which outranks
  // the inner line of wholeTbl. In the last row the bottom is an outer edge, about which firstCol
  // says nothing, so the band's line stays.
  expect(colours).toEqual([
    [['r3', 'b4'], ['b4']],
    [['r3'], ['b2']],
    [['r3'], ['b2']],
    [['r3', 'b2'], ['b2']],
  ])
  expect(table.rows[1]![0]!.text!.paragraphs[0]!.runs[0]!.fontFamily).toBe(parseTheme(THEME)!.majorFont)
  // The second look of the gallery has lines between its rows.
  const light = tableOf(rows, { styleId: '{69012ECD-51FC-41F1-AA8D-1B2483CD663E}', flags: 'bandRow="1"' })
  expect(light.rows.map(([cell]) => 'b' in cell!.borders!)).toEqual([true, true, true, true])
})

test('cells find their columns whether or not the file lists those that a wide one covers', () => {
  for (const [row, columns] of [
    [
      [{ gridSpan: 3 }, { merged: true }, { merged: true }],
      [0, 1, 2],
    ],
    [
      [{ gridSpan: 3 }, {}],
      [0, 3],
    ],
    [[], []],
  ] as const) {
    // With both covered cells listed, each cell moves on by one column. With them left out, the
    // wide cell moves on by three, so its neighbour stands in column 3.
    expect(tableRowGridCols(row)).toEqual(columns)
  }
})
