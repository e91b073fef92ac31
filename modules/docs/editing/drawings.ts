// The selected picture or text box: where it stands, how large it is, and how the text goes around it. A picture may be a paragraph of
// its own or stand in a line; a text box is shown by what the engine read of it, and changed in the file's own element.

import type { Attrs, Node } from 'prosemirror-model'
import { NodeSelection, type Command, type EditorState } from 'prosemirror-state'
import { present } from '../../../common'
import type { DocTextbox, DrawingEdit, ImageWrap, MarginPlace, PassthroughBlock, RunImage } from '../../../main/docx'
import type { ShownBlock } from '../records/messages'
import { turnOf } from '../look/drawn-picture'
import { withBoxes } from '../model/boxes'
import type { PictureFields } from '../model/read-document'
import type { PieceFields } from '../records/runs'
import type { ReadPicture } from './pictures'

export interface DrawingHere extends Required<Omit<DrawingEdit, 'align' | 'zOrder'>> {
  kind: 'picture' | 'piece' | 'box'
  align: 'left' | 'center' | 'right'
  zOrder: number
}

export function drawingAt({ selection }: EditorState): DrawingHere | undefined {
  return selection instanceof NodeSelection ? drawingOf(selection.node) : undefined
}

function drawingOf({ type, attrs }: Node): DrawingHere | undefined {
  if (type.name === 'picture') {
    const fields = attrs.fields as Partial<PictureFields>
    return {
      kind: 'picture',
      widthPx: attrs.widthPx,
      heightPx: attrs.heightPx,
      rotDeg: fields.imageRotDeg ?? 0,
      flipH: fields.imageFlipH ?? false,
      flipV: fields.imageFlipV ?? false,
      wrap: fields.imageWrap ?? null,
      offsetXEmu: fields.imageFromMargins?.xEmu ?? fields.imageOffsetXEmu ?? 0,
      offsetYEmu: fields.imageOffsetYEmu ?? 0,
      zOrder: fields.imageZOrder ?? 0,
      align: fields.imageAlign ?? 'left',
    }
  }
  const image = (attrs.fields as PieceFields | undefined)?.image
  if (image) {
    const { widthPx = 0, heightPx = 0, wrap = null, offsetYEmu = 0, edit } = image
    const offsetXEmu = image.fromMargins?.xEmu ?? image.offsetXEmu ?? 0
    return { kind: 'piece', widthPx, heightPx, wrap, offsetXEmu, offsetYEmu, ...turnOf(image), zOrder: edit?.zOrder ?? 0, align: 'left' }
  }
  const { box, edit, wrap } = boxOf(attrs) ?? {}
  return (
    box && {
      kind: 'box',
      widthPx: box.widthPx ?? 0,
      heightPx: box.heightPx ?? box.minHeightPx ?? 0,
      rotDeg: box.rotDeg ?? 0,
      flipH: box.flipH ?? false,
      flipV: box.flipV ?? false,
      wrap: edit?.wrap === undefined ? (wrap ?? null) : edit.wrap,
      offsetXEmu: box.offsetXEmu ?? 0,
      offsetYEmu: box.offsetYEmu ?? 0,
      zOrder: edit?.zOrder ?? 0,
      align: 'left',
    }
  )
}

interface ShownBox {
  box: DocTextbox
  edit: DrawingEdit | null
  /** In the file. */
  wrap: ImageWrap | null
}

/** The text box of a node that shows nothing else: a paragraph of its own, or a piece beside the text. */
export function boxOf({ block, edit, fields }: Attrs): ShownBox | undefined {
  const { drawing } = (fields ?? {}) as PieceFields
  if (drawing?.textboxes?.length === 1) {
    const [box] = drawing.textboxes as [DocTextbox]
    return { box, edit: drawing.edit ?? null, wrap: box.floating ? (box.behind ? 'behind' : 'front') : null }
  }
  const shown = block as (ShownBlock & PassthroughBlock) | null | undefined
  return shown?.drawing && { box: shown.textboxes![0]!, edit, wrap: shown.drawing.wrap }
}

/** Between which the floating drawings lie over one another. */
export function drawingOrder(doc: Node): { least: number; most: number } {
  const orders: number[] = [0]
  doc.descendants(node => {
    const drawing = node.isAtom ? drawingOf(node) : undefined
    if (drawing?.wrap) orders.push(drawing.zOrder)
  })
  return { least: Math.min(...orders), most: Math.max(...orders) }
}

/** Another picture in the place of the selected one, as wide as that. */
export function replacePicture({ url, width, height }: ReadPicture): Command {
  return (state, dispatch) => {
    const { selection, tr } = state
    if (!(selection instanceof NodeSelection) || selection.node.type.name !== 'picture') return false
    const { attrs } = selection.node
    const heightPx = Math.round((attrs.widthPx * height) / width)
    const { imageCrop: _, ...fields } = attrs.fields as Partial<PictureFields>
    const edit = attrs.source === null ? null : { ...attrs.edit, heightPx }
    dispatch?.(
      tr
        .setNodeMarkup(selection.from, undefined, { ...attrs, url, heightPx, fields, edit })
        .setSelection(NodeSelection.create(tr.doc, selection.from)),
    )
    return true
  }
}

export function setDrawing(change: DrawingEdit): Command {
  return (state, dispatch) => {
    const { selection, tr } = state
    const now = drawingAt(state)
    if (!now || !(selection instanceof NodeSelection)) return false
    const { node, from } = selection
    const attrs = changedAttrs(node, now, change)
    // Whoever undoes it finds the drawing selected.
    dispatch?.(tr.setNodeMarkup(from, undefined, { ...node.attrs, ...attrs }, node.marks).setSelection(NodeSelection.create(tr.doc, from)))
    return true
  }
}

/** The same drawing in another place or size. */
export function changedDrawing(node: Node, change: DrawingEdit): Node {
  const now = drawingOf(node)
  return now ? node.type.create({ ...node.attrs, ...changedAttrs(node, now, change) }, null, node.marks) : node
}

function changedAttrs({ attrs }: Node, now: DrawingHere, change: DrawingEdit): Record<string, unknown> {
  // A new way of wrapping writes the drawing's whole frame anew.
  const frame = change.wrap && {
    zOrder: now.zOrder,
    ...(/^(?:front|behind)$/.test(change.wrap) && { offsetXEmu: now.offsetXEmu, offsetYEmu: now.offsetYEmu }),
  }
  const edit: DrawingEdit = { ...attrs.edit, ...frame, ...change }
  const next = { ...now, ...change }
  switch (now.kind) {
    case 'picture':
      return {
        widthPx: next.widthPx,
        heightPx: next.heightPx,
        fields: { ...pictureFields(attrs.fields, next), imageFromMargins: movedFrom(attrs.fields.imageFromMargins, change) },
        edit: attrs.source === null ? null : edit,
      }
    case 'piece': {
      const fields = attrs.fields as PieceFields
      const { widthPx, heightPx, wrap, offsetXEmu, offsetYEmu } = next
      const image: RunImage = {
        ...fields.image!,
        widthPx,
        heightPx,
        offsetXEmu,
        offsetYEmu,
        fromMargins: movedFrom(fields.image!.fromMargins, change),
        edit: { ...fields.image!.edit, ...frame, ...change },
      }
      if (wrap) image.wrap = wrap
      else delete image.wrap
      return { fields: { ...fields, image } satisfies PieceFields }
    }
    case 'box':
      return withBoxes(attrs, [{ ...boxOf(attrs)!.box, ...boxFields(change) }], { ...boxOf(attrs)!.edit, ...frame, ...change })
  }
}

/** A picture that the user has moved counts from its column and its paragraph, as does one with another way of wrapping. */
function movedFrom({ xEmu, yEmu }: MarginPlace = {}, { wrap, offsetXEmu, offsetYEmu }: DrawingEdit): MarginPlace | undefined {
  if (wrap !== undefined) return undefined
  return present({ xEmu: offsetXEmu === undefined ? xEmu : undefined, yEmu: offsetYEmu === undefined ? yEmu : undefined })
}

function pictureFields(fields: Partial<PictureFields>, next: DrawingHere): Partial<PictureFields> {
  const { imageRotDeg: _, imageFlipH: __, imageFlipV: ___, imageWrap: ____, imageAlign: _____, ...rest } = fields
  return {
    ...rest,
    ...(next.rotDeg && { imageRotDeg: next.rotDeg }),
    ...(next.flipH && { imageFlipH: true }),
    ...(next.flipV && { imageFlipV: true }),
    ...(next.wrap && { imageWrap: next.wrap }),
    ...(next.align !== 'left' && { imageAlign: next.align }),
    imageOffsetXEmu: next.offsetXEmu,
    imageOffsetYEmu: next.offsetYEmu,
    imageZOrder: next.zOrder,
  }
}

function boxFields({ wrap, heightPx, offsetXEmu, offsetYEmu, ...same }: DrawingEdit): Partial<DocTextbox> {
  const isMoved = offsetXEmu !== undefined || offsetYEmu !== undefined
  return {
    ...same,
    ...(heightPx !== undefined && { heightPx, minHeightPx: undefined }),
    // Beside text it is shown between the paragraphs.
    ...(wrap !== undefined && { floating: wrap === 'front' || wrap === 'behind', behind: wrap === 'behind' }),
    ...(offsetXEmu !== undefined && { offsetXEmu, pageRelX: undefined }),
    ...(offsetYEmu !== undefined && { offsetYEmu, pageRelV: undefined }),
    ...(isMoved && { pagePinned: undefined }),
  }
}
