// Documents written by the engine open in an office program of others and show the text that they should.

import { spawnSync } from 'node:child_process'
import {
  buildAnchoredTextboxParagraphXml,
  buildBlankDocx,
  generateTableModelXml,
  parseDocx,
  saveDocx,
  type FinalBlock,
  type ParagraphBlock,
  type ParsedDocx,
  type TableCellModel,
} from '../../main/docx'
import { buildChartSpaceXml } from '../../main/charts/write'
import { ZipArchive } from '../../main/files/zip'
import { NEW_WORD, unchangedBlocks, withNewWord } from '../../test/corpus/docx-changes'
import { corpusFiles, readCorpusFile } from '../../test/corpus/files'
import type { Office } from '../readers/office'

const PIXEL = 'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg=='

/**
 * One way to write a parsed document again, as the blocks to save.
 */
interface Change {
  name: string
  blocks: FinalBlock[]
  /** What the new word took the place of. */
  oldWord?: string
}

/**
 * Checks a new document first, then saves each corpus file in one or two changed forms. What the
 * office program shows of the untouched file is the measure for these, so its own way of showing
 * things does not count as a difference.
 */
export async function verify(office: Office): Promise<string[]> {
  const problems = await problemsOfNewDocument(office)
  for (const file of corpusFiles('docx', /^(?!encrypted|broken|table-huge).*\.docx$/)) {
    const bytes = readCorpusFile('docx', file)
    const document = await parseDocx(bytes)
    const shown = await office.textOf(bytes, 'docx')
    for (const change of changesOf(document)) {
      // An error thrown while saving or reading back is turned into text and becomes the problem
      // of this change; the next change is still tried.
      const found = await problemOf(document, change, shown, office).catch(String)
      if (found) problems.push(`${file}, ${change.name}: ${found}`)
    }
  }
  return problems
}

/** One document with every kind of block and part that the engine makes. */
async function problemsOfNewDocument(office: Office): Promise<string[]> {
  const document = await parseDocx(await buildBlankDocx())
  const words: string[] = []
  // Notes each text that the office program must show later. The ampersand tests the escaping in
  // every part that takes one: written as it is, it would make the XML malformed.
  const word = (name: string): string => {
    words.push(`${name} & more`)
    return `${name} & more`
  }
  // `fields` comes last and so replaces the defaults. The heading, for one, passes an empty text
  // and brings runs of its own.
  const paragraph = (text: string, fields: Partial<ParagraphBlock> = {}): FinalBlock => ({
    kind: 'generated',
    block: { id: '', docxIndex: -1, originalXml: '', type: 'paragraph', runs: [{ text }], ...fields },
  })
  const image = { mime: 'image/png', base64: PIXEL, widthPx: 40, heightPx: 20 }
  // There are 360,000 EMU in a centimetre, so the box is about 5.6 cm wide and 1.4 cm high.
  const box = { xEmu: 0, yEmu: 0, widthEmu: 2_000_000, heightEmu: 500_000, fillHex: 'DDEEFF', cornerRadiusEmu: 50_000 }
  const cell = (text: string): TableCellModel => ({ paras: [text] })
  // Some blocks point to what saveDocx gets below: comment 1, footnote 1 and list 100. These ids
  // have to agree in both places.
  const blocks: FinalBlock[] = [
    paragraph('', { type: 'heading', level: 1, runs: [{ text: word('Heading'), commentIds: ['1'] }] }),
    paragraph(word('Item'), { type: 'listItem', list: { kind: 'ordered', numId: '100', ilvl: 0 } }),
    paragraph('', {
      runs: [
        { text: word('Link'), link: { href: 'https://example.org/?a&b' } },
        { text: '1', noteRef: { kind: 'footnote', id: '1' } },
      ],
    }),
    { ...paragraph(word('Inserted')), revision: { kind: 'ins', author: 'A' } },
    {
      kind: 'xml',
      xml: generateTableModelXml({
        rows: [[cell(word('One')), { ...cell(word('Two')), nestedTables: [{ rows: [[cell(word('Three'))]] }] }]],
      }),
    },
    { kind: 'xml', xml: buildAnchoredTextboxParagraphXml({ ...box, paragraphs: [{ runs: [{ text: word('Box') }] }] }) },
    { kind: 'image', image },
    { kind: 'image', image: { ...image, wrap: 'square-right', rotDeg: 30 } },
    {
      kind: 'chart',
      xml: buildChartSpaceXml({ kind: 'bar', categories: ['a', 'b'], series: [{ name: 's', values: [1, 2] }] }, 'rId1'),
    },
  ]
  const saved = await saveDocx(document, blocks, {
    numbering: { newDefs: [{ numId: '100', kind: 'ordered' }] },
    header: { text: word('Header') },
    footer: { text: word('Page'), pageNumber: true },
    watermark: 'Draft',
    footnotes: [{ id: '1', text: word('Note') }],
    comments: [{ id: '1', author: 'A', text: word('Comment') }],
    protection: { edit: 'readOnly', enforced: true },
    themeColors: { accent1: '123456' },
    pageColor: 'FFFFEE',
    inks: [{ blockIndex: 0, base64: PIXEL, widthPx: 9, heightPx: 9, offsetXPx: 0, offsetYPx: 0 }],
  })
  const problems: string[] = []
  const zip = ZipArchive.open(saved)
  // All XML parts are parsed, relationships included. A fault in a part that the office program
  // does not complain about is found here.
  for (const { path } of zip.entries()) {
    const found = /\.(?:xml|rels)$/.test(path) ? xmlProblem((await zip.text(path))!) : undefined
    if (found) problems.push(`new document, ${path}: ${found}`)
  }
  const text = await office.textOf(saved, 'docx')
  // Only the noted words are looked for, wherever they stand. Pictures, the chart and the
  // watermark are written but not looked for in the text.
  return [...problems, ...words.filter(expected => !text.includes(expected)).map(expected => `new document: does not show "${expected}"`)]
}

/**
 * Gives one change for each document, and a second if withNewWord finds a word to replace.
 */
function changesOf(document: ParsedDocx): Change[] {
  const blocks = unchangedBlocks(document)
  // Blocks with runs are written from the parsed model, with their revision. Others, which have no
  // runs, are taken over from the file by their index. Hidden blocks are left out.
  const rewritten = document.blocks.flatMap((block): FinalBlock[] => {
    if (block.hidden) return []
    return 'runs' in block
      ? [{ kind: 'generated', block, revision: block.blockRevision }]
      : [{ kind: 'original', docxIndex: block.docxIndex }]
  })
  const changes: Change[] = [{ name: 'every paragraph written anew', blocks: rewritten }]
  const word = withNewWord(document)
  if (word) {
    // `with` returns a copy, so `blocks` stays as it was. The index works because unchangedBlocks
    // is expected to have each block at its docxIndex; one beyond the end throws.
    const changed = blocks.with(word.block.docxIndex, { kind: 'generated', block: word.block })
    changes.push({ name: 'one new word', blocks: changed, oldWord: word.oldWord })
  }
  return changes
}

/**
 * Saves, parses and then compares the text. Malformed XML is returned at once, before the office
 * program is asked.
 */
async function problemOf(document: ParsedDocx, { blocks, oldWord }: Change, shown: string, office: Office): Promise<string | undefined> {
  const saved = await saveDocx(document, blocks)
  const problem = xmlProblem((await ZipArchive.open(saved).text('word/document.xml'))!)
  if (problem) return problem
  const text = await office.textOf(saved, 'docx')
  // The old word is put back into the text, so that one comparison serves both changes: everything
  // else has to read as before.
  return differenceOf(shown, oldWord === undefined ? text : text.replace(NEW_WORD, oldWord))
}

function xmlProblem(xml: string): string | undefined {
  // With --noout, xmllint writes nothing but its complaints, and --huge lifts its limits for large
  // documents. The first line is enough, and an empty one becomes undefined, which means that the
  // XML is well formed.
  return spawnSync('xmllint', ['--noout', '--huge', '-'], { input: xml, encoding: 'utf8' }).stderr.split('\n')[0] || undefined
}

function differenceOf(expected: string, text: string): string | undefined {
  // This return is also what lets the loop below end: in equal texts both sides would be undefined
  // past the end, and so equal forever. If one text is the start of the other, the loop stops at
  // the end of the shorter.
  if (text === expected) return undefined
  let at = 0
  while (text[at] === expected[at]) at++
  // Shows 20 characters before the first difference and 40 from it on. With a difference at 4, the
  // start is held at 0, since a negative one would count from the end. JSON makes line breaks
  // visible.
  const around = (whole: string): string => JSON.stringify(whole.slice(Math.max(0, at - 20), at + 40))
  return `shows ${around(text)} instead of ${around(expected)}`
}
