// The text of text boxes as stories (see stories.ts), and back into the records that show and save them. A box gets its story when
// somebody is to write in it.

import type { Attrs, Node, Schema } from 'prosemirror-model'
import type { DocTextbox, DrawingDisplay, PassthroughBlock, TextboxParagraph } from '../../../main/docx'
import type { BoxEdit, BoxParagraph } from '../records/boxes'
import { contentOf, runsOf, type PieceFields } from '../records/runs'
import type { Source } from '../records/messages'
import { paragraphEdit, type StyleLists, type WrittenAttrs } from './paragraph-edit'
import type { BoxKey } from './stories'

/** How the file has its paragraphs, by their sources. */
export type ReadParagraphs = ReadonlyMap<Source, Node>

/** The boxes of a block that is only shown, or of a piece in a line. */
export function boxesOf({ block, fields }: Attrs): readonly DocTextbox[] {
  return drawingOf({ block, fields })?.textboxes ?? []
}

/** Boxes that hold tables or other boxes are only shown. */
export function isWritable(box: DocTextbox | undefined): box is DocTextbox & { txbxIndex: number } {
  return box?.txbxIndex !== undefined && !box.readOnly
}

/** Tracked changes in its text wait for a decision. */
export function holdsChanges({ paras }: DocTextbox): boolean {
  return paras.some(({ runs }) => runs.some(({ ins, del }) => ins ?? del))
}

export function storyOfBox(key: BoxKey, attrs: Attrs, index: number, schema: Schema): { story: Node; read: ReadParagraphs } {
  const { paras, txbxIndex = 0 } = boxesOf(attrs)[index]!
  const written = editOf(attrs)?.texts?.[txbxIndex]
  const read = new Map<Source, Node>()
  const paragraphs = (paras.length > 0 ? paras : [{ runs: [] }]).map(({ runs, styleId = null, list = null, ...format }, at) => {
    const line = written?.[at] ?? at
    const like = typeof line === 'number' ? line : line.like
    const source = like === undefined ? null : `${key}/${like}`
    const change = typeof line === 'number' ? null : (line.edit.mark ?? null)
    const paragraph = schema.node('paragraph', { source, styleId, list, format, change }, contentOf(runs, schema))
    if (typeof line === 'number') read.set(source!, paragraph)
    return paragraph
  })
  return { story: schema.node('story', { key }, paragraphs), read }
}

/** The node's attributes with the text of the story in the box. */
export function withStory(attrs: Attrs, index: number, story: Node, read: ReadParagraphs, lists: StyleLists): Attrs {
  const boxes = boxesOf(attrs)
  const { txbxIndex = 0 } = boxes[index]!
  const kept = new Set<Source>()
  const written = story.children.map((paragraph): number | BoxParagraph => {
    const source = paragraph.attrs.source as Source | null
    const isOwn = source?.startsWith(`${story.attrs.key}/`) === true
    const like = isOwn ? Number(source!.slice(source!.indexOf('/') + 1)) : undefined
    const old = isOwn ? read.get(source!) : undefined
    if (old?.eq(paragraph) && !kept.has(source!)) {
      kept.add(source!)
      return like!
    }
    const edit = paragraphEdit(paragraph.attrs as WrittenAttrs, old?.attrs as WrittenAttrs | undefined, lists)
    return { ...(like !== undefined && { like }), edit, runs: runsOf(paragraph.content) }
  })
  const edit = editOf(attrs)
  const textboxes = boxes.with(index, { ...boxes[index]!, paras: story.children.map(shownParagraph) })
  return withBoxes(attrs, textboxes, { ...edit, texts: { ...edit?.texts, [txbxIndex]: written } })
}

export function withBoxes({ block, fields }: Attrs, textboxes: readonly DocTextbox[], edit: BoxEdit): Attrs {
  const { drawing } = (fields ?? {}) as PieceFields
  if (drawing) return { fields: { ...fields, drawing: { ...drawing, textboxes, edit } } }
  return { block: { ...block, textboxes }, edit }
}

function editOf({ edit, fields }: Attrs): BoxEdit | undefined {
  return ((fields as PieceFields | undefined)?.drawing?.edit ?? edit ?? undefined) as BoxEdit | undefined
}

function drawingOf({ block, fields }: Attrs): DrawingDisplay | undefined {
  return (fields as PieceFields | undefined)?.drawing ?? (block as PassthroughBlock | null | undefined) ?? undefined
}

function shownParagraph({ attrs: { styleId, list, format }, content }: Node): TextboxParagraph {
  return { ...format, ...(styleId && { styleId }), ...(list && { list }), runs: runsOf(content) }
}
