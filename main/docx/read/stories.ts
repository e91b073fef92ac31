// Texts that stand beside the body, as blocks like its own: headers, footers and notes.

import { elementsOf, readAttr, readRoot, startTagOf, withoutElements } from '../../office-graphics/markup'
import { relsPathFor } from '../../office-graphics/package'
import { serializeXNode } from '../../office-graphics/xml'
import type { BodyElement, BuildContext, DocBlock, DocRun, RelationshipMap, SdtShell, StoryKey } from '../model'
import { parseRels } from '../package'
import { isNote, NOTE_PART_PATH } from '../parts/notes'
import { buildBlocks } from './blocks/build-blocks'
import { parseSdtBlock, parseSdtTable, splitSdtParts } from './blocks/content-controls'
import { isPagePicture } from './drawings/drawing-text'
import { withPageMarks } from './headers/page-marks'
import { addMedia, pictureIdsOf, relPartPath, withDrawablePictures } from './pictures/media'
import { parseFragment } from './text/parse-fragment'

/**
 * Builds blocks for each header and footer among the relationships and for each note, keyed by
 * relationship id or by note kind and id. `readPart` loads a part in two forms, the text as stored
 * and the text as shown, with a context of its own. `blocksIn` then builds from the shown form and
 * takes the XML to be saved from the stored one. The two forms are matched by position alone, so a
 * step that adds or drops elements in one of them must do so in the other.
 */
export async function parseStories(context: BuildContext): Promise<Map<StoryKey, DocBlock[]>> {
  const stories = new Map<StoryKey, DocBlock[]>()
  for (const [id, { type }] of context.rels) {
    // Other relationships get no path, and `readPart` answers that with undefined, so they leave
    // no story.
    const path = /\/(?:header|footer)$/.test(type) ? relPartPath(context.rels, id) : undefined
    const part = await readPart(path, /^w:(?:hdr|ftr)$/, context)
    const key: StoryKey = `header:${id}`
    // Only the shown text loses these pictures; the stored text still has them for the save.
    if (part) stories.set(key, await blocksIn({ ...part, shownXml: withoutPagePictures(part.shownXml) }, key))
  }
  for (const kind of ['footnote', 'endnote'] as const) {
    const part = await readPart(NOTE_PART_PATH[kind], new RegExp(`^w:${kind}s$`), context)
    if (!part) continue
    // Shown and stored notes are paired by index. Notes that are skipped below still count, which
    // keeps the pairs in step.
    const shown = elementsOf(part.shownXml, `w:${kind}`)
    for (const [index, note] of elementsOf(part.xml, `w:${kind}`).entries()) {
      const id = readAttr(startTagOf(note), 'w:id')
      const key: StoryKey = `${kind}:${id}`
      if (id && isNote(note)) stories.set(key, await blocksIn({ ...part, xml: note, shownXml: shown[index] ?? note }, key))
    }
  }
  return stories
}

interface Part {
  xml: string
  /** Page numbers are the characters that stand for them. */
  shownXml: string
  context: BuildContext
}

/** Nothing when the part is missing or has another root. */
async function readPart(path: string | undefined, root: RegExp, context: BuildContext): Promise<Part | undefined> {
  const xml = path === undefined ? undefined : await context.zip.text(path)
  if (path === undefined || xml === undefined) return undefined
  const node = parseFragment(withDrawablePictures(xml)).find(one => Object.keys(one).some(name => root.test(name)))
  if (!node) return undefined
  // One node goes in, so the first one out is the root again.
  const shownXml = serializeXNode(withPageMarks([node], { keepsOthers: true }).nodes[0]!)
  const rels: RelationshipMap = await parseRels(context.zip, relsPathFor(path))
  const mediaByRid = new Map<string, string>()
  await addMedia(mediaByRid, pictureIdsOf(shownXml), context, rels, path)
  // These replace the values of the body: an id such as rId1 can lead to another target in each
  // part, and where the body's first page ends says nothing here.
  const own = { rels, mediaByRid, externalTxbxByRid: new Map<string, string>(), firstPageBreakAt: undefined, onFirstPage: undefined }
  return { xml, shownXml, context: { ...context, ...own } }
}

/** Pictures that stand on the page, watermarks among them, come with the part's record. */
function withoutPagePictures(xml: string): string {
  return withoutElements(withoutElements(xml, 'w:drawing', isPagePicture), 'w:pict', isPagePicture)
}

/** Each block names its element as the part has it, so that a save can put it back. */
async function blocksIn({ xml, shownXml, context }: Part, key: StoryKey): Promise<DocBlock[]> {
  const { blocks } = await buildBlocks(childrenOf(shownXml), shownXml, context)
  // A content control can give several entries, as it can give several blocks; the order must be
  // that of `buildBlocks`, since the index is the only link between them.
  const stored = childrenOf(xml).flatMap(child => storedBlocks(child.name, xml.slice(child.start, child.end)))
  return blocks.map((block, index) => {
    for (const run of 'runs' in block ? block.runs : []) markPicture(run, key)
    // A block without a stored partner keeps the XML it was built with.
    const { originalXml, shell }: StoredBlock = stored[index] ?? block
    return { ...block, originalXml, ...(block.sdtShell && shell && { sdtShell: { ...block.sdtShell, ...shell } }) }
  })
}

/** A picture's relationship counts in its own part only. */
function markPicture(run: DocRun, key: StoryKey): void {
  if (run.image) run.image = { ...run.image, story: key }
}

function childrenOf(xml: string): BodyElement[] {
  return readRoot(xml)?.children.map(({ name, from, to }) => ({ name, start: from, end: to })) ?? []
}

interface StoredBlock {
  originalXml: string
  shell?: Pick<SdtShell, 'openXml' | 'closeXml'>
}

function storedBlocks(name: string, xml: string): StoredBlock[] {
  if (name !== 'w:sdt') return [{ originalXml: xml }]
  const parts = splitSdtParts(xml)
  if (!parts) return [{ originalXml: xml, shell: (parseSdtTable(xml) ?? parseSdtBlock(xml))?.shell }]
  // The shell is what lies around the child: with start 0, childStart 40, childEnd 90 and end 110,
  // it opens with 0 to 40 and closes with 90 to 110.
  return parts.map(({ start, end, childStart, childEnd }) => ({
    originalXml: xml.slice(start, end),
    shell: { openXml: xml.slice(start, childStart), closeXml: xml.slice(childEnd, end) },
  }))
}
