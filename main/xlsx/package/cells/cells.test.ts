/*
 * Checks how the text of a worksheet changes when cells are edited, filled or given formula
 * results, and how stored values are read back. Small helpers build edits and fills, which become
 * one CellChanges; that object then goes through the shared formula step and the cell transform,
 * and the resulting text is compared character by character. Single cells, explicit positions, the
 * dimension and shared texts are also tested directly. Rows and columns count from 0 in edits,
 * fills and areas, but from 1 in the XML, so row 1, column 1 is B2.
 */
import { expect, test } from 'vitest'
import { testWorkbook } from '../../../../test/fakes/workbook-parts'
import { PackageEditor } from '../../../office-graphics/package'
import { memorySource } from '../../../../test/fakes/memory-source'
import type { CellScalar } from '../../contract'
import { StylesheetEditor } from '../styles/stylesheet'
import { CellChanges, type BulkConstantFill, type FormulaValue } from './cell-changes'
import { applyEditToCellXml, patchFormulaCachedValue, type CellEdit } from './cell-text'
import { readCellValues } from './cell-values'
import { updateDimension } from './dimension'
import { withExplicitPositions } from './positions'
import { materializeEditedSharedFormulaGroups } from './shared-formulas'
import { SharedItems } from './shared-items'
import { transformWorksheetCells } from './splice-cells'

/**
 * Lifts value and formula out of the nested cell, so that a test case can name them beside the
 * other fields of an edit.
 */
type Edit = Partial<CellEdit> & { value?: CellScalar; formula?: string }

/**
 * The rest is spread last, so a case can override writeValue. Without any options the edit writes
 * null, which clears the cell.
 */
const edit = (row: number, column: number, { value = null, formula, ...rest }: Edit): CellEdit => ({
  sheetName: 'S',
  row,
  column,
  writeValue: true,
  cell: { value, formula },
  ...rest,
})
/**
 * Both corners belong to the fill, so fill(0, 3, 0, 3, 2) covers D1 alone.
 */
const fill = (startRow: number, startColumn: number, endRow: number, endColumn: number, value: CellScalar): BulkConstantFill => {
  return { sheetName: 'S', startRow, startColumn, endRow, endColumn, value }
}
/**
 * The element after the rows shows that what follows sheetData survives.
 */
const data = (rows: string): string => `<worksheet><sheetData>${rows}</sheetData><x/></worksheet>`

/**
 * Shared formulas have to be resolved before the transform, because the transform may overwrite
 * the cell that holds their text. The slice cuts off the wrapper of data: 22 characters before the
 * rows and 28 after them. It fits only while sheetData keeps exactly that wrapper.
 */
function change(rows: string, edits: CellEdit[], fills: BulkConstantFill[] = [], formulaValues: FormulaValue[] = []): string {
  const changes = new CellChanges({ edits, fills, formulaValues })
  return transformWorksheetCells(materializeEditedSharedFormulaGroups(data(rows), changes), changes).slice(22, -28)
}

test('a cell is written for its kind of value and keeps its format', () => {
  // Only the format s="5" may outlive a new value. The old type and cm describe the old content,
  // and a number left with t="s" would be read as an index into the shared texts.
  const old = '<c r="B2" s="5" t="s" cm="1"><v>12</v></c>'
  // The second run of the rich case turns bold off, has no size and names its color "red", which
  // is not six hex digits. No property remains, so that run is written without an rPr element.
  const bold = { text: 'a', bold: true, italic: false, underline: false, strikethrough: false, color: '#ff0000', size: 10.5 }
  for (const [cell, change, written] of [
    [old, { value: 3 }, '<c r="B2" s="5"><v>3</v></c>'],
    [old, { value: 1e21 }, '<c r="B2" s="5"><v>1e+21</v></c>'],
    [old, { value: null }, '<c r="B2" s="5"/>'],
    ['', { value: null }, ''],
    ['<c r="B2"><v>1</v></c>', { value: null }, ''],
    [old, { value: true }, '<c r="B2" s="5" t="b"><v>1</v></c>'],
    ['', { value: 'a<b & "c"' }, '<c r="B2" t="inlineStr"><is><t xml:space="preserve">a&lt;b &amp; "c"</t></is></c>'],
    ['', { value: '#N/A' }, '<c r="B2" t="e"><v>#N/A</v></c>'],
    ['', { value: '#N/A yet' }, '<c r="B2" t="inlineStr"><is><t xml:space="preserve">#N/A yet</t></is></c>'],
    [
      '',
      { value: 'a\u000Bb_x000B_ \uFFFF\n' },
      '<c r="B2" t="inlineStr"><is><t xml:space="preserve">a_x000B_b_x005F_x000B_ _xFFFF_\n</t></is></c>',
    ],
    ['', { value: 1, formula: '=ifs(A1>0,"R$&")' }, '<c r="B2"><f>_xlfn.IFS(A1&gt;0,"R$&amp;")</f></c>'],
    [
      '',
      { value: 'ab', rich: [bold, { ...bold, text: 'b', bold: false, color: 'red', size: undefined }] },
      '<c r="B2" t="inlineStr"><is><r><rPr><b/><sz val="10.5"/><color rgb="FFFF0000"/></rPr><t xml:space="preserve">a</t></r><r><t xml:space="preserve">b</t></r></is></c>',
    ],
    [old, { writeValue: false, styleReset: true }, '<c r="B2" s="0" t="s" cm="1"><v>12</v></c>'],
    ['<c r="B2"><v>1</v></c>', { writeValue: false, styleReset: true }, '<c r="B2" s="0"><v>1</v></c>'],
  ] as [string, Edit, string][]) {
    // No stylesheet is passed, so styleReset alone yields format 0, written out as s="0" even
    // where the cell had no format.
    expect(applyEditToCellXml(cell, 1, 1, edit(1, 1, change))).toBe(written)
  }
})

test('a new cell has the format of its row, or that of its column', () => {
  // B1 lies both in row 1 with format 7 and in column B with format 4, and the row wins. B2 has no
  // formatted row and takes 4 from its column, while A2 has neither. The existing A1 stays without
  // a format.
  const xml =
    '<worksheet><cols><col min="2" max="3" style="4"/></cols><sheetData><row r="1" s="7" customFormat="1"><c r="A1"><v>0</v></c></row></sheetData></worksheet>'
  // The last edit writes no value and names no format. Its column is still listed among those to
  // create, but the text stays empty, so C3 must not appear.
  const edits = [edit(0, 1, { value: 1 }), edit(1, 0, { value: 1 }), edit(1, 1, { value: 1 }), edit(2, 2, { writeValue: false })]
  const saved = transformWorksheetCells(xml, new CellChanges({ edits, fills: [fill(0, 3, 0, 3, 2)], formulaValues: [] }))
  expect(saved.match(/<c r.*?><v>/g)).toEqual([
    '<c r="A1"><v>',
    '<c r="B1" s="7"><v>',
    '<c r="D1" s="7"><v>',
    '<c r="A2"><v>',
    '<c r="B2" s="4"><v>',
  ])
  expect(saved).not.toContain('C3')
})

test('an empty cell that gets a format of its own stays in its column', () => {
  const styles = new StylesheetEditor('<styleSheet><fonts><font/></fonts><fills><fill/></fills><cellXfs><xf/><xf/></cellXfs></styleSheet>')
  // Built on format 1, that of the columns, not on 0. The edits below must arrive at the same
  // index, which shows that a missing cell starts from its column's format.
  const bold = styles.resolveStyle(1, { bold: true })
  const xml = '<worksheet><cols><col min="1" max="9" style="1"/></cols><sheetData><row r="1"/></sheetData></worksheet>'
  // Row 1 is there without cells and row 5 is not there at all, so both ways of making a cell are
  // covered.
  const edits = [0, 4].map(row => edit(row, 2, { writeValue: false, style: { bold: true } }))
  const saved = transformWorksheetCells(xml, new CellChanges({ edits, fills: [], formulaValues: [] }, styles))
  expect(saved).toContain(`<row r="1"><c r="C1" s="${bold}"/></row><row r="5"><c r="C5" s="${bold}"/></row>`)
})

test('formats build on one another in the order of the edits', () => {
  const styles = new StylesheetEditor('<styleSheet><fonts><font/></fonts><fills><fill/></fills><cellXfs><xf/></cellXfs></styleSheet>')
  const bold = styles.resolveStyle(0, { bold: true })
  const boldItalic = styles.resolveStyle(bold, { italic: true })
  const italic = styles.resolveStyle(0, { italic: true })
  const after = (...edits: Edit[]): string => {
    const changes = new CellChanges({ edits: edits.map(one => edit(0, 0, one)), fills: [], formulaValues: [] }, styles)
    return transformWorksheetCells(data(''), changes).slice(22, -28)
  }
  const first = { value: 1, style: { bold: true } }
  // An edit without a style keeps the format that the edit before it left in the cell.
  expect(after(first, { value: 2 })).toBe(`<row r="1"><c r="A1" s="${bold}"><v>2</v></c></row>`)
  expect(after(first, { writeValue: false, style: { italic: true } })).toBe(`<row r="1"><c r="A1" s="${boldItalic}"><v>1</v></c></row>`)
  // The reset makes the style build on format 0 instead of the bold one, so only italic is left.
  expect(after(first, { writeValue: false, style: { italic: true }, styleReset: true })).toBe(
    `<row r="1"><c r="A1" s="${italic}"><v>1</v></c></row>`,
  )
})

test('cells and rows land in their order, and all others stay as they are', () => {
  // Clearing a missing cell gives no text, so A4 brings no row 4 with it, and a cleared E1 without
  // a format disappears. Blanks between elements, the spans attribute and a row inside an XML
  // comment stay untouched.
  for (const [rows, edits, written] of [
    [
      '<row r="1"><c r="A1"/></row> <row r="3" />',
      [edit(1, 1, { value: 1 })],
      '<row r="1"><c r="A1"/></row> <row r="2"><c r="B2"><v>1</v></c></row><row r="3" />',
    ],
    [
      '<row r="1"><c r="A1"/></row>',
      [edit(4, 0, { value: 1 }), edit(3, 0, {})],
      '<row r="1"><c r="A1"/></row><row r="5"><c r="A5"><v>1</v></c></row>',
    ],
    [
      '<row r="1" spans="1:2"><c r="A1"/> <c r="E1"><v>5</v></c></row>',
      [edit(0, 2, { value: 1 }), edit(0, 5, { value: 2 }), edit(0, 4, {})],
      '<row r="1" spans="1:2"><c r="A1"/> <c r="C1"><v>1</v></c><c r="F1"><v>2</v></c></row>',
    ],
    ['<row r="5" ht="20"/>', [edit(4, 1, { value: 1 })], '<row r="5" ht="20"><c r="B5"><v>1</v></c></row>'],
    ['<!--<row r="1"/>--><row r="2"/>', [edit(1, 0, {})], '<!--<row r="1"/>--><row r="2"/>'],
  ] as [string, CellEdit[], string][]) {
    expect(change(rows, edits)).toBe(written)
  }
  // A self-closing sheetData has no inside to insert into and must be opened first.
  const changes = new CellChanges({ edits: [edit(0, 0, { value: 1 })], fills: [], formulaValues: [] })
  expect(transformWorksheetCells('<worksheet><sheetData /></worksheet>', changes)).toBe(
    '<worksheet><sheetData><row r="1"><c r="A1"><v>1</v></c></row></sheetData></worksheet>',
  )
  expect(() => transformWorksheetCells('<worksheet/>', changes)).toThrow('Worksheet has no sheetData element.')
})

test('fills come before edits, the later of two fills counts, and a cleared area costs what it holds', () => {
  const v = (address: string, value: number): string => `<c r="${address}"><v>${value}</v></c>`
  // The fills cut the sheet into three bands. In row 2 both apply: A2 first gets 0 and then 5 from
  // the later fill, while B2 gets 0, which the edit replaces with 9.
  expect(change('', [edit(1, 1, { value: 9 })], [fill(0, 0, 1, 1, 0), fill(1, 0, 2, 0, 5)])).toBe(
    `<row r="1">${v('A1', 0)}${v('B1', 0)}</row><row r="2">${v('A2', 5)}${v('B2', 9)}</row><row r="3">${v('A3', 5)}</row>`,
  )
  // Clearing the whole sheet counts as no text at all and creates no cells. C7 vanishes because it
  // has no format, and D7 keeps only its format.
  expect(change(`<row r="7">${v('C7', 1)}<c r="D7" s="1"><v>2</v></c></row>`, [], [fill(0, 0, 1_048_575, 16_383, null)])).toBe(
    '<row r="7"><c r="D7" s="1"/></row>',
  )
  // The same area with zeros would be 1,048,576 × 16,384 cells of up to 30 characters, about 515
  // billion in all. The constructor throws before any text is built.
  expect(() => change('', [], [fill(0, 0, 1_048_575, 16_383, 0)])).toThrow('The filled areas are too large to save')
})

test('shared texts are found whatever prefix their program gives to elements', () => {
  const namespace = 'http://schemas.openxmlformats.org/spreadsheetml/2006/main'
  // The empty item still takes index 1, and an index past the end gives undefined.
  const texts = new SharedItems(`<x:sst xmlns:x="${namespace}"><x:si><x:t>a</x:t></x:si><x:si/></x:sst>`, item => item)
  expect([texts.get(0), texts.get(1), texts.get(2)]).toEqual(['<si><t>a</t></si>', '<si/>', undefined])
})

test('formula results are stored beside their formula, and nowhere else', () => {
  for (const [value, cell] of [
    [42, '<c r="C1" s="1"><f>A1*2</f><v>42</v></c>'],
    ['x', '<c r="C1" s="1" t="str"><f>A1*2</f><v>x</v></c>'],
    ['#N/A', '<c r="C1" s="1" t="e"><f>A1*2</f><v>#N/A</v></c>'],
    [true, '<c r="C1" s="1" t="b"><f>A1*2</f><v>1</v></c>'],
    [null, '<c r="C1" s="1"><f>A1*2</f></c>'],
  ] as const) {
    // The old cell is marked as a text, so the type has to be replaced or removed along with the
    // value. For null both the type and the v element go.
    expect(patchFormulaCachedValue('<c r="C1" s="1" t="str"><f>A1*2</f><v>old</v></c>', value)).toBe(cell)
  }
  const rows = '<row r="1"><c r="A1"><v>1</v></c></row>'
  // A1 holds no formula and row 4 does not exist: a result neither overwrites a plain value nor
  // creates a cell.
  expect(
    change(
      rows,
      [],
      [],
      [
        { row: 0, column: 0, value: 5 },
        { row: 3, column: 0, value: 5 },
      ],
    ),
  ).toBe(rows)
  // Results are applied after the edits of the same cell, so a formula that has just been written
  // already gets its value.
  expect(change(rows, [edit(0, 1, { formula: 'A1' })], [], [{ row: 0, column: 1, value: 5 }])).toContain('<c r="B1"><f>A1</f><v>5</v></c>')
})

test('cells whose shared formula is overwritten get formulas of their own', () => {
  const shared = (row: number, content = '<f t="shared" si="0"/>'): string => `<row r="${row}"><c r="A${row}">${content}<v>7</v></c></row>`
  // Moved two rows down to A3, B1 becomes B3, while XFD$1 keeps its row because of the dollar
  // sign.
  const anchor = shared(1, '<f t="shared" ref="A1:A3" si="0">B1*2&gt;XFD$1</f>')
  const rows = anchor + shared(2) + shared(3)
  expect(change(rows, [edit(0, 0, { value: 1 }), edit(1, 0, { value: 2 })])).toBe(
    `<row r="1"><c r="A1"><v>1</v></c></row><row r="2"><c r="A2"><v>2</v></c></row>${shared(3, '<f>B3*2&gt;XFD$1</f>')}`,
  )
  // A change of format alone leaves the formula in place, so the group stays shared.
  expect(change(rows, [edit(0, 0, { writeValue: false, styleReset: true })])).toBe(rows.replace('r="A1"', 'r="A1" s="0"'))
  // A1 still holds the formula text, so A3 can go on referring to it.
  expect(change(rows, [edit(1, 0, { value: 2 })])).toContain('<c r="A3"><f t="shared" si="0"/>')
  // Moved cells may stand before the one that has the formula.
  const below = shared(1) + shared(2, '<f t="shared" ref="A1:A2" si="0">B2</f>')
  // Here the formula moves up: B2 in A2 becomes B1 in A1.
  expect(change(below, [edit(1, 0, { value: 2 })])).toBe(`${shared(1, '<f>B1</f>')}<row r="2"><c r="A2"><v>2</v></c></row>`)
})

test('positions that a program left out are written out before anything moves', () => {
  // A row without a number follows the one before it, so the row after 4 is 5. Cells count on in
  // the same way: after E1 comes F1.
  const rows = '<row><c><v>1</v></c><c><v>2</v></c></row><row r="4"><c/></row><row/>'
  expect(withExplicitPositions(data(rows))).toBe(
    data('<row r="1"><c r="A1"><v>1</v></c><c r="B1"><v>2</v></c></row><row r="4"><c r="A4"/></row><row r="5"/>'),
  )
  // Also where only some are missing.
  expect(withExplicitPositions(data('<row r="1" spans="1:3"><c r="A1"/><c s="1"/><c t="s" r="E1"/><c/></row>'))).toBe(
    data('<row r="1" spans="1:3"><c r="A1"/><c s="1" r="B1"/><c t="s" r="E1"/><c r="F1"/></row>'),
  )
  const explicit = data('<row spans="1:2" r="1"><c s="1" r="A1"/><c r="B1"><v>1</v></c></row>')
  expect(withExplicitPositions(explicit)).toBe(explicit)
})

test('the dimension covers every cell', () => {
  // This is E20. A dimension that already contains it stays as it is, and a sheet without one gets
  // a new element after sheetPr.
  const changed = { startRow: 19, startColumn: 4, endRow: 19, endColumn: 4 }
  const cells = '<sheetData><row r="3"><c r="B3"/><c r="C3"/></row><row r="20"><c r="E20"/></row></sheetData>'
  for (const [before, after] of [
    ['<dimension ref="A1:C10"/>', '<dimension ref="A1:E20"/>'],
    ['<dimension ref="C3:D4"></dimension>', '<dimension ref="B3:E20"/>'],
    ['<dimension ref="A1:Z99"/>', '<dimension ref="A1:Z99"/>'],
    ['<dimension ref="E20"/>', '<dimension ref="E20"/>'],
    ['<sheetPr/>', '<sheetPr/><dimension ref="A1:E20"/>'],
  ]) {
    expect(updateDimension(`<worksheet>${before}${cells}</worksheet>`, changed)).toBe(`<worksheet>${after}${cells}</worksheet>`)
  }
})

test('values of cells are read as stored, each shared text at its place', async () => {
  // Index 9 lies past the end of the shared texts and reads as null. E2 lies outside the area and
  // is left out.
  const rows =
    '<row r="2"><c r="A2" t="s"><v>0</v></c><c r="B2" t="s"><v>2</v></c><c r="C2" t="s"><v>9</v></c><c r="E2"><v>7</v></c></row>' +
    '<row r="3"/><row r="4"><c r="A4" s="1"/><c r="B4" t="b"><v>1</v></c><c r="C4" t="inlineStr"><is><t>a_x000B_</t></is></c></row>' +
    '<row r="5"><c r="A5"><f>B5</f><v>-1.5e3</v></c><c r="B5" t="e"><v>#N/A</v></c><c r="C5" t="str"><v>12</v></c></row>'
  const entries = testWorkbook({ Data: { rows } })
  const type = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships/sharedStrings'
  // The part is found by the type of its relationship, not by a usual name, and the target is
  // relative to the folder of the workbook.
  entries['xl/_rels/workbook.xml.rels'] = `<Relationships><Relationship Id="r" Type="${type}" Target="texts.xml"/></Relationships>`
  // The first item joins its two runs and drops the phonetic guide. The empty second item keeps
  // its place, so index 2 is the third.
  entries['xl/texts.xml'] =
    '<sst><si><r><t>東</t></r><r><t>京</t></r><rPh sb="0" eb="1"><t>トウ</t></rPh></si><si/><si><t>c&amp;d</t></si></sst>'
  const editor = new PackageEditor(memorySource(entries), 'workbook')
  const area = { startRow: 0, startColumn: 0, endRow: 9, endColumn: 2 }
  // The missing row 1 is filled with nulls, but nothing follows row 5 although the area reaches
  // row 10. C5 stays the text "12" because its type says so, while the untyped -1.5e3 becomes a
  // number.
  expect(await readCellValues(editor, 'xl/worksheets/sheet1.xml', area)).toEqual([
    [null, null, null],
    ['東京', 'c&d', null],
    [null, null, null],
    [null, true, 'a\u000B'],
    [-1500, '#N/A', '12'],
  ])
})
