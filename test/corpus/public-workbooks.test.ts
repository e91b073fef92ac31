// A few of the public workbooks, for what each has brought out: whatever people change in them, the new file is sound and replaces the old
// one. `npm run verify public` has another program read them all.

import { afterAll, beforeAll, expect, test } from 'vitest'
import { ZipArchive } from '../../main/files/zip'
import { openSheetsDesk, type SheetsDesk } from '../fakes/sheets-desk'
import { changedWorkbooks } from '../fakes/workbook-changes'
import { corpusFiles, readCorpusFile } from './files'

const DOCUMENTS: Record<string, string> = {
  'ClosedXML__tdf104310-2.xlsx': 'lists whose values stand on another sheet',
  'PhpSpreadsheet__issue.1432b.xlsx': 'the same from another program',
  'ClosedXML__row-index-1-based.xlsx': 'cells without an address behind others that have one',
  'ClosedXML__EmptyStyles.xlsx': 'an empty stylesheet',
  'PhpSpreadsheet__issue.3720.xlsx': 'relationships with a prefix',
  'PhpSpreadsheet__utf16be.xlsx': 'parts in two-byte letters',
  'PhpSpreadsheet__utf16be.bom.xlsx': 'the same with their mark',
  'XlsxWriter__optimize06.xlsx': 'returns and other control characters in cells',
  'XlsxWriter__cond_format18.xlsx': 'rules in the extension list',
}
/** Something would point at nothing, or a table would need another column. */
const RIGHT_REFUSALS = /^(?:cells-in-use|pivot-cells|range-torn|table-columns)$/

let desk: SheetsDesk
beforeAll(async () => {
  desk = await openSheetsDesk()
})
afterAll(() => desk.dispose())

const known = new Set(corpusFiles('public/xlsx', /\.xlsx$/))

test.for(Object.entries(DOCUMENTS).filter(([name]) => known.has(name)))('%s, %s', async ([name]) => {
  const kinds: string[] = []
  for await (const { kind, bytes, refusal = '' } of changedWorkbooks(desk, name, readCorpusFile('public/xlsx', name))) {
    if (!bytes && RIGHT_REFUSALS.test(refusal)) continue
    expect(refusal, kind).toBe('')
    kinds.push(kind)
    // Only the older elements have it as an attribute: other programs call such a file damaged.
    const archive = ZipArchive.open(bytes!)
    for (const { path } of archive.entries()) {
      if (path.startsWith('xl/worksheets/sheet')) expect(await archive.text(path)).not.toMatch(/<x14:\w+ [^>]*sqref=/)
    }
  }
  expect(kinds).toEqual(expect.arrayContaining(['typed', 'bold']))
})
