import { writeFileSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { saveOf } from '../../../../test/fakes/save-request'
import { buildWorkbookHelper } from '../../../../test/fakes/workbook-helper'
import { buildXlsx } from '../../../../test/fakes/xlsx'
import type { WorkbookFile, WorkbookSaveRequest } from '../../../xlsx/contract'
import { XlsxSidecarClient } from '..'
import { readBackWorkbook } from './read-back'

test('a workbook that lacks a cell, a formula or a sheet, or has them in another order, does not replace the old one', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'read-back-'))
  const client = new XlsxSidecarClient(await buildWorkbookHelper())
  try {
    const path = join(folder, 'new.xlsx')
    const row =
      '<c r="A1"><v>2</v></c><c r="B1" t="str"><v>a&#10;b</v></c><c r="C1"><f>_xlfn.CONCAT(\'Two\'!A1,"x")</f></c><c r="D1" s="1"/>'
    writeFileSync(path, await buildXlsx({ sheets: { One: `<row r="1">${row}</row>`, Two: '' } }))
    const opened = await client.request('open', { path, locale: 'en' })
    const stored = new Map([
      ['1', 'One'],
      ['2', 'Two'],
    ])
    const check = async (edit: object, more: Partial<WorkbookSaveRequest> = {}): Promise<string> => {
      const { edits, editsTransferId: _, ...request } = saveOf(opened as WorkbookFile, more)
      const written = [{ sheetId: '1', row: 0, column: 0, writeValue: true, value: null, ...edit }, ...edits]
      const result = readBackWorkbook(client, opened, { ...request, editTexts: [JSON.stringify(written)] }, stored)
      return result.then(
        () => 'whole',
        (error: Error & { code?: string }) => `${error.code}: ${error.message}`,
      )
    }
    for (const [edit, answer] of [
      [{ value: 2 }, 'whole'],
      [{ value: 3 }, 'incomplete: the new workbook lacks One!A1'],
      [{ value: 3, writeValue: false }, 'whole'],
      [{ column: 1, value: 'a\r\nb' }, 'whole'],
      [{ column: 1, value: 'a\n\uD83Db' }, 'whole'],
      [{ column: 1, value: 'a' }, 'incomplete: the new workbook lacks One!B1'],
      [{ column: 2, formula: '=CONCAT(Two!A1, "x")' }, 'whole'],
      [{ column: 2, formula: 'CONCAT(Two!A2,"x")' }, 'incomplete: the new workbook lacks One!C1'],
      [{ column: 3 }, 'whole'],
      [{ column: 9, row: 5 }, 'whole'],
      [{ column: 1 }, 'incomplete: the new workbook lacks One!B1'],
      [{ column: 9, row: 5, value: 1 }, 'incomplete: the new workbook lacks One!J6'],
    ] as const)
      expect(await check(edit), JSON.stringify(edit)).toBe(answer)
    const moved = { sheetOps: [{ kind: 'reorder-sheets' as const }], sheetOrder: ['2', '1'] }
    expect(await check({ value: 2 }, moved)).toBe('incomplete: the new workbook lacks the sheets Two, One')
  } finally {
    client.stop()
    rmSync(folder, { recursive: true })
  }
})
