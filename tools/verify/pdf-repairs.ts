// What a person would have to repair after a document was printed and turned back: breaks, numberings, paragraphs, words and styles of
// texts, and the cells of tables in workbooks. With REPAIRS=<part of a name> it lists those of such documents one by one. With
// REPAIRS_OF=public/docx it counts them in texts of that folder of the corpus, which no rule was made for. With REPAIRS_TAGS=1 the PDFs
// are tagged: they name their paragraphs and headings.

import { installedFonts } from '../../main/fonts/system'
import { startInstalledPdfium } from '../../main/pdf/installed-pdfium'
import { extractIrDocument, type IrDocument } from '../../main/pdf/layout'
import { rebuildDocx } from '../../main/pdf/to-docx'
import { rebuildXlsx } from '../../main/pdf/to-xlsx'
import { corpusFiles, readCorpusFile } from '../../test/corpus/files'
import { FONT_PLACES } from '../../test/fakes/font-places'
import { CONTRACT_LOOKS, contractMarkup } from '../readers/contracts'
import type { Office, OfficeCells } from '../readers/office'
import { PRINTED_TABLES, judgmentMarkup, tableMarkup, type PrintedTable } from '../readers/printouts'
import { readWholeText, readWrittenParagraphs, type WrittenParagraph } from '../readers/written-paragraphs'

const KINDS = ['breaks', 'numberings', 'paragraphs', 'words', 'styles', 'cells'] as const
type Kind = (typeof KINDS)[number]
/** What a person would come across, in a few words each. */
type Repairs = Record<Kind, string[]>

/** Problems of all documents, in all kinds. */
const MOST = 130
/** The office program fails over these, or prints hundreds of pages of them. */
const TOO_MUCH = /^broken|encrypted|table-huge/
/** Some of them are broken too. */
const OTHERS = process.env.REPAIRS_OF
const PRINTED = { hasTags: process.env.REPAIRS_TAGS !== undefined }

export async function verify(office: Office): Promise<string[]> {
  const fonts = installedFonts(FONT_PLACES)
  const all = noRepairs()
  const listed = process.env.REPAIRS
  const tell = (name: string, repairs: Repairs): void => {
    const found = KINDS.filter(kind => repairs[kind].length > 0)
    if (found.length > 0) console.log(`  ${name}: ${found.map(kind => `${repairs[kind].length} ${kind}`).join(', ')}`)
  }
  const add = (name: string, repairs: Repairs): void => {
    tell(name, repairs)
    for (const kind of KINDS) {
      if (listed && name.includes(listed)) for (const repair of repairs[kind]) console.log(`    ${kind}: ${repair}`)
      all[kind].push(...repairs[kind])
    }
  }
  for (const { name, bytes, extension } of OTHERS ? textsIn(OTHERS) : texts()) {
    const printed = await office.print(bytes, extension, PRINTED).catch((error: unknown) => {
      if (!OTHERS) throw error
      console.log(`  ${name} is not printed: ${String(error)}`)
    })
    if (!printed) continue
    const { pdf, content } = printed
    const result = await rebuildDocx(await analysed(pdf), { fonts })
    const again = await office.print(result.bytes, 'docx')
    add(name, repairsOfText(readWrittenParagraphs(content), readWrittenParagraphs(again.content), wordsOf(readWholeText(again.content))))
  }
  for (const table of OTHERS ? [] : PRINTED_TABLES) {
    const { pdf } = await office.print(encoded(tableMarkup(table)), 'fodt')
    const { bytes } = await rebuildXlsx(await analysed(pdf, { cellData: true }), { fonts })
    add(table.name, { ...noRepairs(), cells: cellsToRepair(table, await office.cellsOf(bytes, 'xlsx')) })
  }
  tell('all', all)
  const count = KINDS.reduce((total, kind) => total + all[kind].length, 0)
  return count > MOST && !OTHERS ? [`${count} things to repair, more than ${MOST}`] : []
}

/** As in the program each has a PDFium of its own, which gives some letters other boxes than one that has read much already. */
async function analysed(pdf: Uint8Array, options: { cellData?: boolean } = {}): Promise<IrDocument> {
  return extractIrDocument(pdf, { pdfium: await startInstalledPdfium(), ...options })
}

function noRepairs(): Repairs {
  return { breaks: [], numberings: [], paragraphs: [], words: [], styles: [], cells: [] }
}

function encoded(text: string): Uint8Array {
  return new TextEncoder().encode(text)
}

function texts(): { name: string; bytes: Uint8Array; extension: string }[] {
  return [
    ...[10, 12].map(size => ({ name: `judgment, ${size} pt`, bytes: encoded(judgmentMarkup(size)), extension: 'fodt' })),
    ...CONTRACT_LOOKS.map((look, index) => ({ name: `contract ${index + 1}`, bytes: encoded(contractMarkup(look)), extension: 'fodt' })),
    ...textsIn('docx'),
  ]
}

function textsIn(folder: string): ReturnType<typeof texts> {
  return corpusFiles(folder, /\.docx$/)
    .filter(name => !TOO_MUCH.test(name))
    .map(name => ({ name, bytes: readCorpusFile(folder, name), extension: 'docx' }))
}

/** `foundWords` are those of the whole document: what stands in a text box or a header is not lost. */
function repairsOfText(wanted: readonly WrittenParagraph[], found: readonly WrittenParagraph[], foundWords: readonly string[]): Repairs {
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
  const otherStyle = ({ paragraph, match }: (typeof pairs)[number]): string[] => {
    if (!paragraph.isTitle && paragraph.isHeading && !match.isHeading) return ['no heading']
    // Who made headings by hand, in bold, gets them with a style.
    if (!paragraph.isTitle && !paragraph.isHeading && match.isHeading && !paragraph.isBold) return ['a heading']
    if (paragraph.isJustified === match.isJustified || paragraph.text.length <= 100) return []
    return [match.isJustified ? 'justified' : 'not justified']
  }
  return {
    ...noRepairs(),
    breaks: breaksToRepair(wanted, found),
    numberings: counted.filter(isTorn).map(({ paragraph }) => paragraph.text),
    paragraphs: matches.flatMap(({ paragraph, match }) => (match ? [] : paragraph.text)),
    words: wordsMissing(
      wanted.flatMap(paragraph => wordsOf(withoutLabel(paragraph))),
      foundWords,
    ),
    styles: pairs.flatMap(pair => otherStyle(pair).map(style => `${style}: ${pair.paragraph.text}`)),
  }
}

function breaksToRepair(wanted: readonly WrittenParagraph[], found: readonly WrittenParagraph[]): string[] {
  const [many, few] = [wanted, found]
    .map(paragraphs => paragraphs.flatMap(({ hasBreak }, at) => (at > 0 && hasBreak ? `before "${paragraphs[at]!.text}"` : [])))
    .toSorted((a, b) => b.length - a.length)
  return many!.toSorted((a, b) => Number(few!.includes(a)) - Number(few!.includes(b))).slice(0, many!.length - few!.length)
}

/** Labels that are typed count as a part of the text elsewhere. */
const TYPED_LABEL = /^(?:\d+(?:\.\d+)+(?=\s)|(?:[([]?[\p{L}\d]{1,4}[.)\]])+|[^\p{L}\d]+)\s*/u

function withoutLabel({ text }: WrittenParagraph): string {
  return text.replace(TYPED_LABEL, '')
}

/** Nobody sees the marks that tell the direction of a text, whether "fi" is one letter, or what small capitals were. */
function keyOf(paragraph: WrittenParagraph): string {
  return withoutLabel(paragraph)
    .normalize('NFKC')
    .toLowerCase()
    .replaceAll(/[\s\p{Cf}]/gu, '')
}

function wordsOf(text: string): string[] {
  return (
    text
      .replaceAll(/\p{Cf}/gu, '')
      .normalize('NFKC')
      .toLowerCase()
      .match(/[\p{L}\p{N}][\p{L}\p{N}'’-]*/gu) ?? []
  )
}

function wordsMissing(wanted: readonly string[], found: readonly string[]): string[] {
  const left = new Map<string, number>()
  for (const word of found) left.set(word, (left.get(word) ?? 0) + 1)
  return wanted.filter(word => {
    const count = left.get(word) ?? 0
    left.set(word, count - 1)
    return count <= 0
  })
}

/** One sheet, each row once, each column below its head, and amounts as numbers. */
function cellsToRepair({ rows }: PrintedTable, sheets: OfficeCells): string[] {
  const written = Object.values(sheets)
    .flat()
    .map(row => row.map(value => (typeof value === 'string' ? value.trim() : value)))
  const [head = []] = rows
  const heads = written.find(row => head.every(text => row.includes(text as string)))
  const filled = (row: (typeof rows)[number]): string[] => row.filter(value => value !== '').map(String)
  if (!heads) return rows.flatMap(filled)
  const columns = head.map(text => heads.indexOf(text as string))
  const left = [...written]
  const repairs = Object.keys(sheets)
    .slice(1)
    .map(name => `sheet "${name}"`)
  for (const row of rows.slice(1)) {
    const wrongIn = (other: (typeof written)[number]): string[] =>
      columns.flatMap((column, at) => (isSame(row[at] ?? '', other[column] ?? '') ? [] : `${row[at]} in "${row.join(' | ')}"`))
    let [best, least] = [-1, filled(row)]
    for (const [at, other] of left.entries()) {
      const wrong = wrongIn(other)
      if (wrong.length < least.length) [best, least] = [at, wrong]
      if (wrong.length === 0) break
    }
    if (best >= 0) left.splice(best, 1)
    repairs.push(...least)
  }
  return repairs
}

/** Dates are numbers of days by then. */
function isSame(wanted: string | number, found: string | number | null): boolean {
  if (typeof wanted === 'string' && /^\d\d\/\d\d\/\d{4}$/.test(wanted)) return typeof found === 'number'
  return typeof wanted === 'number' ? typeof found === 'number' && Math.abs(wanted - found) < 0.005 : wanted === found
}
