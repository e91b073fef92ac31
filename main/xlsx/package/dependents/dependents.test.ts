/*
 * Checks that what hangs on the cells of a sheet (drawings, tables, notes, controls, formulas,
 * links and pivot tables) follows when rows and columns are inserted, removed or moved, or that
 * the change is refused. Most tests hand a small piece of markup straight to one shifting function
 * and compare the whole text that comes back, so a stray change elsewhere in it fails too. Tables
 * take the operations themselves, while anchors, notes and pivot tables take what `toSheetShifts`
 * makes of them. Two tests go through `shiftAnchoredSheetParts` with a package in memory, where
 * parts must first be found by their relationships. Indexes in operations count from 0 and
 * addresses from 1, so `insertRows(2)` puts a row above row 3.
 */
import { expect, test } from 'vitest'
import type { StructuralOp } from '../grid/operations'
import { PackageEditor } from '../../../office-graphics/package'
import { memorySource } from '../../../../test/fakes/memory-source'
import { relationshipsXml } from '../../../../test/fakes/xlsx'
import { shiftFormulaText } from '../references/formula-references'
import { SheetMap } from '../references/sheet-names'
import { toSheetShifts, type ShiftingOp } from '../references/shifts'
import { shiftDrawingAnchors, shiftObjectAnchors } from './drawing-anchors'
import { rewriteFormulas } from './formula-texts'
import { shiftNoteShapes, shiftNotes } from './notes'
import { shiftPivotSource, shiftPivotTable } from './pivots'
import { shiftAnchoredSheetParts } from './sheet-parts'
import { shiftTablePart } from './table-parts'

const insertRows = (index: number, count = 1): ShiftingOp => ({ kind: 'insert-rows', index, count })
const removeRows = (index: number, count = 1): ShiftingOp => ({ kind: 'remove-rows', index, count })
const insertCols = (index: number, count = 1): ShiftingOp => ({ kind: 'insert-cols', index, count })
/**
 * `before` is an index in the grid as it was before the move: rows 2 and 3 moved before 6 end up
 * at 4 and 5, because rows 4 and 5 close the gap.
 */
const moveRows = (index: number, count: number, before: number): ShiftingOp => ({ kind: 'move-rows', index, count, before })

/**
 * The column and its offset are fixed, as the drawings here are only tried with changes of rows.
 */
const mark = (name: string, row: number, offset: number): string =>
  `<xdr:${name}><xdr:col>1</xdr:col><xdr:colOff>5</xdr:colOff><xdr:row>${row}</xdr:row><xdr:rowOff>${offset}</xdr:rowOff></xdr:${name}>`
const drawing = (from: [number, number], to: [number, number]): string =>
  `<xdr:wsDr><xdr:twoCellAnchor>${mark('from', ...from)}${mark('to', ...to)}<xdr:pic/></xdr:twoCellAnchor></xdr:wsDr>`

// Each pair is a zero-based row and the offset within it, first for the upper corner, then for the
// lower. A corner in a removed row goes to the start of the row that takes its place: with rows 4
// to 6 removed, `[5, 300]` becomes `[4, 0]`. If both corners were in removed rows, the drawing
// stays with no height instead of vanishing.
test('drawings move with the cells that they are anchored to', () => {
  for (const [op, before, after] of [
    [
      insertRows(0, 2),
      [
        [3, 100],
        [8, 300],
      ],
      [
        [5, 100],
        [10, 300],
      ],
    ],
    [
      removeRows(4, 3),
      [
        [2, 100],
        [5, 300],
      ],
      [
        [2, 100],
        [4, 0],
      ],
    ],
    [
      removeRows(4, 3),
      [
        [4, 100],
        [6, 300],
      ],
      [
        [4, 0],
        [4, 0],
      ],
    ],
    [
      moveRows(2, 2, 6),
      [
        [2, 1],
        [3, 2],
      ],
      [
        [4, 1],
        [5, 2],
      ],
    ],
    [
      moveRows(2, 2, 6),
      [
        [0, 1],
        [9, 2],
      ],
      [
        [0, 1],
        [9, 2],
      ],
    ],
  ] as [ShiftingOp, [[number, number], [number, number]], [[number, number], [number, number]]][]) {
    expect(shiftDrawingAnchors(drawing(...before), toSheetShifts([op]))).toBe(drawing(...after))
  }
  // Row 3 is among the moved rows and row 4 is not, so the corners would be torn apart. In the
  // last case above, rows 0 to 9 enclose the whole move, and the drawing can stay as it is.
  expect(() => shiftDrawingAnchors(drawing([3, 0], [4, 0]), toSheetShifts([moveRows(2, 2, 6)]))).toThrow('partially overlaps')
})

// The table takes rows 0 to 9 and columns 0 to 2, with its header in row 0. A column inserted at 1
// widens it, while one at 3 lies just behind it and changes nothing. Removing five columns from 2
// on takes only one of its own, which gives `A1:B10`. Its list of columns is empty here, so only
// the two `ref` attributes tell of the change.
test('tables grow and move as a whole; what would cut them is refused', () => {
  const table = (ref: string): string => `<table name="Sales" ref="${ref}"><autoFilter ref="${ref}"/><tableColumns/></table>`
  const merge: StructuralOp = { kind: 'merge-cells', range: { startRow: 4, startColumn: 0, endRow: 4, endColumn: 1 } }
  for (const [op, result] of [
    [removeRows(2, 2), 'A1:C8'],
    [insertRows(5, 2), 'A1:C12'],
    [insertCols(0), 'B1:D10'],
    [insertCols(3), 'A1:C10'],
    [moveRows(0, 10, 12), 'A3:C12'],
    [removeRows(0), 'Deleting the header row of table "Sales" is not supported.'],
    [removeRows(1, 9), 'Deleting these rows would leave table "Sales" without data rows — not supported.'],
    [insertCols(1), 'A1:D10'],
    [{ kind: 'remove-cols', index: 2, count: 5 }, 'A1:B10'],
    [moveRows(0, 2, 5), 'Moving the header row of table "Sales" is not supported.'],
    [merge, 'Merging cells over table "Sales" is not supported.'],
  ] as [StructuralOp, string][]) {
    // A result that begins with a letter and a digit is the expected area; anything else is part
    // of the expected error message.
    if (/^[A-Z]\d/.test(result)) expect(shiftTablePart(table('A1:C10'), [op])).toBe(table(result))
    else expect(() => shiftTablePart(table('A1:C10'), [op])).toThrow(result)
  }
  // Losing every column or every row is no error, unlike losing the header or all the data alone.
  // The empty text stands for a table that is gone.
  for (const op of [{ kind: 'remove-cols', index: 0, count: 3 }, removeRows(0, 10)] as StructuralOp[])
    expect(shiftTablePart(table('A1:C10'), [op])).toBe('')
  expect(() => shiftTablePart('<table/>', [insertRows(0)])).toThrow('An Excel table part has no readable ref — aborted.')
})

// The totals are in row 8 (index 7), so the filter ends at row 7. A row inserted at 7 pushes the
// totals down and joins the filtered rows, though it lies just behind the old filter area. One
// inserted at 8 comes below the table and changes neither area.
test('a row that comes above the totals of a table is filtered with the others', () => {
  const table = (ref: string, filtered: string): string => `<table ref="${ref}" totalsRowCount="1"><autoFilter ref="${filtered}"/></table>`
  for (const [op, ref, filtered] of [
    [insertRows(7), 'A1:E9', 'A1:E8'],
    [removeRows(6), 'A1:E7', 'A1:E6'],
    [insertRows(8), 'A1:E8', 'A1:E7'],
  ] as const) {
    expect(shiftTablePart(table('A1:E8', 'A1:E7'), [op])).toBe(table(ref, filtered))
  }
})

test('columns come into a table and go from it, with what is filtered and calculated by them', () => {
  const column = (id: number, name: string, inside = ''): string =>
    inside ? `<tableColumn id="${id}" name="${name}">${inside}</tableColumn>` : `<tableColumn id="${id}" name="${name}"/>`
  // `colId` counts from the first column of the table, not of the sheet: in `B1:D9`, 1 is the
  // column "Amount" in C. Without a number the filter keeps its area but has no column left in it.
  const table = (ref: string, colId: number | undefined, columns: string[]): string =>
    `<table name="Fees" ref="${ref}"><autoFilter ref="${ref}">${colId === undefined ? '' : `<filterColumn colId="${colId}"><filters/></filterColumn>`}</autoFilter>` +
    `<tableColumns count="${columns.length}">${columns.join('')}</tableColumns></table>`
  const vat = (formula: string): string => column(7, 'VAT', `<calculatedColumnFormula>${formula}</calculatedColumnFormula>`)
  const stored = [column(2, 'Client'), column(3, 'Amount'), vat('Fees[[#This Row],[Amount]]*23%')]
  const before = table('B1:D9', 1, stored)
  // A column inserted at 2 gets id 8, one above the highest in use, and pushes the filter on
  // "Amount" from 1 to 2. One inserted at 1 moves the whole table, so `colId` stays. Removing
  // "Client" brings the filter to 0. Removing "Amount" takes away its filter and also the formula
  // of "VAT", which names it.
  for (const [op, after] of [
    [insertCols(2), table('B1:E9', 2, [stored[0]!, column(8, 'Column1'), ...stored.slice(1)])],
    [insertCols(1), table('C1:E9', 1, stored)],
    [{ kind: 'remove-cols', index: 1, count: 1 }, table('B1:C9', 0, stored.slice(1))],
    [{ kind: 'remove-cols', index: 2, count: 1 }, table('B1:C9', undefined, [stored[0]!, '<tableColumn id="7" name="VAT"></tableColumn>'])],
  ] as [StructuralOp, string][])
    expect(shiftTablePart(before, [op])).toBe(after)
  // The same insertion that succeeded above is refused once the table is filled by a query.
  const ofQuery = before.replace('<table ', '<table tableType="queryTable" ')
  expect(() => shiftTablePart(ofQuery, [insertCols(2)])).toThrow('Inserting columns inside table "Fees" is not supported.')
})

// The header is in row 2, so `B3` means the first row of data. When that row is removed or moved,
// `B3` must stay, as another row is now the first; following the moved row would give `B5`.
// `Data!$B$3` lies on another sheet, and `Q3` in brackets is the name of a column, so neither may
// shift.
test('the formula of a table column stays that of the first row of data', () => {
  const table = (ref: string, formula: string): string =>
    `<table ref="${ref}"><tableColumn><calculatedColumnFormula>${formula}</calculatedColumnFormula></tableColumn></table>`
  for (const [op, ref, formula] of [
    [insertRows(0), 'A3:C10', 'B4*$F$2+Data!$B$3+T[Q3]'],
    [removeRows(2), 'A2:C8', 'B3*$F$1+Data!$B$3+T[Q3]'],
    [moveRows(2, 1, 5), 'A2:C9', 'B3*$F$1+Data!$B$3+T[Q3]'],
  ] as const) {
    expect(shiftTablePart(table('A2:C9', 'B3*$F$1+Data!$B$3+T[Q3]'), [op])).toBe(table(ref, formula))
  }
})

test('notes follow their cells, and those of removed cells go', () => {
  const box = (row: number, anchor: string): string =>
    `<v:shape><x:ClientData ObjectType="Note"><x:Anchor>${anchor}</x:Anchor><x:Row>${row}</x:Row><x:Column>1</x:Column></x:ClientData></v:shape>`
  const logo = '<v:shape id="LH"><v:imagedata/></v:shape>'
  // The operations apply in turn: `B5` is removed with row index 4, while `B6` goes up to `B5` and
  // then back down to `B6`.
  const shifts = toSheetShifts([removeRows(4), insertRows(0)])
  expect(
    shiftNotes('<comments><commentList><comment ref="B5"/><comment ref="B6"><text/></comment></commentList></comments>', 'comment', shifts),
  ).toBe('<comments><commentList><comment ref="B6"><text/></comment></commentList></comments>')
  // The third and seventh numbers of the anchor are its rows. Both go down by one together with
  // the cell, and the offset 8 stays although row 4 was removed, so the box keeps its size. The
  // logo has no `ClientData` and is copied as it stands.
  expect(shiftNoteShapes(`<xml>${logo}${box(4, '')}${box(1, '2, 15, 0, 2, 4, 15, 4, 8')}</xml>`, shifts)).toBe(
    `<xml>${logo}${box(2, '2, 15, 1, 2, 4, 15, 5, 8')}</xml>`,
  )
})

// In the shapes, having both `MoveWithCells` and `SizeWithCells` means that the control stays, the
// reverse of what the names suggest. In the sheet's own markup `moveWithCells="1"` does make an
// anchor move. The button covers rows 0 to 2, so the row inserted at 2 moves only its lower
// corner.
test('buttons and embedded documents follow their cells in both places that tell of them, but for those that stay', () => {
  const box = (kind: string, moves: string, rows: [number, number]): string =>
    `<v:shape><x:ClientData ObjectType="${kind}">${moves}<x:Anchor>0, 37, ${rows[0]}, 14, 1, 24, ${rows[1]}, 0</x:Anchor></x:ClientData></v:shape>`
  const stays = box('Checkbox', '<x:MoveWithCells/><x:SizeWithCells/>', [3, 4])
  const shifts = toSheetShifts([insertRows(2), insertCols(5)])
  expect(shiftNoteShapes(`<xml>${box('Button', '<x:SizeWithCells/>', [0, 2])}${box('Pict', '', [3, 4])}${stays}</xml>`, shifts)).toBe(
    `<xml>${box('Button', '<x:SizeWithCells/>', [0, 3])}${box('Pict', '', [4, 5])}${stays}</xml>`,
  )
  const anchor = (attributes: string, row: number, column: number): string => {
    const corner = (name: string): string =>
      `<${name}><xdr:col>${column}</xdr:col><xdr:colOff>9</xdr:colOff><xdr:row>${row}</xdr:row></${name}>`
    return `<anchor${attributes}>${corner('from')}${corner('to')}</anchor>`
  }
  // The second anchor has the same place but no `moveWithCells`, so it must come back unchanged
  // beside the one that moves from row 4 and column 6 to 5 and 7.
  const controls = (place: string): string =>
    `<worksheet><controls><controlPr>${place}${anchor('', 4, 6)}</controlPr></controls></worksheet>`
  expect(shiftObjectAnchors(controls(anchor(' moveWithCells="1"', 4, 6)), shifts)).toBe(controls(anchor(' moveWithCells="1"', 5, 7)))
})

// Only "My Data" has shifts, so a formula that names no sheet keeps its text, also where an
// exclamation mark stands in a string. Element names count with or without a prefix, and
// attributes in either kind of quotes. Rewritten attributes have their apostrophes escaped, while
// the untouched ones keep their spelling.
test('formulas of charts, tables and names follow the sheet that they name, and others keep their text', () => {
  const rewrite = (formula: string): string =>
    shiftFormulaText(formula, { sheets: new SheetMap([['My Data', toSheetShifts([insertCols(1)])]]) })
  for (const [part, before, after] of [
    [
      'chart',
      "<c:chartSpace><c:f>'My Data'!$B$2:$B$9</c:f><c:f>B2&quot;!&quot;</c:f></c:chartSpace>",
      "<c:chartSpace><c:f>'My Data'!$C$2:$C$9</c:f><c:f>B2&quot;!&quot;</c:f></c:chartSpace>",
    ],
    ['chart', "<chartSpace><f>'My Data'!$B$2</f></chartSpace>", "<chartSpace><f>'My Data'!$C$2</f></chartSpace>"],
    [
      'workbook',
      `<workbook><definedName name="x">'My Data'!B2&gt;1</definedName></workbook>`,
      `<workbook><definedName name="x">'My Data'!C2&gt;1</definedName></workbook>`,
    ],
    [
      'drawing',
      `<xdr:wsDr><xdr:sp macro="" textlink="'My Data'!$B$2"/><xdr:sp textlink=""/><xdr:sp textlink="$B$2"/></xdr:wsDr>`,
      `<xdr:wsDr><xdr:sp macro="" textlink="&apos;My Data&apos;!$C$2"/><xdr:sp textlink=""/><xdr:sp textlink="$B$2"/></xdr:wsDr>`,
    ],
    [
      'control',
      `<formControlPr fmlaLink="$B$1" fmlaRange='&apos;My Data&apos;!$B$1'/>`,
      `<formControlPr fmlaLink="$B$1" fmlaRange='&apos;My Data&apos;!$C$1'/>`,
    ],
    [
      'table',
      "<table><calculatedColumnFormula>'My Data'!B2+B2</calculatedColumnFormula></table>",
      "<table><calculatedColumnFormula>'My Data'!C2+B2</calculatedColumnFormula></table>",
    ],
  ] as const) {
    expect(rewriteFormulas(before, part, rewrite)).toBe(after)
  }
})

test('the parts of a sheet are found through its relationships', async () => {
  const path = 'xl/worksheets/sheet1.xml'
  const sheet = '<worksheet><sheetData/><drawing r:id="rId1"/></worksheet>'
  const editor = (entries: Record<string, string>): PackageEditor => new PackageEditor(memorySource(entries), 'workbook')
  // One target is absolute and the other relative to the sheet, and both must lead to a part. The
  // sheet names the drawing by its id, but nothing in it names the control, which is found by the
  // type of its relationship.
  const rels = (id: string): string =>
    `<Relationships><Relationship Id="${id}" Type="x/drawing" Target="/xl/drawings/drawing1.xml"/><Relationship Type="x/ctrlProp" Target="../ctrlProps/1.xml"/></Relationships>`
  const control = (cell: string): string => `<formControlPr fmlaLink="${cell}"/>`
  const parts = {
    'xl/worksheets/_rels/sheet1.xml.rels': rels('rId1'),
    'xl/drawings/drawing1.xml': drawing([1, 0], [2, 0]),
    'xl/ctrlProps/1.xml': control('$B$1'),
  }
  const full = editor(parts)
  await shiftAnchoredSheetParts(full, path, sheet, [insertRows(0)])
  // Only parts whose text changed are in the plan, so the relationships are not. `$B$1` names no
  // sheet and still moves, since a control's link then means the sheet that the control is on.
  expect(full.toPlan().replaced).toEqual(
    new Map([
      ['xl/drawings/drawing1.xml', drawing([2, 0], [3, 0])],
      ['xl/ctrlProps/1.xml', control('$B$2')],
    ]),
  )

  await expect(shiftAnchoredSheetParts(editor({}), path, sheet, [insertRows(0)])).rejects.toThrow(
    'has anchored parts but xl/worksheets/_rels/sheet1.xml.rels is missing',
  )
  const wrong = editor({ ...parts, 'xl/worksheets/_rels/sheet1.xml.rels': rels('rId2') })
  await expect(shiftAnchoredSheetParts(wrong, path, sheet, [insertRows(0)])).rejects.toThrow(
    'references drawing rId1 but its relationship is missing',
  )
  // Hiding rows shifts nothing, so the missing relationships, an error above, must not matter
  // here.
  await shiftAnchoredSheetParts(editor({}), path, sheet, [{ kind: 'set-rows-hidden', start: 0, end: 0, hidden: true }])
})

// `left` is the sheet after its rows were removed, where only `rId2` is still used. The
// relationship `rId1` has to go, or its address would remain in the package. `rId3` is not named
// in the sheet either but stays, because it is no hyperlink.
test('where the links of removed rows led is not in the file any more', async () => {
  const [path, rels] = ['xl/worksheets/sheet1.xml', 'xl/worksheets/_rels/sheet1.xml.rels']
  const links = (...ids: string[]): string =>
    relationshipsXml(...ids.map(id => [id, 'hyperlink', `https://${id}.example`] as const), ['rId3', 'printerSettings', 'p.bin'])
  const editor = new PackageEditor(memorySource({ [rels]: links('rId1', 'rId2') }), 'workbook')
  const left = '<worksheet><sheetData/><hyperlinks><hyperlink ref="A1" r:id="rId2"/></hyperlinks></worksheet>'
  await shiftAnchoredSheetParts(editor, path, left, [removeRows(1)])
  expect(await editor.readText(rels)).toBe(links('rId2'))
})

test('a pivot table stays where its cells are, and reads the data that it read', () => {
  const shifts = toSheetShifts([insertRows(0)])
  expect(shiftPivotTable('<pivotTableDefinition><location ref="A3:D7" firstDataRow="1"/></pivotTableDefinition>', shifts)).toContain(
    'ref="A4:D8"',
  )
  // The table takes rows 2 to 6 and columns 0 to 3. These changes cut into it or, like the last,
  // remove it whole, and all are refused, because the computed cells cannot be stretched or
  // shortened.
  for (const op of [insertRows(4), removeRows(3), insertCols(1), removeRows(0, 9)]) {
    const torn = (): string => shiftPivotTable('<pivotTableDefinition><location ref="A3:D7"/></pivotTableDefinition>', toSheetShifts([op]))
    expect(torn).toThrow('A pivot table has computed the cells A3:D7')
  }
  const source = (sheet: string, ref: string): string =>
    `<pivotCacheDefinition><worksheetSource ref="${ref}" sheet="${sheet}"/></pivotCacheDefinition>`
  const context = { sheets: new SheetMap([['Data', shifts]]) }
  // Sheet names match whatever their case, and the source keeps its own spelling: `DATA` finds the
  // shifts of `Data`. A source on a sheet without shifts stays as it is.
  expect(shiftPivotSource(source('DATA', 'A1:D13'), context)).toBe(source('DATA', 'A2:D14'))
  expect(shiftPivotSource(source('Other', 'A1:D13'), context)).toBe(source('Other', 'A1:D13'))
})
