// Pivot tables of other programs, made anew from what their source holds by now.

import { readFileSync } from 'node:fs'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { ZipArchive } from '../../main/files/zip'
import { refreshPivots } from '../../modules/sheets/features/pivot-tables/open-pivot'
import { readLast } from '../../modules/sheets/book/read-cells'
import { csvText } from '../../modules/sheets/saving/csv-text'
import { editCells } from '../../modules/sheets/model/edits/cells'
import type { Desk } from '../../modules/sheets/desk/desk'
import { openSheetsDesk, type SheetsDesk } from '../fakes/sheets-desk'
import { openSheetsEditor, saveSheetsEditor } from '../fakes/sheets-editor'
import { corpusFiles, readCorpusFile } from './files'

const [FILE] = corpusFiles('xlsx', /^pivot-table\.xlsx$/)

let desk: SheetsDesk
beforeAll(async () => {
  desk = await openSheetsDesk()
})
afterAll(() => desk.dispose())

test.skipIf(!FILE)('what is refreshed keeps its captions, and what cannot be is left to the next program', async () => {
  const path = desk.file('pivots.xlsx', readCorpusFile('xlsx', FILE!))
  const editor = await openSheetsEditor(desk, path)
  const view = { editor, entry: { commit: () => true }, t: (key: string) => key } as unknown as Desk
  const [source, ...pivots] = editor.snapshot.workbook.sheets.map(({ id }) => id)
  const textOf = async (id: string): Promise<string> => {
    editor.showSheet(id)
    return (await csvText(readLast(editor.book, editor.sheet))).replaceAll(/,+$/gm, '')
  }
  const [crossed, filtered] = [await textOf(pivots[0]!), await textOf(pivots[1]!)]
  const values = [
    { row: 1, column: 1, content: { value: 10 } },
    { row: 1, column: 5, content: { value: 500 } },
  ]
  editor.edit(workbook => editCells(workbook, source!, values))
  for (const id of pivots) {
    editor.showSheet(id)
    await refreshPivots(view)
  }
  expect(await textOf(pivots[0]!)).toBe(crossed.replace('a,1,,1', 'a,10,,10').replace(',1,3,4', ',10,3,13'))
  expect(await textOf(pivots[1]!)).toBe(filtered)
  await saveSheetsEditor(editor)
  const archive = ZipArchive.open(readFileSync(path))
  const caches = archive.entries().filter(({ path: entry }) => entry.includes('/pivotCacheDefinition') && entry.endsWith('.xml'))
  for (const { path: entry } of caches) expect(await archive.text(entry)).toContain('refreshOnLoad="1"')
  expect(caches).toHaveLength(2)
})
