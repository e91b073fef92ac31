/*
 * Follows a conditional format from the file to the look of a cell: a workbook is built with 70.52
 * in A1 and a rule for values above 1, opened in an editor, and asked for the style of that cell.
 * The style must hold the rule's number format and top border and nothing else.
 */
import { expect, test } from 'vitest'
import { openSheetsDesk } from '../../../../test/fakes/sheets-desk'
import { openSheetsEditor } from '../../../../test/fakes/sheets-editor'
import { buildXlsx } from '../../../../test/fakes/xlsx'
import { Asked } from '../asked'
import { ConditionalLooks } from './looks'

test('a rule gives its cells the number format and the borders that the file has for them', async () => {
  const desk = await openSheetsDesk()
  const content = `<sheetData><row r="1"><c r="A1"><v>70.52</v></c></row></sheetData>
    <conditionalFormatting sqref="A1"><cfRule type="cellIs" operator="greaterThan" dxfId="0" priority="1"><formula>1</formula></cfRule></conditionalFormatting>`
  const styles = '<dxfs count="1"><dxf><numFmt numFmtId="170" formatCode="0.0"/><border><top style="thin"/></border></dxf></dxfs>'
  const editor = await openSheetsEditor(desk, desk.file('days.xlsx', await buildXlsx({ sheets: { A: content }, styles })))
  const looks = new ConditionalLooks(editor, new Asked(editor, () => undefined))
  // Polled, because `look` stays undefined until the rule is found to hold.
  const styleNow = (): unknown => {
    const look = looks.looks(editor.sheet).at(0, 0)
    editor.file.cells.request()
    return look?.style
  }
  await expect.poll(styleNow).toEqual({ numberFormat: '0.0', borderTop: { style: 'thin' } })
  editor.close()
  await desk.dispose()
})
