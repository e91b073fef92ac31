// What a person would have to repair after a document was printed and turned back: breaks, numberings, paragraphs, words and styles of
// texts, and the cells of tables in workbooks.

import { installedFonts } from '../../main/fonts/system'
import { startInstalledPdfium } from '../../main/pdf/installed-pdfium'
import { extractIrDocument } from '../../main/pdf/layout'
import { rebuildDocx } from '../../main/pdf/to-docx'
import { rebuildXlsx } from '../../main/pdf/to-xlsx'
import { corpusFiles, readCorpusFile } from '../../test/corpus/files'
import { FONT_PLACES } from '../../test/fakes/font-places'
import { CONTRACT_LOOKS, contractMarkup } from '../readers/contracts'
import type { Office, OfficeCells } from '../readers/office'
import { PRINTED_TABLES, judgmentMarkup, tableMarkup, type PrintedTable } from '../readers/printouts'
import { readWrittenParagraphs, type WrittenParagraph } from '../readers/written-paragraphs'

const KINDS = ['breaks', 'numberings', 'paragraphs', 'words', 'styles', 'cells'] as const
type Repairs = Record<(typeof KINDS)[number], number>

/** Of all documents, in all kinds. */
const MOST = 500
/** The office program fails over these, or prints hundreds of pages of them. */
const TOO_MUCH = /^broken|encrypted|table-huge/

export async function verify(office: Office): Promise<string[]> {
  const pdfium = await startInstalledPdfium()
  const fonts = installedFonts(FONT_PLACES)
  const sum = noRepairs()
  const tell = (name: string, repairs: Repairs): void => {
    const found = KINDS.filter(kind => repairs[kind] > 0).map(kind => `${repairs[kind]} ${kind}`)
    if (found.length > 0) console.log(`  ${name}: ${found.join(', ')}`)
  }
  const add = (name: string, repairs: Repairs): void => {
    tell(name, repairs)
    for (const kind of KINDS) sum[kind] += repairs[kind]
  }
  for (const { name, bytes, extension } of texts()) {
    const { pdf, content } = await office.print(bytes, extension)
    const result = await rebuildDocx(extractIrDocument(pdf, { pdfium }), { fonts })
    const again = await office.print(result.bytes, 'docx')
    add(name, repairsOfText(readWrittenParagraphs(content), readWrittenParagraphs(again.content)))
  }
  for (const table of PRINTED_TABLES) {
    const { pdf } = await office.print(encoded(tableMarkup(table)), 'fodt')
    const { bytes } = await rebuildXlsx(extractIrDocument(pdf, { pdfium, cellData: true }), { fonts })
    add(table.name, { ...noRepairs(), cells: cellsToRepair(table, await office.cellsOf(bytes, 'xlsx')) })
  }
  const all = KINDS.reduce((total, kind) => total + sum[kind], 0)
  tell('all', sum)
  return all > MOST ? [`${all} things to repair, more than ${MOST}`] : []
}

function noRepairs(): Repairs {
  return { breaks: 0, numberings: 0, paragraphs: 0, words: 0, styles: 0, cells: 0 }
}

function encoded(text: string): Uint8Array {
  return new TextEncoder().encode(text)
}

function texts(): { name: string; bytes: Uint8Array; extension: string }[] {
  return [
    ...[10, 12].map(size => ({ name: `judgment, ${size} pt`, bytes: encoded(judgmentMarkup(size)), extension: 'fodt' })),
    ...CONTRACT_LOOKS.map((look, index) => ({ name: `contract ${index + 1}`, bytes: encoded(contractMarkup(look)), extension: 'fodt' })),
    ...corpusFiles('docx', /\.docx$/)
      .filter(name => !TOO_MUCH.test(name))
      .map(name => ({ name, bytes: readCorpusFile('docx', name), extension: 'docx' })),
  ]
}

function repairsOfText(wanted: readonly WrittenParagraph[], found: readonly WrittenParagraph[]): Repairs {
  const left = new Map<string, WrittenParagraph[]>()
  for (const paragraph of found) left.set(keyOf(paragraph), [...(left.get(keyOf(paragraph)) ?? []), paragraph])
  const matches = wanted.filter(({ text }) => text !== '').map(paragraph => ({ paragraph, match: left.get(keyOf(paragraph))?.shift() }))
  const pairs = matches.flatMap(({ paragraph, match }) => (match ? [{ paragraph, match }] : []))
  const counted = pairs.filter(({ paragraph }) => paragraph.numbering !== undefined)
  const isTorn = ({ paragraph, match }: (typeof pairs)[number], at: number): boolean => {
    const before = counted[at - 1]
    if (match.numbering === undefined) return true
    return before !== undefined && before.paragraph.numbering === paragraph.numbering && before.match.numbering !== match.numbering
  }
  const breaksOf = (paragraphs: readonly WrittenParagraph[]): number => paragraphs.slice(1).filter(({ hasBreak }) => hasBreak).length
  return {
    ...noRepairs(),
    breaks: Math.abs(breaksOf(found) - breaksOf(wanted)),
    numberings: counted.filter(isTorn).length,
    paragraphs: matches.length - pairs.length,
    words: wordsMissing(wanted, found),
    styles: pairs.filter(
      ({ paragraph, match }) =>
        paragraph.isHeading !== match.isHeading || (paragraph.isJustified !== match.isJustified && paragraph.text.length > 100),
    ).length,
  }
}

/** Labels that are typed count as a part of the text elsewhere. */
function withoutLabel({ text }: WrittenParagraph): string {
  return text.replace(/^(?:[\p{L}\d]{1,4}[.)])+\s*|^[^\p{L}\d]+/u, '')
}

function keyOf(paragraph: WrittenParagraph): string {
  return withoutLabel(paragraph).replaceAll(/\s/g, '')
}

function wordsMissing(wanted: readonly WrittenParagraph[], found: readonly WrittenParagraph[]): number {
  const wordsOf = (paragraphs: readonly WrittenParagraph[]): string[] =>
    paragraphs.flatMap(
      paragraph =>
        withoutLabel(paragraph)
          .normalize('NFKC')
          .match(/[\p{L}\p{N}][\p{L}\p{N}'’-]*/gu) ?? [],
    )
  const left = new Map<string, number>()
  for (const word of wordsOf(found)) left.set(word, (left.get(word) ?? 0) + 1)
  return wordsOf(wanted).filter(word => {
    const count = left.get(word) ?? 0
    left.set(word, count - 1)
    return count <= 0
  }).length
}

/** One sheet, each row once, each column below its head, and amounts as numbers. */
function cellsToRepair({ rows }: PrintedTable, sheets: OfficeCells): number {
  const written = Object.values(sheets)
    .flat()
    .map(row => row.map(value => (typeof value === 'string' ? value.trim() : value)))
  const [head = []] = rows
  const heads = written.find(row => head.every(text => row.includes(text as string)))
  if (!heads) return rows.flat().filter(value => value !== '').length
  const columns = head.map(text => heads.indexOf(text as string))
  const left = [...written]
  return rows.slice(1).reduce(
    (sum, row) => {
      const wrongIn = (other: (typeof written)[number]): number =>
        columns.filter((column, at) => !isSame(row[at] ?? '', other[column] ?? '')).length
      let [best, least] = [-1, row.filter(value => value !== '').length]
      for (const [at, other] of left.entries()) {
        const wrong = wrongIn(other)
        if (wrong < least) [best, least] = [at, wrong]
        if (wrong === 0) break
      }
      if (best >= 0) left.splice(best, 1)
      return sum + least
    },
    Object.keys(sheets).length - 1,
  )
}

/** Dates are numbers of days by then. */
function isSame(wanted: string | number, found: string | number | null): boolean {
  if (typeof wanted === 'string' && /^\d\d\/\d\d\/\d{4}$/.test(wanted)) return typeof found === 'number'
  return typeof wanted === 'number' ? typeof found === 'number' && Math.abs(wanted - found) < 0.005 : wanted === found
}
