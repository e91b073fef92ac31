// Real documents in the docs editor, and out of it again, without a page.

import type { Node } from 'prosemirror-model'
import { parseDocx, type ParsedDocx } from '../../main/docx'
import { Lists } from '../../modules/docs/editing/lists'
import type { ShownDocument } from '../../modules/docs/records/messages'
import { savedBytes } from '../../modules/docs/engine/saved-document'
import { shownDocument } from '../../modules/docs/engine/shown-document'
import { documentLook, type DocumentLook } from '../../modules/docs/look/document-look'
import { readDocument, type Originals } from '../../modules/docs/model/read-document'
import { documentSchema } from '../../modules/docs/model/schema'
import { savedDocument } from '../../modules/docs/model/write-document'

export interface EditedFile {
  file: ParsedDocx
  shown: ShownDocument
  look: DocumentLook
  doc: Node
  originals: Originals
}

export async function openInEditor(bytes: Uint8Array): Promise<EditedFile> {
  const parsed = await parseDocx(bytes)
  // A document that asks for names to be taken out would change with every save.
  const file: ParsedDocx = { ...parsed, removePersonalInfo: false }
  // What the worker sends is copied on its way.
  const shown = structuredClone(shownDocument(file))
  const look = documentLook(shown, () => 1.2)
  const draw = (): HTMLElement => document.createElement('div')
  return { file, shown, look, ...readDocument(shown, documentSchema(look, { block: draw, piece: draw })) }
}

export function savedFrom({ file, originals, shown }: EditedFile, doc: Node): Promise<Uint8Array> {
  return savedBytes(file, structuredClone(savedDocument(doc, { originals, lists: new Lists(shown), comments: shown.comments })))
}

/** The places of all paragraphs that can be typed into. */
export function paragraphsOf(doc: Node): number[] {
  const places: number[] = []
  doc.descendants((node, at) => {
    if (node.isTextblock && !node.attrs.isLocked) places.push(at)
    return !node.isTextblock && !node.attrs.isLocked && !node.attrs.isGap
  })
  return places
}
