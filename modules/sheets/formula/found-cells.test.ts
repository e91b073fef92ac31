/*
 * Opens a small workbook in the test editor and checks that lists and charts find their cells
 * through names, table columns and computed references. The workbook has a form with a list rule
 * and a second sheet with the table Towns, whose column Cases also has the defined name cases. The
 * same open editor serves all checks in order: cells are looked up first, then the rule is asked,
 * and at last a cell is edited and a chart read, so the edit shows in the chart alone.
 */
import { expect, test } from 'vitest'
import { openSheetsDesk } from '../../../test/fakes/sheets-desk'
import { openSheetsEditor } from '../../../test/fakes/sheets-editor'
import { buildXlsx } from '../../../test/fakes/xlsx'
import { areaText } from '../model/selection'
import { editCells } from '../model/edits/cells'
import { readChartNow } from '../editing/charted-cells'
import { allowedValues, isAllowedLater, validationAt } from '../features/validation/allowed'
import { findCells } from './found-cells'

/**
 * The words go into the XML as they are, so they must not contain characters such as & or <.
 */
const text = (address: string, words: string): string => `<c r="${address}" t="inlineStr"><is><t>${words}</t></is></c>`
/**
 * The area A1:B4 has to match the four rows written below: a heading and three towns. Towns[Cases]
 * is therefore B2:B4, without the heading.
 */
const TABLE = `<table xmlns="http://schemas.openxmlformats.org/spreadsheetml/2006/main" id="1" name="Towns" displayName="Towns" ref="A1:B4">
  <tableColumns count="2"><tableColumn id="1" name="Town"/><tableColumn id="2" name="Cases"/></tableColumns></table>`

test('lists and charts find their cells however a formula leads there', async () => {
  const desk = await openSheetsDesk()
  try {
    // The address in INDIRECT has a fixed column but a free row, so each cell in B1:B9 takes its
    // list from the cell to its left. A1 holds the text Towns[Town]; A2 is empty.
    const form = `<sheetData><row r="1">${text('A1', 'Towns[Town]')}</row></sheetData>
      <dataValidations count="1"><dataValidation type="list" sqref="B1:B9"><formula1>INDIRECT($A1)</formula1></dataValidation></dataValidations>`
    const rows = [
      ['Town', 'Cases'],
      ['Braga', 3],
      ['Faro', 5],
      ['Porto', 8],
    ].map(([town, cases], at) => {
      // Only the heading has a text in its second column, and it is the first row, which is why
      // its address can be written out as B1.
      const count = typeof cases === 'number' ? `<c r="B${at + 1}"><v>${cases}</v></c>` : text('B1', cases!)
      return `<row r="${at + 1}">${text(`A${at + 1}`, String(town))}${count}</row>`
    })
    const bytes = await buildXlsx({
      sheets: {
        Form: form,
        'My lists': `<sheetData>${rows.join('')}</sheetData><tableParts count="1"><tablePart r:id="rId1"/></tableParts>`,
      },
      workbook: '<definedNames><definedName name="cases">Towns[Cases]</definedName></definedNames>',
      parts: {
        'xl/tables/table1.xml': TABLE,
        'xl/worksheets/_rels/sheet2.xml.rels': `<Relationships xmlns="http://schemas.openxmlformats.org/package/2006/relationships">
          <Relationship Id="rId1" Type="http://schemas.openxmlformats.org/officeDocument/2006/relationships/table" Target="../tables/table1.xml"/></Relationships>`,
      },
    })
    // The brackets in the file name are there on purpose. The answer of the calculation is split
    // at brackets, with the name of the sheet after the last one, and a file name with brackets of
    // its own must not upset this.
    const editor = await openSheetsEditor(desk, desk.file('a [b].xlsx', bytes))
    const { book, sheet } = editor
    // Formulas are asked from the sheet Form, which is why a bare $B$2:$B$4 belongs to it.
    // Undefined passes through unchanged and so differs from an empty text.
    const found = async (formula: string): Promise<string | undefined> => {
      const cells = await findCells(editor, sheet.id, formula)
      return cells?.map(({ sheetId, area }) => `${book.sheet(sheetId).name}!${areaText(area)}`).join()
    }
    // The [0]! in front of a name means this workbook and is dropped. In the OFFSET case COUNTA
    // finds four filled cells, less one for the heading, so three rows from A2 on: A2:A4. A mere
    // number and an unknown name lead to no cells.
    for (const [formula, cells] of [
      ['$B$2:$B$4', 'Form!B2:B4'],
      ['[0]!cases', 'My lists!B2:B4'],
      ['=Towns[Town]', 'My lists!A2:A4'],
      ["OFFSET('My lists'!$A$1,1,0,COUNTA('My lists'!$A:$A)-1,1)", 'My lists!A2:A4'],
      ['IF(TRUE,cases,Towns[Town])', 'My lists!B2:B4'],
      ['1+1', undefined],
      ['nowhere', undefined],
    ] as const)
      expect(await found(formula), formula).toBe(cells)

    // This is B1, whose list comes from the text in A1.
    const place = { row: 0, column: 1 }
    const rule = validationAt(editor, place)!
    expect(await allowedValues(editor, rule, place)).toEqual(['Braga', 'Faro', 'Porto'])
    // The list of B1 can be read, and Lisboa is not in it. For B2 just below, A2 is still empty,
    // so the same value is let through.
    expect(await isAllowedLater(editor, rule, place, 'Lisboa')).toBe(false)
    // Nothing tells yet which list it is.
    expect(await isAllowedLater(editor, rule, { ...place, row: 1 }, 'Lisboa')).toBe(true)

    // Changes the cases of Braga, B2 of the second sheet, from 3 to 4. The chart read below must
    // show 4, which proves that it reads the cells as they are now and not as the file had them.
    editor.edit(workbook => editCells(workbook, book.workbook.sheets[1]!.id, [{ row: 1, column: 1, content: { value: 4 } }]))
    // The names and values kept in the chart are wrong on purpose: if one of them came back, the
    // references would not have been followed. The values are found by a defined name, the
    // categories by a table column.
    const series = {
      name: 'Old',
      nameRef: "'My lists'!$B$1",
      categories: [],
      categoriesRef: 'Towns[Town]',
      values: [1, 2],
      valuesRef: 'cases',
    }
    // Compares the listed fields and lets the chart have others. "Old" has to give way to Town and
    // Cases, the headings in A1 and B1.
    expect(await readChartNow(editor, { title: 'Old', titleRef: "'My lists'!$A$1", series: [series] })).toMatchObject({
      title: 'Town',
      series: [{ name: 'Cases', categories: ['Braga', 'Faro', 'Porto'], values: [4, 5, 8] }],
    })
  } finally {
    // Stands in finally so that the desk is closed even when a check above fails.
    await desk.dispose()
  }
})
