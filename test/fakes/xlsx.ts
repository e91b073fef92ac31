// Workbooks for tests, checks and benchmarks, from the texts that matter in them.

import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { ZipArchive } from '../../main/files/zip'
import {
  CONTENT_TYPES_PATH,
  R_NS,
  SHEET_NS,
  contentTypesXml,
  relationshipsXml as writeRelationships,
} from '../../main/office-graphics/package'
import { escapeXmlAttr } from '../../main/office-graphics/xml'

const CONTENT = 'application/vnd.openxmlformats-officedocument.spreadsheetml'

export interface XlsxTexts {
  /** What worksheets hold, by their names: rows, or elements with a `sheetData` among them. */
  sheets: Record<string, string>
  /** After the list of sheets in the workbook part. */
  workbook?: string
  sharedStrings?: string
  /** What the stylesheet holds. */
  styles?: string
  /** More relationships of the workbook part. */
  related?: readonly RelationshipTexts[]
  /** Other parts, by path. */
  parts?: Record<string, string>
}

/** A target with "://" lies outside. */
export type RelationshipTexts = readonly [id: string, kind: string, target: string]

/** Worksheets are "xl/worksheets/sheet1.xml" and so on, in the order given. Other programs can read the whole. */
export function buildXlsx({ sheets, workbook = '', sharedStrings, styles, related = [], parts = {} }: XlsxTexts): Promise<Uint8Array> {
  const zip = new ZipArchive()
  const types: Record<string, string> = {}
  const set = (path: string, text: string, type?: string): void => {
    zip.set(path, text)
    if (type) types[path] = `${CONTENT}.${type}+xml`
  }
  const names = Object.keys(sheets)
  const places = names.map((name, at) => `<sheet name="${escapeXmlAttr(name)}" sheetId="${at + 1}" r:id="rId${at + 1}"/>`)
  set('xl/workbook.xml', `<workbook ${namespaces()}><sheets>${places.join('')}</sheets>${workbook}</workbook>`, 'sheet.main')
  const own = names.map((_, at): RelationshipTexts => [`rId${at + 1}`, 'worksheet', `worksheets/sheet${at + 1}.xml`])
  if (sharedStrings !== undefined) {
    own.push(['rIdStrings', 'sharedStrings', 'sharedStrings.xml'])
    set('xl/sharedStrings.xml', `<sst ${namespaces()}>${sharedStrings}</sst>`, 'sharedStrings')
  }
  if (styles !== undefined) {
    own.push(['rIdStyles', 'styles', 'styles.xml'])
    set('xl/styles.xml', `<styleSheet ${namespaces()}>${styles}</styleSheet>`, 'styles')
  }
  zip.set('xl/_rels/workbook.xml.rels', relationshipsXml(...own, ...related))
  zip.set('_rels/.rels', relationshipsXml(['rId1', 'officeDocument', 'xl/workbook.xml']))
  for (const [at, content] of Object.values(sheets).entries()) {
    const body = content.includes('<sheetData') ? content : `<sheetData>${content}</sheetData>`
    set(`xl/worksheets/sheet${at + 1}.xml`, `<worksheet ${namespaces()}>${body}</worksheet>`, 'worksheet')
  }
  for (const [path, text] of Object.entries(parts)) set(path, text, path.startsWith('xl/tables/') ? 'table' : undefined)
  zip.set(CONTENT_TYPES_PATH, contentTypesXml(types, { png: 'image/png' }))
  return zip.write()
}

export async function readXlsxPart(path: string, part: string): Promise<string> {
  return (await ZipArchive.open(readFileSync(path)).text(part)) ?? ''
}

/** The file is there until the work is done. */
export async function withXlsxFile<T>(texts: XlsxTexts, work: (path: string) => Promise<T>): Promise<T> {
  const folder = mkdtempSync(join(tmpdir(), 'test-xlsx-'))
  try {
    const path = join(folder, 'book.xlsx')
    writeFileSync(path, await buildXlsx(texts))
    return await work(path)
  } finally {
    rmSync(folder, { recursive: true })
  }
}

export function relationshipsXml(...entries: readonly RelationshipTexts[]): string {
  return writeRelationships(entries.map(([id, kind, target]) => ({ id, kind, target, isExternal: target.includes('://') })))
}

/** Those of the elements that tests use without saying so. */
function namespaces(): string {
  const extensions = 'http://schemas.microsoft.com/office'
  return `xmlns="${SHEET_NS}" xmlns:r="${R_NS}" xmlns:x14="${extensions}/spreadsheetml/2009/9/main" xmlns:xm="${extensions}/excel/2006/main"`
}
