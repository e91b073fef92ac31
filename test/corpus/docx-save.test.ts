import { expect, test } from 'vitest'
import type { ZipArchive } from '../../main/files/zip'
import { dropOutdatedParts } from '../../main/office-graphics/package'
import { childrenOf, nameOf, xmlParser, type XNode } from '../../main/office-graphics/xml'
import type { DocRun, ParagraphBlock, ParsedDocx } from '../../main/docx/model'
import { loadDocxZip } from '../../main/docx/package'
import { parseDocx } from '../../main/docx/read/parse-docx'
import { saveDocx } from '../../main/docx/write'
import { PPR_CHILD_ORDER } from '../../main/docx/write/paragraph/paragraph-format'
import { RPR_CHILD_ORDER } from '../../main/docx/write/paragraph/run-properties'
import { unchangedBlocks, withNewWord, withoutChangeIds } from './docx-changes'
import { corpusFiles, readCorpusFile } from './files'

/** Asks for nothing, but counts as an option: the package is written again. */
const REWRITE = { partXml: { 'no/such/part.xml': '' } }

test.each(corpusFiles('docx', /^(?!encrypted|broken|table-huge).*\.doc[xm]$/))('%s keeps what a save does not change', async name => {
  const bytes = readCorpusFile('docx', name)
  // A document that asks for names to be taken out would change with every save.
  const document: ParsedDocx = { ...(await parseDocx(bytes)), removePersonalInfo: false }
  const blocks = unchangedBlocks(document)
  const old = await loadDocxZip(bytes)
  await dropOutdatedParts(old)

  expect(await saveDocx(document, blocks)).toBe(bytes)
  expect(await changedParts(old, await loadDocxZip(await saveDocx(document, blocks, REWRITE)))).toEqual([])

  const changed = withNewWord(document)?.block
  if (!changed) return
  const saved = await saveDocx(document, blocks.with(changed.docxIndex, { kind: 'generated', block: changed }))
  const zip = await loadDocxZip(saved)
  expect(await changedParts(old, zip)).toEqual(['word/document.xml'])
  const { start, end } = document.extras.elements[changed.docxIndex]!
  const xml = await comparableText(zip, 'word/document.xml')
  expect(xml.startsWith(withoutChangeIds(document.internal.documentXml.slice(0, start)))).toBe(true)
  expect(xml.endsWith(withoutChangeIds(document.internal.documentXml.slice(end)))).toBe(true)

  xmlParser.parse((await zip.text('word/document.xml'))!)
  const read = (await parseDocx(saved)).blocks[changed.docxIndex] as ParagraphBlock
  expect(textOf(read.runs)).toBe(textOf(changed.runs))
  expect(misplacedProperties(xmlParser.parse(read.originalXml))).toEqual([])
})

function textOf(runs: readonly DocRun[]): string {
  return runs.map(run => run.text).join('')
}

/** Paths of parts that differ, but for what every save writes: the properties of the last save, and ids of tracked changes. */
async function changedParts(old: ZipArchive, saved: ZipArchive): Promise<string[]> {
  const paths = new Set([...old.entries(), ...saved.entries()].map(entry => entry.path))
  const changed: string[] = []
  for (const path of paths) {
    if (path === 'docProps/core.xml') continue
    const isText = /\.(?:xml|rels)$/.test(path)
    const isSame = isText
      ? (await comparableText(old, path)) === (await comparableText(saved, path))
      : Buffer.compare(new Uint8Array((await old.bytes(path)) ?? []), new Uint8Array((await saved.bytes(path)) ?? [])) === 0
    if (!isSame || old.has(path) !== saved.has(path)) changed.push(path)
  }
  return changed
}

async function comparableText(zip: ZipArchive, path: string): Promise<string> {
  return withoutChangeIds((await zip.text(path)) ?? '')
}

/** Children of paragraph and run properties that stand behind one that the schema puts after them. */
function misplacedProperties(nodes: readonly XNode[]): string[] {
  return nodes.flatMap(node => {
    const order = { 'w:pPr': PPR_CHILD_ORDER, 'w:rPr': RPR_CHILD_ORDER }[nameOf(node) ?? ''] ?? []
    const names = childrenOf(node).flatMap(child => nameOf(child) ?? [])
    const known = names.filter(name => order.includes(name))
    const misplaced = known.filter((name, index) => index > 0 && order.indexOf(name) < order.indexOf(known[index - 1]!))
    return [...misplaced, ...misplacedProperties(childrenOf(node))]
  })
}
