/*
 * Checks formulas in tables at two levels. The first test hands formula texts to `valueOf` with a
 * small grid of numbers. The others build a Word table whose third column holds formula fields,
 * change a number or delete a row with editor commands, and compare the results shown, partly
 * after saving and opening again. `cellXml` writes the cells for both from a short notation.
 */
import type { Node } from 'prosemirror-model'
import { TextSelection, type Command } from 'prosemirror-state'
import { expect, test } from 'vitest'
import { docxBytes } from '../../../../test/fakes/docx'
import { openFile, type OpenedFile } from '../../../../test/fakes/docs-file'
import { liveLines } from '../../model/live-text'
import { valueOf, type Decimal } from './expression'

test('formulas of tables give what word processors give', () => {
  // The formula stands in C3, as row and column count from 0: ABOVE adds 3 + 6, LEFT 7 + 8. An
  // empty cell is 0 in `A1+1` but is left out of AVERAGE, which gives 21 / 4.
  const rows = [
    [undefined, 2, 3],
    [4, undefined, 6],
    [7, 8, undefined],
  ]
  const reckoned = (formula: string, decimal: Decimal = '.') => valueOf(formula, { row: 2, column: 2, rows }, decimal)
  for (const [formula, expected] of [
    ['SUM(ABOVE)', 9],
    ['sum(left) * 2', 30],
    ['B1*C2', 12],
    ['A1+1', 1],
    ['AVERAGE(A1:B3)', 5.25],
    ['ROUND(C2 / (2 + 2), 1) - 10%', 1.4],
    ['MAX(B1;C1;A3)', 7],
    ['-B1^2', 4],
    ['SUM(Prices B2)', undefined],
    ['ooow:sum B1:C2', 11],
    ['1/0', undefined],
    ['2 3', undefined],
  ] as const) {
    expect([formula, reckoned(formula)]).toEqual([formula, expected])
  }
  expect(reckoned('B1*0,23', ',')).toBeCloseTo(0.46)
})

const run = (content: string): string => `<w:r>${content}</w:r>`
const mark = (type: string): string => run(`<w:fldChar w:fldCharType="${type}"/>`)
/**
 * '5 = A1*B1' becomes a field that shows 5 and has the instruction `=A1*B1`; a text without ' = '
 * becomes a plain run.
 */
const cellXml = (text: string): string => {
  const [shown = '', instruction] = text.split(' = ')
  const words = run(`<w:t>${shown}</w:t>`)
  const field = `${mark('begin')}${run(`<w:instrText>=${instruction}</w:instrText>`)}${mark('separate')}${words}${mark('end')}`
  return `<w:tc><w:p>${instruction ? field : words}</w:p></w:tc>`
}

// The first cell goes from 3 to 10: 10 * 1250.50 = 12505, and with 200 the sum is 12705. In the
// last case 4000 was never 3 * 1250.50, so product and sum stay.
test.each([
  [
    'with a comma',
    ['3', '1.250,50', '3.751,50 = A1*B1 \\# "#.##0,00"', '10', '20,00', '200 = A2*B2', '3.951,50 = SUM(ABOVE) \\# "#.##0,00"'],
    '12.505,00',
    '12.705,00',
  ],
  [
    'with a point',
    ['3', '$1,250.50', '$3,751.50 = A1*B1 \\# "$#,##0.00"', '10', '$20.00', '200 = A2*B2', '$3,951.50 = SUM(C1:C2) \\# "$#,##0.00"'],
    '$12,505.00',
    '$12,705.00',
  ],
  [
    'that somebody wrote over',
    ['3', '1.250,50', '4.000,00 = A1*B1', '10', '20,00', '200 = A2*B2', '4.200,00 = SUM(ABOVE)'],
    '4.000,00',
    '4.200,00',
  ],
])('results of a table %s follow its numbers, also those made of others', async (_, cells, product, sum) => {
  const [first, second, last] = [cells.slice(0, 3), cells.slice(3, 6), ['', '', cells[6]!]].map(
    row => `<w:tr>${row.map(cellXml).join('')}</w:tr>`,
  )
  const grid = `<w:tblGrid>${'<w:gridCol w:w="2000"/>'.repeat(3)}</w:tblGrid>`
  const file = await openFile(await docxBytes(`<w:tbl>${grid}${first}${second}${last}</w:tbl><w:p/>`))
  const write: Command = ({ doc, tr }, dispatch) => {
    const { $from } = TextSelection.atStart(doc)
    dispatch!(tr.insertText('10', $from.pos, $from.end()))
    return true
  }
  file.run(write)
  const text = liveLines((await file.reopened()).state.doc)
  expect([text[2], text[8]]).toEqual([product, sum])
})

test('formulas go on naming their cells when rows come and go', async () => {
  const row = (...cells: string[]): string => `<w:tr>${cells.map(cellXml).join('')}</w:tr>`
  const rows = row('1', '5', '5 = A1*B1') + row('1', '5', '5 = A2*B2') + row('2', '5', '10 = A3*B3') + row('', '', '20 = SUM(C1:C3)')
  const grid = `<w:tblGrid>${'<w:gridCol w:w="2000"/>'.repeat(3)}</w:tblGrid>`
  const file = await openFile(await docxBytes(`<w:tbl>${grid}${rows}</w:tbl><w:p/>`))
  // The place before a row: 1 steps into the table, then come the sizes of the rows above.
  const atRow = (doc: Node, index: number): number =>
    1 + doc.firstChild!.children.slice(0, index).reduce((sum, { nodeSize }) => sum + nodeSize, 0)
  const drop =
    (index: number): Command =>
    ({ doc, tr }, dispatch) => (dispatch!(tr.delete(atRow(doc, index), atRow(doc, index + 1))), true)
  // Three steps lead into row, cell and paragraph, so this replaces just the first character of
  // the first cell.
  const write =
    (index: number, text: string): Command =>
    ({ doc, tr }, dispatch) => (dispatch!(tr.insertText(text, atRow(doc, index) + 3, atRow(doc, index) + 4)), true)
  const results = ({ state }: OpenedFile): string[] => state.doc.firstChild!.children.map(one => liveLines(one).at(-1)!)

  file.run(drop(0))
  expect(results(file)).toEqual(['5', '10', '15'])
  const reopened = await file.reopened()
  // With the first row gone, each reference moves up by one and the range of the sum shrinks.
  expect(reopened.xml.match(/(?<=<w:instrText[^>]*>)[^<]*/g)).toEqual(['=A1*B1', '=A2*B2', '=SUM(C1:C2)'])
  reopened.run(write(1, '4'))
  expect(results(reopened)).toEqual(['5', '20', '25'])
  reopened.run(drop(1))
  expect(results(reopened)).toEqual(['5', '5'])
})
