// Small workbooks for tests, from the texts of their parts.

import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { ZipArchive } from '../../main/files/zip'
import { OpenWorkbook } from './workbook'

const RELATIONSHIPS = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships'

export interface TestWorkbook {
  /** What worksheets hold, by their names: rows, or elements with a `sheetData` among them. */
  sheets: Record<string, string>
  /** After the list of sheets in the workbook part. */
  workbook?: string
  /**
   * The inside of the part alone; `packWorkbook` puts the root element around it. Without shared
   * strings no such part is written, though the relationship to it still is.
   */
  sharedStrings?: string
  styles?: string
  /** Any others, by path. */
  parts?: Record<string, string>
}

/** Writes the file and forgets it when the work is done. */
export async function withWorkbookFile<T>(workbook: TestWorkbook, work: (path: string) => Promise<T>): Promise<T> {
  // A new folder for each call, so tests that run side by side don't overwrite each other's
  // `book.xlsx`.
  const folder = mkdtempSync(join(tmpdir(), 'test-workbook-'))
  try {
    const path = join(folder, 'book.xlsx')
    writeFileSync(path, await packWorkbook(workbook))
    // The `await` matters: without it the folder would be removed while the work is still reading.
    return await work(path)
  } finally {
    rmSync(folder, { recursive: true })
  }
}

/**
 * The file is deleted by the time the caller gets the workbook, so nothing later can open it by
 * its path again.
 */
export function openTestWorkbook(workbook: TestWorkbook): Promise<OpenWorkbook> {
  return withWorkbookFile(workbook, path => OpenWorkbook.open({ path, locale: 'en' }))
}

/**
 * A target with "://" is marked as external. Ids and targets go in unescaped, so they must be
 * valid inside an attribute.
 */
export function relationships(...entries: (readonly [id: string, kind: string, target: string])[]): string {
  const list = entries.map(([id, kind, target]) => {
    const mode = target.includes('://') ? ' TargetMode="External"' : ''
    return `<Relationship Id="${id}" Type="${RELATIONSHIPS}/${kind}" Target="${target}"${mode}/>`
  })
  return `<Relationships>${list.join('')}</Relationships>`
}

async function packWorkbook({ sheets, workbook = '', sharedStrings, styles, parts = {} }: TestWorkbook): Promise<Uint8Array> {
  const zip = new ZipArchive()
  const names = Object.keys(sheets)
  // The order of the keys numbers the sheets. The first gets `rId1` here, `sheet1.xml` in the
  // targets and the same file name when its content is written, so all three have to count alike.
  const places = names.map((name, at) => `<sheet name="${name}" sheetId="${at + 1}" r:id="rId${at + 1}"/>`)
  zip.set('xl/workbook.xml', `<workbook><sheets>${places.join('')}</sheets>${workbook}</workbook>`)
  const targets = names.map((_, at) => [`rId${at + 1}`, 'worksheet', `worksheets/sheet${at + 1}.xml`] as const)
  // These three are listed whether or not their parts exist. A test that needs metadata adds
  // "xl/metadata.xml" to `parts`.
  zip.set(
    'xl/_rels/workbook.xml.rels',
    relationships(...targets, ['s', 'sharedStrings', 'strings.xml'], ['f', 'styles', 'styles.xml'], ['m', 'sheetMetadata', 'metadata.xml']),
  )
  if (sharedStrings !== undefined) zip.set('xl/strings.xml', `<sst>${sharedStrings}</sst>`)
  zip.set('xl/styles.xml', `<styleSheet>${styles ?? ''}</styleSheet>`)
  for (const [at, content] of Object.values(sheets).entries()) {
    const body = content.includes('<sheetData') ? content : `<sheetData>${content}</sheetData>`
    zip.set(`xl/worksheets/sheet${at + 1}.xml`, `<worksheet>${body}</worksheet>`)
  }
  for (const [path, text] of Object.entries(parts)) zip.set(path, text)
  return zip.write()
}
