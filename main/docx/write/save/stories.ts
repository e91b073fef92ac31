// Headers, footers and notes that were edited as the body is: each of their paragraphs is written like those there.

import type { ParsedDocx, StoryKey } from '../../model'
import { withLeadingRuns } from '../../parts/item-text'
import { NOTE_PART_PATH, editNotesXml, type NoteKind } from '../../parts/notes'
import { pagePictureRuns } from '../headers/drawing-runs'
import { newWatermarkXml, partXml } from '../headers/header-part'
import { blockRevisionXml } from '../revisions/record-block'
import { blockXml } from './block-xml'
import { DocxSaveError } from './errors'
import { headerReferenceXml, newHeaderPart, type HeaderPart, type NewReferences } from './header-parts'
import type { SaveMedia } from './media'
import type { DocxSaveOptions, FinalBlock } from './options'
import type { PackageEdit } from './package-edit'
import { sectionKey } from './sections'
import type { RunOwner } from './settled-runs'
import { indexOf, withWholeControls } from './split-controls'
import { withWholeFields, type BodyElement } from './split-fields'

/** Answers the references of sections to the headers and footers that they are to show. */
export async function writeStories(
  edit: PackageEdit,
  media: SaveMedia,
  document: ParsedDocx,
  { stories = {}, headerReferences = [] }: DocxSaveOptions,
): Promise<NewReferences['sections']> {
  // Ties a story's key to the part that it is written into, so that pictures from another story
  // can be told apart and get a file in this part.
  const write = (key: StoryKey, blocks: readonly FinalBlock[], owner: string): Promise<string> =>
    storyXml(document, blocks, { edit, media, owner, story: key })
  const sections = new Map<number, string>()
  // Filled by the references first and read by the edits below: a story that was given a new part
  // here is found again when its text is written.
  const headers = new Map<StoryKey, HeaderPart>()
  const newPartXml = {
    header: partXml('w:hdr', undefined, newWatermarkXml(document.watermarkText)),
    footer: partXml('w:ftr', undefined, ''),
  }
  for (const { kind, type, lastBlockIndex, story } of headerReferences) {
    // A story that several sections show keeps one part: what this loop found or made before comes
    // first, then a part that the package already relates, and only then a new one.
    const part = headers.get(story) ?? storedPart(edit, story) ?? newHeaderPart(edit, kind, newPartXml[kind])
    headers.set(story, part)
    const section = sectionKey(document, lastBlockIndex)
    sections.set(section, (sections.get(section) ?? '') + headerReferenceXml(kind, type, part.id))
  }
  // Notes are gathered by kind before anything is written, because all footnotes share one part,
  // and so do all endnotes.
  const notes: Record<NoteKind, Map<string, string | null>> = { footnote: new Map(), endnote: new Map() }
  for (const [key, blocks] of Object.entries(stories) as [StoryKey, readonly FinalBlock[] | null][]) {
    // The key is cut at its first colon: "footnote:3" gives the kind "footnote" and the id "3".
    const [sort, id] = [key.slice(0, key.indexOf(':')) as 'header' | NoteKind, key.slice(key.indexOf(':') + 1)]
    if (sort !== 'header') notes[sort].set(id, blocks && (await write(key, blocks, NOTE_PART_PATH[sort])))
    else {
      const { path } = headers.get(key) ?? storedPart(edit, key) ?? {}
      // Null is accepted for notes only; a header story needs blocks and a part to hold them.
      if (path === undefined || !blocks) throw new DocxSaveError('story', `no section shows ${key}`)
      const stored = await edit.text(path)
      const content = withPagePictures(await write(key, blocks, path), stored)
      // Footers have "header:" keys as well, so the root element is read from the stored text;
      // without one it is a header.
      edit.put(path, partXml(/<w:ftr[\s/>]/.test(stored ?? '') ? 'w:ftr' : 'w:hdr', stored, content))
    }
  }
  for (const [kind, edits] of Object.entries(notes) as [NoteKind, Map<string, string | null>][]) {
    const path = NOTE_PART_PATH[kind]
    const stored = await edit.text(path)
    // Where the part does not exist and every edit is null, there is nothing to take out, and no
    // part is made for it.
    if (edits.size === 0 || (stored === undefined && Array.from(edits.values()).every(content => content === null))) continue
    if (!edit.isRelated(path)) edit.relate(`${kind}s`, path)
    edit.put(path, editNotesXml(kind, edits, stored), `${kind}s`)
  }
  return sections
}

function storedPart(edit: PackageEdit, story: StoryKey): HeaderPart | undefined {
  const id = story.slice('header:'.length)
  const path = edit.relatedPart(id)
  return path === undefined ? undefined : { id, path }
}

async function storyXml(document: ParsedDocx, blocks: readonly FinalBlock[], owner: RunOwner): Promise<string> {
  const stored = document.stories.get(owner.story!) ?? []
  const written: BodyElement[] = []
  // The stored blocks of the story stand in for those of the body, since the indexes of its blocks
  // count within the story.
  for (const block of withWholeControls({ blocks: stored }, blocks)) {
    const xml = await blockXml(document, block, owner, index => stored[index]?.originalXml)
    written.push({ xml: blockRevisionXml(xml, block.revision), index: indexOf(block) })
  }
  // Fields come last and over all elements together, as one may begin in one paragraph and end in
  // another.
  return withWholeFields(written, () => stored.map(({ originalXml }) => originalXml)).join('')
}

/** Pictures and watermarks that stand on the page stay when the text that they are anchored to goes. */
function withPagePictures(content: string, stored = ''): string {
  // A run counts as kept only if its exact XML is found in the new content.
  const missing = pagePictureRuns(stored).filter(run => !content.includes(run))
  return missing.length > 0 ? withLeadingRuns(content, missing.join('')) : content
}
