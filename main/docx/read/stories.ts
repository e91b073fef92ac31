// Texts that stand beside the body, as blocks like its own: headers, footers and notes.

import { elementsOf, hasTag, readAttr, splitXmlChildren, startTagOf } from '../../office-graphics/markup'
import { relsPathFor } from '../../office-graphics/package'
import { serializeXNode } from '../../office-graphics/xml'
import type { BuildContext, DocBlock, RelationshipMap, StoryKey } from '../model'
import { parseRels } from '../package'
import { isNote, NOTE_PART_PATH } from '../parts/notes'
import { buildBlock } from './blocks/build-block'
import { withPageMarks } from './headers/page-marks'
import { isAnchored } from './drawings/drawing-text'
import { addMedia, pictureIdsOf, relPartPath } from './pictures/media'
import { withoutElements } from './text/element-text'
import { parseFragment } from './text/parse-fragment'

export async function parseStories(context: BuildContext): Promise<Map<StoryKey, DocBlock[]>> {
  const stories = new Map<StoryKey, DocBlock[]>()
  for (const [id, { type }] of context.rels) {
    const path = /\/(?:header|footer)$/.test(type) ? relPartPath(context.rels, id) : undefined
    const [part] = await readPart(path, /^w:(?:hdr|ftr)$/, context)
    if (part) stories.set(`header:${id}`, await blocksIn(withoutPagePictures(part.xml), part.context))
  }
  for (const kind of ['footnote', 'endnote'] as const) {
    const [part] = await readPart(NOTE_PART_PATH[kind], new RegExp(`^w:${kind}s$`), context)
    for (const note of part ? elementsOf(part.xml, `w:${kind}`) : []) {
      const id = readAttr(startTagOf(note), 'w:id')
      if (id && isNote(note)) stories.set(`${kind}:${id}`, await blocksIn(note, part!.context))
    }
  }
  return stories
}

interface Part {
  xml: string
  context: BuildContext
}

/** Nothing when the part is missing or has another root. Page numbers are the characters that stand for them. */
async function readPart(path: string | undefined, root: RegExp, context: BuildContext): Promise<Part[]> {
  const text = path === undefined ? undefined : await context.zip.text(path)
  if (path === undefined || text === undefined) return []
  const node = parseFragment(text).find(one => Object.keys(one).some(name => root.test(name)))
  if (!node) return []
  const xml = serializeXNode(withPageMarks([node]).nodes[0]!)
  const rels: RelationshipMap = await parseRels(context.zip, relsPathFor(path))
  const mediaByRid = new Map<string, string>()
  await addMedia(mediaByRid, pictureIdsOf(xml), context, rels, path)
  return [
    { xml, context: { ...context, rels, mediaByRid, externalTxbxByRid: new Map(), firstPageBreakAt: undefined, onFirstPage: undefined } },
  ]
}

/** Pictures that stand on the page, watermarks among them, come with the part's record. */
function withoutPagePictures(xml: string): string {
  const isPicture = (drawing: string): boolean => isAnchored(drawing) && hasTag(drawing, 'a:blip') && !hasTag(drawing, 'w:txbxContent')
  const isWatermark = (drawing: string): boolean =>
    hasTag(drawing, 'v:textpath') || (hasTag(drawing, 'v:imagedata') && /position:absolute/.test(drawing))
  return withoutElements(withoutElements(xml, 'w:drawing', isPicture), 'w:pict', isWatermark)
}

async function blocksIn(xml: string, context: BuildContext): Promise<DocBlock[]> {
  const blocks: DocBlock[] = []
  const content = xml.slice(startTagOf(xml).length, Math.max(0, xml.lastIndexOf('</')))
  for (const { name, xml: child } of splitXmlChildren(content)) {
    blocks.push(await buildBlock({ name, start: 0, end: child.length }, blocks.length, child, context))
  }
  return blocks
}
