// Reading and saving a document of 300 pages, beside the least that anyone must do with it: unzip, parse the XML once, zip.

import {
  buildBlankDocx,
  generateTableModelXml,
  lettersOf,
  missingWords,
  parseDocx,
  saveDocx,
  type DocBlock,
  type DocRun,
  type FinalBlock,
  type ParagraphBlock,
} from '../main/docx'
import { ZipArchive } from '../main/files/zip'
import { readBackPackage } from '../main/office-graphics/package'
import { xmlParser } from '../main/office-graphics/xml'
import { measure, measureInTurns, row } from '../tools/measure'

const PAGES = 300
const MAIN = 'word/document.xml'
const WORDS =
  'the seller shall deliver to buyer all documents that relate to said property within thirty days after notice by either party hereto'.split(
    ' ',
  )

export async function bench(): Promise<void> {
  const bytes = await longDocument()
  // Everything that follows is set against this floor, which is taken over the same bytes in the
  // same run, so the ratios say more than the milliseconds do.
  const least = await measure(() => unzipParseZip(bytes))
  const parse = await measure(() => parseDocx(bytes))
  const document = await parseDocx(bytes)
  const blocks = withOneChange(document.blocks)
  // One save ahead of the timing gives both ways of reading back a finished package to work on.
  const saved = await saveDocx(document, blocks)
  // The words come from the blocks as parsed, before the change, and the change only puts a run in
  // front of them. This list is built once, outside the timing.
  const words = { body: wordsOf(document.blocks), beside: [] }
  const [save, readBack, wordsBack] = (await measureInTurns(
    () => saveDocx(document, blocks),
    () => readBackPackage(saved, { bytes }),
    () => missingWords(saved, words),
  )) as [number, number, number]
  row('unzip, parse the XML once, zip', least)
  row('parseDocx', parse, least, 3)
  row('saveDocx with one changed paragraph', save, least, 2)
  row('reading the saved package back', readBack, save, 0.25)
  row('reading the saved words back', wordsBack, save, 0.25)
}

/**
 * Each entry is unpacked and set into a new archive, but only the main part is also parsed. The
 * paths come from the archive itself, hence the assertions that its bytes are there.
 */
async function unzipParseZip(bytes: Uint8Array): Promise<unknown> {
  const zip = ZipArchive.open(bytes)
  const packed = new ZipArchive()
  for (const { path } of zip.entries()) packed.set(path, (await zip.bytes(path))!)
  return [xmlParser.parse((await zip.text(MAIN))!), await packed.write()]
}

/**
 * The runs of a block are joined before lettersOf sees them, so a word that is split between two
 * runs stays one word. Blocks without runs add nothing.
 */
function wordsOf(blocks: readonly DocBlock[]): string[] {
  return blocks.flatMap(block => ('runs' in block ? [lettersOf(block.runs.map(({ text }) => text).join(''))] : []))
}

/**
 * The first block with more than two runs is changed. In longDocument headings and list items are
 * written with one run and body text with five or eight, so body text is hit. If no block
 * qualified, the index would be -1 and all would stay original.
 */
function withOneChange(blocks: readonly DocBlock[]): FinalBlock[] {
  const changed = blocks.findIndex(block => 'runs' in block && block.runs.length > 2)
  return blocks.flatMap((block, index): FinalBlock[] => {
    if (block.hidden) return []
    // An original block is named by its docxIndex, not by its place in this array.
    if (index !== changed || !('runs' in block)) return [{ kind: 'original', docxIndex: block.docxIndex }]
    return [{ kind: 'generated', block: { ...block, runs: [{ text: 'Changed' }, ...block.runs] } }]
  })
}

const CHANGED = { author: 'Ana Reis', date: '2026-03-02T10:00:00Z' }

/**
 * Headings, paragraphs in several formats, lists, and a table on every second page. Two parties negotiate it: six words of each page are
 * replaced, every third page has a comment, and changes go on being tracked.
 */
export async function longDocument(pages = PAGES): Promise<Uint8Array> {
  const document = await parseDocx(await buildBlankDocx())
  const blocks = Array.from({ length: pages }, (_, page) => pageOf(page)).flat()
  // Rounded up, since page 0 has a comment too: 5 pages give ids 0 and 1, for pages 0 and 3, which
  // matches the page / 3 in bodyText.
  const comments = Array.from({ length: Math.ceil(pages / 3) }, (_, id) => ({
    id: `${id}`,
    ...CHANGED,
    text: 'Our client cannot accept this.',
  }))
  return saveDocx(document, blocks, { footnotes: [{ id: '1', text: 'A note.' }], comments, trackRevisions: true })
}

function pageOf(page: number): FinalBlock[] {
  const paragraph = (runs: DocRun[], fields: Partial<ParagraphBlock> = {}): FinalBlock => ({
    kind: 'generated',
    block: { id: '', docxIndex: -1, originalXml: '', type: 'paragraph', runs, ...fields },
  })
  // Steps of 7 through the 22 words meet each of them once before any returns, as 7 and 22 share
  // no factor. text(3, 0) takes the words at 0, 7 and 14: "the documents thirty".
  const text = (words: number, seed: number): string =>
    Array.from({ length: words }, (_, at) => WORDS[(at * 7 + seed) % WORDS.length]).join(' ')
  // Only the first of a page's seven paragraphs has a seed equal to the page. It can carry the
  // comment and has no tracked change; the other six have one replaced word each.
  const bodyText = (seed: number): DocRun[] => [
    { text: `${text(24, seed)} `, ...(seed === page && page % 3 === 0 && { commentIds: [`${page / 3}`] }) },
    { text: text(4, seed + 1), bold: true, sizeHalfPoints: 22 },
    { text: ` ${text(19, seed + 2)} ` },
    ...(seed === page ? [] : [{ text: 'forthwith', del: CHANGED }, { text: 'promptly', ins: CHANGED }, { text: ' ' }]),
    { text: text(3, seed + 3), italic: true, color: '1F3864' },
    { text: ` ${text(15, seed + 4)}.` },
  ]
  const list = { kind: 'ordered', numId: '2', ilvl: 0 } as const
  const cells = Array.from({ length: 5 }, (_, row_) => Array.from({ length: 4 }, (__, column) => ({ paras: [text(3, row_ + column)] })))
  return [
    paragraph([{ text: `${page + 1}. ${text(5, page)}` }], { type: 'heading', level: 1 }),
    ...Array.from({ length: 7 }, (_, at) => paragraph(bodyText(page + at), { format: { align: 'justify', spaceAfter: 120 } })),
    ...Array.from({ length: 4 }, (_, at) => paragraph([{ text: text(14, page + at) }], { type: 'listItem', list })),
    ...(page % 2 ? [{ kind: 'xml', xml: generateTableModelXml({ rows: cells }) } as const] : []),
  ]
}
