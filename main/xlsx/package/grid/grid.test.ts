/*
 * Checks what operations on rows, columns and merged cells make of a worksheet, by comparing its
 * whole XML text or the formulas in it. Small sheets are put together from strings, sent through
 * applyStructuralOps or shiftWorksheet, and compared exactly, so the order of attributes and
 * elements counts as well. Operations count rows and columns from 0 and the XML counts them from
 * 1: insertRows(4) makes room above row 5. The last two tests do a change and undo it, which has
 * to give back the very same text.
 */
import { expect, test } from 'vitest'
import { numbersFrom } from '../../../../test/fakes/random-numbers'
import { SheetMap } from '../references/sheet-names'
import { toSheetShifts } from '../references/shifts'
import { applyStructuralOps, shiftWorksheet } from './apply-structural-ops'
import { isShifting, type StructuralOp } from './operations'

/**
 * `after` is what follows the cells and `before` what precedes them, though it comes last among
 * the parameters.
 */
const sheet = (rows: string, after = '', before = ''): string => `<worksheet>${before}<sheetData>${rows}</sheetData>${after}</worksheet>`
const apply = (xml: string, ...ops: StructuralOp[]): string =>
  applyStructuralOps(
    xml,
    ops,
    { home: 'Data', sheets: new SheetMap([['Data', toSheetShifts(ops.filter(isShifting))]]) },
    (base, delta) => base + (delta.bold ? 1 : 2),
  )

const insertRows = (index: number, count = 1): StructuralOp => ({ kind: 'insert-rows', index, count })
const removeRows = (index: number, count = 1): StructuralOp => ({ kind: 'remove-rows', index, count })
const insertCols = (index: number, count = 1): StructuralOp => ({ kind: 'insert-cols', index, count })
const removeCols = (index: number, count = 1): StructuralOp => ({ kind: 'remove-cols', index, count })
/**
 * `before` counts in the rows as they were before the move. With index 2, count 2 and before 6,
 * rows 3 and 4 land on 5 and 6, and the old rows 5 and 6 go up to 3 and 4.
 */
const moveRows = (index: number, count: number, before: number): StructuralOp => ({ kind: 'move-rows', index, count, before })

test('rows and cells move, and what stays before them is copied byte for byte', () => {
  // The space at the end of the tag and the line break behind the row would get lost if this row
  // were written anew instead of copied.
  const first = '<row r="1" spans="1:4" ><c r="A1"><v>1</v></c></row>\n'
  for (const [rows, op, moved] of [
    [`${first}<row r="5" ht="9"><c r="B5" s="1"/></row>`, insertRows(4, 2), `${first}<row r="7" ht="9"><c r="B7" s="1"/></row>`],
    [`${first}<row r="2"><c r="A2"/></row><row r="3"/>`, removeRows(1), `${first}<row r="2"/>`],
    [`${first}<row r="2" spans="1:2"><c r="A2"/><c r="B2"/></row>`, insertCols(1), `${first}<row r="2"><c r="A2"/><c r="C2"/></row>`],
    ['<row r="2"><c r="A2"/><c r="B2"/><c r="C2"/></row>', removeCols(1), '<row r="2"><c r="A2"/><c r="B2"/></row>'],
    [
      '<row r="2"/><row r="3"><c r="A3"/></row><row r="4"/> <row r="6"/>',
      moveRows(2, 2, 6),
      '<row r="2"/><row r="4"/><row r="5"><c r="A5"/></row><row r="6"/>',
    ],
    ['<row r="1048576"><c r="A1048576" s="1"/></row>', insertRows(0), ''],
  ] as const) {
    // In the last case the final row of the sheet is pushed out. Its cell has a format but no
    // content, so it is dropped without an error, whereas the next test expects a refusal for one
    // with a value. Where cells move sideways, the `spans` of their row goes, as it would no
    // longer fit.
    expect(apply(sheet(rows), op)).toBe(sheet(moved))
  }
})

// A range must not be torn by a move. With rows 2 and 3 going before 6, the blocks 2 to 3 and 4 to
// 5 change places, and A4:A5 has one row in each of them. A comment between rows belongs to no
// row, so nothing tells where it should go.
test('changes that would lose or tear something are refused', () => {
  // Takes the row from the address by cutting off one character, so it works for columns of one
  // letter only.
  const f = (address: string, formula: string) => `<row r="${address.slice(1)}"><c r="${address}">${formula}</c></row>`
  for (const [xml, op, message] of [
    [sheet('<row r="1"/><!-- x --><row r="2"/>'), moveRows(0, 1, 2), 'sheetData holds content other than rows — move aborted.'],
    [sheet(f('A1', '<f>C3</f>')), removeRows(2), 'A formula references the deleted range (C3) — deletion aborted.'],
    [sheet('<row r="1048576"><c r="A1048576"><v>1</v></c></row>'), insertRows(0), 'would push cell A1048576 off the sheet'],
    [
      sheet('', '<mergeCells count="1"><mergeCell ref="A4:A5"/></mergeCells>'),
      moveRows(2, 2, 6),
      'A range partially overlaps the moved rows',
    ],
    [sheet(f('A1', '<f t="shared" ref="A1:A9" si="0">B1</f>')), moveRows(2, 1, 4), 'A shared formula anchor overlaps the moved rows'],
    [sheet(f('A1', '<f t="array" ref="A1:A3">B1:B3</f>')), removeRows(0), 'Deletion would remove a shared formula anchor'],
    ['<worksheet/>', insertRows(0), 'Worksheet has no sheetData element.'],
  ] as const) {
    // A string given to toThrow needs to be only a part of the message. As the second argument of
    // expect it also tells which case failed.
    expect(() => apply(xml, op), message).toThrow(message)
  }
})

/** Shared formulas as a filled-down column has them: the text in the first cell, the group in the others. */
function column(formula: string, from: number, to: number): string {
  // The group number is 3 in each call, so two columns in one sheet use the same number for
  // different groups. A later test relies on that.
  const cells = Array.from({ length: to - from + 1 }, (_, at) => {
    const f = at === 0 ? `<f t="shared" ref="C${from}:C${to}" si="3">${formula}</f>` : '<f t="shared" si="3"/>'
    return `<row r="${from + at}"><c r="C${from + at}">${f}</c></row>`
  })
  return cells.join('')
}
/**
 * Gives the address of each cell with the text of its formula. An address alone means that the
 * cell has no text of its own and still follows the shared formula.
 */
const formulas = (xml: string): string[] =>
  [...xml.matchAll(/<c r="(\w+)">(?:<f[^>]*?(?:\/>|>(.*?)<\/f>))?/g)].map(([, cell, text]) => `${cell} ${text ?? ''}`.trim())

// In the first case C5, which added C4 and A5, moves to C6 and has to say C4+A6. The shared
// formula would give C5+A6 there, so the cell gets its own text, while C7 fits the pattern again
// and stays in the group. In the last case the formula starts as A12 in C2, so only C4 means A14,
// and removing row 14 has to be noticed without any text that names it.
test('cells that share a formula keep their meaning when only some of them, or of their sources, move', () => {
  // A running total: the cell after the new row still adds to the total before it.
  expect(formulas(apply(sheet(column('C1+A2', 2, 6)), insertRows(4)))).toEqual(['C2 C1+A2', 'C3', 'C4', 'C6 C4+A6', 'C7'])
  // Nothing reaches over the new row: all follow from the anchor, whose range grows.
  const plain = apply(sheet(column('A2*2', 2, 5)), insertRows(3))
  // C4 moves to C5 together with its source A4, so the distance between them stays and no cell
  // needs its own text.
  expect(formulas(plain)).toEqual(['C2 A2*2', 'C3', 'C5', 'C6'])
  // The group reached down to C5, whose cell is in row 6 now.
  expect(plain).toContain('ref="C2:C6"')
  // The cell that held the formula goes.
  expect(formulas(apply(sheet(column('A2*2', 2, 4)), removeRows(1)))).toEqual(['C2 A2*2', 'C3 A3*2'])
  // Only a member names the removed cell.
  expect(() => apply(sheet(column('A12', 2, 4)), removeRows(13))).toThrow('A formula references the deleted range (A14)')
})

test('formulas of other sheets follow the sheet that they name', () => {
  // The row goes in above row 6 of Data. The tested sheet is another one: its context has no
  // `home`, so its own cells keep their places.
  const shifts = new SheetMap([['Data', toSheetShifts([{ kind: 'insert-rows', index: 5, count: 1 }])]])
  const other = (formula: string): string =>
    shiftWorksheet(
      sheet(column(formula, 2, 7), '<conditionalFormatting sqref="A9"><cfRule><formula>Data!A9</formula></cfRule></conditionalFormatting>'),
      { sheets: shifts },
    )
  // C6 reads row 6 of Data, which is row 7 now, while A13 belongs to the sheet itself and stays.
  // From there on the cells no longer fit the anchor and get their own text, whereas C2 to C5 read
  // rows 2 to 5 and stay in the group.
  expect(formulas(other('Data!A2+A9'))).toEqual(['C2 Data!A2+A9', 'C3', 'C4', 'C5', 'C6 Data!A7+A13', 'C7 Data!A8+A14'])
  // The same number for another group.
  expect(formulas(shiftWorksheet(sheet(column('Data!A2', 2, 3) + column('A2', 5, 7)), { sheets: shifts }))).toEqual([
    'C2 Data!A2',
    'C3',
    'C5 A2',
    'C6',
    'C7',
  ])
  // Formulas that name no sheet are left alone, and so is the sqref of the rule. Only the
  // reference to Data inside the rule moves, from A9 to A10.
  expect(other('A2')).toBe(
    sheet(column('A2', 2, 7), '<conditionalFormatting sqref="A9"><cfRule><formula>Data!A10</formula></cfRule></conditionalFormatting>'),
  )
})

test('everything beside the cells that names cells moves with them', () => {
  // All links sit in A1, which the operations used with them leave in place, so a difference can
  // only come from the location. One without a sheet name means the sheet itself, and Rates is no
  // cell at all.
  const links = (...targets: string[]): string =>
    `<hyperlinks>${targets.map(target => `<hyperlink ref="A1" location="${target}"/>`).join('')}</hyperlinks>`
  const ext = (inner: string): string => `<extLst><ext uri="x">${inner}</ext></extLst>`
  // `f` is where the data come from and `sqref` the cell that shows them. Either can be hit by an
  // operation.
  const spark = (f: string, sqref: string): string => `<x14:sparkline><xm:f>${f}</xm:f><xm:sqref>${sqref}</xm:sqref></x14:sparkline>`
  const sparks = (inner: string): string =>
    ext(
      `<x14:sparklineGroups><x14:sparklineGroup><x14:colorSeries/><x14:sparklines>${inner}</x14:sparklines></x14:sparklineGroup></x14:sparklineGroups>`,
    )
  const list = (source: string, sqref: string): string =>
    ext(
      `<x14:dataValidations count="1"><x14:dataValidation type="list"><x14:formula1><xm:f>${source}</xm:f></x14:formula1><xm:sqref>${sqref}</xm:sqref></x14:dataValidation></x14:dataValidations>`,
    )
  const bar = (bound: string, sqref: string): string =>
    ext(
      `<x14:conditionalFormattings><x14:conditionalFormatting><x14:cfRule type="dataBar"><x14:dataBar><x14:cfvo type="formula"><xm:f>${bound}</xm:f></x14:cfvo></x14:dataBar></x14:cfRule><xm:sqref>${sqref}</xm:sqref></x14:conditionalFormatting></x14:conditionalFormattings>`,
    )
  // The formula goes into the XML as it is, so callers write > as an entity.
  const rule = (sqref: string, formula: string): string =>
    `<conditionalFormatting sqref="${sqref}"><cfRule><formula>${formula}</formula></cfRule></conditionalFormatting>`
  // Some results need counting. Removing column B from a filter over A1:D9 drops colId 1 and turns
  // colId 3 into 2. Removing rows 5 and 6 from a rule on A5:A9 makes the old A7 its first cell,
  // where the formula reads $B7, and that is $B5 after the shift. Moving row 3 before index 6
  // takes $D$3 to $D$6 and lifts C4 to C3, while A3:A8 holds both blocks and stays. Of page breaks
  // 2 and 4, the second falls onto the first when the rows between them go, and one is left.
  for (const [op, before, after] of [
    [
      insertRows(0),
      '<mergeCells count="1"><mergeCell ref="A1:B2"/></mergeCells>',
      '<mergeCells count="1"><mergeCell ref="A2:B3"/></mergeCells>',
    ],
    [removeRows(0, 2), '<mergeCells count="1"><mergeCell ref="A1:B2"/></mergeCells>', ''],
    [removeRows(0), '<mergeCells count="1"><mergeCell ref="A1:A2"/></mergeCells>', ''],
    [
      insertCols(1),
      '<conditionalFormatting sqref="B2:B5 D1"><cfRule><formula>B2&gt;$D$1</formula></cfRule></conditionalFormatting>',
      '<conditionalFormatting sqref="C2:C5 E1"><cfRule><formula>C2&gt;$E$1</formula></cfRule></conditionalFormatting>',
    ],
    [
      insertRows(0),
      '<dataValidations count="1"><dataValidation sqref="A2:A1048576"><formula1>"A1,B1"</formula1></dataValidation></dataValidations>',
      '<dataValidations count="1"><dataValidation sqref="A3:A1048576"><formula1>"A1,B1"</formula1></dataValidation></dataValidations>',
    ],
    [
      removeRows(4),
      '<dataValidations count="2"><dataValidation sqref="A5"/><dataValidation sqref="A6"/></dataValidations><x/>',
      '<dataValidations count="1"><dataValidation sqref="A5"/></dataValidations><x/>',
    ],
    [
      removeRows(4),
      '<dataValidations count="1"><dataValidation sqref="A5"/></dataValidations><hyperlinks><hyperlink ref="A5"/></hyperlinks>',
      '',
    ],
    [insertRows(2), links('Data!B9', 'B9:B10', 'Rates'), links('Data!B10', 'B10:B11', 'Rates')],
    [removeRows(8), links('Data!B9', "'Data'!B10", 'Other!B10'), links('Data!B9', "'Data'!B9", 'Other!B10')],
    [
      removeCols(1),
      '<autoFilter ref="A1:D9"><filterColumn colId="1"/><filterColumn colId="3"><filters/></filterColumn></autoFilter>',
      '<autoFilter ref="A1:C9"><filterColumn colId="2"><filters/></filterColumn></autoFilter>',
    ],
    [insertRows(0), sparks(spark('Data!A1:B1', 'C1')), sparks(spark('Data!A2:B2', 'C2'))],
    [removeRows(4), sparks(spark('Data!A5:B5', 'C5') + spark('Data!A2', 'C2')), sparks(spark('Data!A2', 'C2'))],
    [removeRows(4), sparks(spark('Data!A5:B5', 'C5')), ''],
    // The younger forms of lists and rules name their cells in a child, and must not have the attribute of the older ones.
    [insertRows(0), list('Other!$A$1:$A$6', 'C1:C9'), list('Other!$A$1:$A$6', 'C2:C10')],
    [insertRows(2), list('Data!$A$1:$A$6', 'C1'), list('Data!$A$1:$A$7', 'C1')],
    [insertRows(0), bar('$B$1', 'C1:C9'), bar('$B$2', 'C2:C10')],
    [removeRows(4), rule('A5', 'B5'), ''],
    // The formula is that of the first cell, whichever that is.
    [removeRows(4, 2), rule('A5:A9', '$B5&gt;B$1'), rule('A5:A7', '$B5&gt;B$1')],
    [removeRows(2), rule('A3:A9', 'A3=A2'), rule('A3:A8', 'A3=A2')],
    [insertRows(0), rule('A1:A1048576', '$B1&gt;1'), rule('A1:A1048576', '$B1&gt;1')],
    [moveRows(2, 1, 6), rule('A3:A8 C4', '$B3&gt;$D$3'), rule('A3:A8 C3', '$B3&gt;$D$6')],
    [
      insertRows(4),
      '<rowBreaks count="2" manualBreakCount="1"><brk id="2"/><brk id="4" max="16383" man="1"/></rowBreaks><colBreaks><brk id="4"/></colBreaks>',
      '<rowBreaks count="2" manualBreakCount="1"><brk id="2"/><brk id="5" max="16383" man="1"/></rowBreaks><colBreaks><brk id="4"/></colBreaks>',
    ],
    // A whole page goes, then the one before it.
    [
      removeRows(2, 2),
      '<rowBreaks><brk id="2"/><brk id="4"/></rowBreaks>',
      '<rowBreaks count="1" manualBreakCount="0"><brk id="2"/></rowBreaks>',
    ],
    [removeRows(0, 2), '<rowBreaks><brk id="2"/></rowBreaks>', ''],
    [
      removeRows(4),
      '<protectedRanges><protectedRange name="a" sqref="A5"/><protectedRange name="b" sqref="B5:B9 C7"/></protectedRanges>',
      '<protectedRanges><protectedRange name="b" sqref="B5:B8 C6"/></protectedRanges>',
    ],
  ] as const) {
    // The sheet has no rows, so these cases test only what stands behind the cells. Containers
    // that lose their last entry have to disappear too, which is why some results are empty.
    expect(apply(sheet('', before), op)).toBe(sheet('', after))
  }
})

test('sizes, visibility and outlines land on the rows that the user meant', () => {
  const size = (start: number, end: number, size: number | null): StructuralOp => ({ kind: 'set-row-size', start, end, size })
  // Row 4 is absent on purpose. Setting a height has to create it, while taking a height away must
  // not. The unusual order of attributes in row 3 shows that existing ones are changed in place.
  const rows = '<row r="3" customHeight="1" ht="9"><c r="A3"/></row><row r="5"/>'
  for (const [ops, after] of [
    [
      [size(2, 4, 20.256)],
      '<row r="3" customHeight="1" ht="20.26"><c r="A3"/></row><row r="4" ht="20.26" customHeight="1"/><row r="5" ht="20.26" customHeight="1"/>',
    ],
    [[size(2, 4, null)], '<row r="3"><c r="A3"/></row><row r="5"/>'],
    [[size(2, 2, 500), size(2, 2, null)], '<row r="3"><c r="A3"/></row><row r="5"/>'],
    // The inserted row takes nothing from the span around it.
    [
      [size(3, 4, 20), insertRows(4)],
      '<row r="3" customHeight="1" ht="9"><c r="A3"/></row><row r="4" ht="20" customHeight="1"/><row r="6" ht="20" customHeight="1"/>',
    ],
    [[{ kind: 'set-rows-hidden', start: 5, end: 5, hidden: true }, removeRows(0, 5)], '<row r="1" hidden="1"/>'],
  ] as [StructuralOp[], string][]) {
    // All operations of a case go into one call, and each counts in the rows as they are at its
    // turn. Index 5 is hidden first, and after five rows above it are removed it is row 1. Of two
    // sizes for the same row, the last one holds.
    expect(apply(sheet(rows), ...ops)).toBe(sheet(after))
  }
  const outline = (level: number): StructuralOp => ({ kind: 'set-rows-outline', start: 0, end: 0, level, collapsed: false })
  const grouped = apply(sheet(''), outline(2))
  // The sheet must also say how many levels it has, in a sheetFormatPr that is created in front of
  // the cells if there is none.
  expect(grouped).toBe(sheet('<row r="1" outlineLevel="2"/>', '', '<sheetFormatPr defaultRowHeight="15" outlineLevelRow="2"/>'))
  // Back at level 0 the attributes go, but the row and the sheetFormatPr stay, so the result
  // differs from the sheet at the start.
  expect(apply(grouped, outline(0))).toBe(sheet('<row r="1"/>', '', '<sheetFormatPr defaultRowHeight="15"/>'))
})

test('columns are cut where a change begins and ends', () => {
  const hide: StructuralOp = { kind: 'set-cols-hidden', start: 2, end: 4, hidden: true }
  // Without its width this column has no attributes left, so its definition goes, and the empty
  // `cols` with it.
  const narrow: StructuralOp = { kind: 'set-col-size', start: 0, end: 0, size: null }
  // Reaches over a column with format 4 and two without a definition. With the resolver of `apply`
  // they become 5 and 1.
  const bold: StructuralOp = { kind: 'set-col-style', start: 0, end: 2, style: { bold: true } }
  for (const [op, before, after] of [
    [
      hide,
      '<cols><col min="1" max="10" width="12"/></cols>',
      '<cols><col min="1" max="2" width="12"/><col min="3" max="5" width="12" hidden="1"/><col min="6" max="10" width="12"/></cols>',
    ],
    [narrow, '<cols><col min="1" max="1" width="12" customWidth="1"/></cols>', ''],
    [
      bold,
      '<cols><col min="2" max="2" width="12" style="4"/></cols>',
      '<cols><col min="1" max="1" style="1"/><col min="2" max="2" width="12" style="5"/><col min="3" max="3" style="1"/></cols>',
    ],
    [bold, '<sheetPr/>', '<sheetPr/><cols><col min="1" max="3" style="1"/></cols>'],
    [
      insertCols(1),
      '<cols><col min="1" max="3" width="5"/><col min="4" max="16384" width="6"/></cols>',
      '<cols><col min="1" max="4" width="5"/><col min="5" max="16384" width="6"/></cols>',
    ],
    [removeCols(1), '<cols><col min="2" max="2" width="5"/></cols>', ''],
  ] as [StructuralOp, string, string][]) {
    // The definitions stand in front of the cells, hence the third argument. Inserting a column
    // would push the last definition to 16385, and it is cut at 16384, the last column there is.
    expect(apply(sheet('', '', before), op)).toBe(sheet('', '', after))
  }
})

test('cells are merged where the schema wants it, and unmerged again', () => {
  const range = { startRow: 0, startColumn: 0, endRow: 1, endColumn: 1 }
  // The two elements stand on either side of the place where mergeCells belongs, so a wrong order
  // would show.
  const protectedSheet = sheet('', '<sheetProtection/><pageMargins/>')
  const merged = apply(protectedSheet, { kind: 'merge-cells', range })
  expect(merged).toBe(sheet('', '<sheetProtection/><mergeCells count="1"><mergeCell ref="A1:B2"/></mergeCells><pageMargins/>'))
  // Where the merged cells are once the row above them is inserted. The unmerging comes second in
  // the same call and has to name this range, not the old one.
  const moved = { ...range, startRow: 1, endRow: 2 }
  expect(apply(merged, insertRows(0), { kind: 'unmerge-cells', range: moved })).toBe(protectedSheet)
})

test('inserting rows or columns and removing them again gives the old sheet back', () => {
  const random = numbersFrom(11)
  const cell = (row: number, letter: string): string => {
    // A value, a formula that mixes relative and absolute references, or nothing but a format. The
    // format keeps an empty cell worth writing.
    const content = ['<v>1</v>', `<f>${letter}${1 + random(9)}+SUM(A1:$F$${1 + random(9)})</f><v>2</v>`, ''][random(3)]!
    return content === '' ? `<c r="${letter}${row}" s="1"/>` : `<c r="${letter}${row}">${content}</c>`
  }
  for (let round = 0; round < 100; round++) {
    // Leaves out some rows, as the next line does with columns, so that gaps are tested as well.
    const rows = Array.from({ length: 9 }, (_, at) => at + 1).filter(() => random(4) > 0)
    const letters = 'ABCDEF'.split('').filter(() => random(4) > 0)
    // Each height equals the old row number, so a row that ends up with the attributes of another
    // would be noticed.
    const text = rows.map(row => `<row r="${row}" ht="${row}">${letters.map(letter => cell(row, letter)).join('')}</row>`).join('')
    const xml = sheet(
      text,
      '<mergeCells count="1"><mergeCell ref="A2:C4"/></mergeCells><hyperlinks><hyperlink ref="B3"/></hyperlinks>',
      '<cols><col min="2" max="4" width="7"/></cols>',
    )
    // What is removed is just what was inserted. Those cells are empty and no formula names them
    // on their own, so the removal is not refused.
    const [insert, remove] = random(2) === 0 ? ([insertRows, removeRows] as const) : ([insertCols, removeCols] as const)
    const index = random(10)
    const count = 1 + random(3)
    // Two calls one after the other, as when the sheet is written in between.
    expect(apply(apply(xml, insert(index, count)), remove(index, count))).toBe(xml)
    // Both operations in one call, where the shifts are combined before any reference is followed.
    expect(apply(xml, insert(index, count), remove(index, count))).toBe(xml)
  }
})

test('moving rows and moving them back gives the old sheet back', () => {
  // The references to column B run against the rows, from B12 up to B1, so a move hits them at
  // other places than the cells themselves. A1:A12 spans all rows that move, and 3:3 names a whole
  // row.
  const rows = Array.from(
    { length: 12 },
    (_, at) => `<row r="${at + 1}"><c r="A${at + 1}"><f>B${12 - at}+$C${at + 1}*SUM(A1:A12,3:3)</f></c></row>`,
  )
  // Merged within one row, so no move can tear it.
  const xml = sheet(rows.join(''), '<mergeCells count="1"><mergeCell ref="D7:E7"/></mergeCells>')
  for (const [index, count, before] of [
    [2, 1, 6],
    [2, 3, 12],
    [8, 2, 0],
    [11, 1, 10],
  ] as const) {
    // `before` counts in the old rows, so a block that goes down lands higher by its own size:
    // three rows from 2 before 12 start at 9. Going back up, they are put before 2. A block that
    // went up from 8 to 0 goes back before 8 + 2 = 10.
    const landed = before > index ? before - count : before
    const back = moveRows(landed, count, before > index ? index : index + count)
    const moved = apply(xml, moveRows(index, count, before))
    // If the move did nothing, the way back would prove nothing either.
    expect(moved).not.toBe(xml)
    expect(apply(moved, back)).toBe(xml)
    expect(apply(xml, moveRows(index, count, before), back)).toBe(xml)
  }
})
