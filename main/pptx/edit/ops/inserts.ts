// New content of slides. It stands above everything else.

import { slideKind } from '../../../charts/write'
import type { Sides } from '../../../office-graphics/paints'
import type { Slide } from '../../model'
import * as writer from '../../writer'
import { ensureRunLinkRels, type AddElementOptions, type BodyPrSpec } from '../../writer'
import { pasteElements as paste } from '../elements/clipboard'
import { refreshElement } from '../elements/edit-element'
import { replacePictureBytes } from '../elements/pictures'
import { isClipboardItem } from '../script/bundles'
import { readCategories, readSeries } from '../script/charts'
import type { EditOp, OpContext, OpResult, Operation } from '../script/edit-op'
import {
  coerceBytes,
  isFields,
  isLength,
  isText,
  oneOf,
  readFields,
  readRect,
  requireHexColor,
  requireLength,
  takeBytes,
} from '../script/fields'
import { readLine } from '../script/paints'
import { readParagraphs } from '../script/paragraphs'
import { PRESET_SHAPES } from '../script/preset-shapes'
import { ensure, needs } from '../script/refusals'
import { resolveElement, resolveSlide } from '../script/targets'
import { applyEditParagraphs } from '../text/edited-paragraphs'

const MAX_CELLS = 10_000
/** A logo or a note for all slides stands on their layout or master. */
const ON_ALL_SLIDES = { allowPart: true }

export const addElement: Operation = (op, ctx) => {
  const { slide } = resolveSlide(ctx, op, ON_ALL_SLIDES)
  const { kind, fill, stroke, paragraphs } = op
  const offset = readRect(op, 'offset')
  const isKind = isText(kind) && (kind === 'textbox' || writer.LINE_KINDS.has(kind) || PRESET_SHAPES.has(kind))
  needs(op, isKind, '"kind": "textbox" or a preset geometry name.')
  if (fill != null) requireHexColor(op, fill, 'fill')
  const options: AddElementOptions = {
    kind,
    offset,
    ...(isText(fill) && { fillColor: fill }),
    ...(stroke != null && { stroke: readLine(op, stroke) }),
    ...(op.bodyPr != null && { bodyPr: readBodyPr(op) }),
    ...(Array.isArray(paragraphs) && { paragraphs: applyEditParagraphs([], readParagraphs(ctx, op, paragraphs)) }),
  }
  return () => {
    ensureRunLinkRels(ctx.opened, slide, options.paragraphs ?? [])
    return added(ctx, slide, writer.addElement(slide, options).id)
  }
}

export const addPicture: Operation = (op, ctx) => {
  const { slide } = resolveSlide(ctx, op, ON_ALL_SLIDES)
  const offset = readRect(op, 'offset')
  const bytes = takeBytes(op, op, 'bytes')
  const { ext, name, descr } = op
  needs(op, isText(ext), '"ext": the image extension (png/jpg/…).')
  return () => {
    const names = { ...(isText(name) && { name }), ...(isText(descr) && { descr }) }
    const picture = writer.addPicture(ctx.opened, slide, { bytes, ext, offset, ...names, covers: op.covers === true })
    ensure(op, picture, `unsupported image format ".${ext}" (png/jpg/jpeg/gif/bmp/webp/tif supported).`)
    return added(ctx, slide, picture.id)
  }
}

export const replacePicture: Operation = (op, ctx) => {
  const { slide, el } = resolveElement(ctx, op, ON_ALL_SLIDES)
  const bytes = takeBytes(op, op, 'bytes')
  const { ext } = op
  needs(op, isText(ext), '"ext": the image extension.')
  return () => {
    const isReplaced = replacePictureBytes(ctx.opened, slide, el.id, bytes, ext, { keepSrcRect: op.keepSrcRect === true })
    ensure(op, isReplaced, `element "${el.id}" is not a picture or the format ".${ext}" is unsupported.`)
    return {}
  }
}

export const addTable: Operation = (op, ctx) => {
  const { index } = resolveSlide(ctx, op)
  const offset = readRect(op, 'offset')
  const { rows, cols } = op
  needs(op, typeof rows === 'number' && typeof cols === 'number' && rows >= 1 && cols >= 1, '"rows" and "cols" (>= 1).')
  ensure(op, rows * cols <= MAX_CELLS, `a table has at most ${MAX_CELLS} cells.`)
  return () => created(op, writer.addTable(ctx.opened, index, { rows, cols, offset }), 'the table could not be inserted.')
}

export const addChart: Operation = (op, ctx) => {
  const { index } = resolveSlide(ctx, op)
  const offset = readRect(op, 'offset')
  const { kind, barDir, title, categories, series } = op
  needs(op, typeof kind === 'string', '"kind".')
  needs(op, Array.isArray(categories) && categories.length > 0, '"categories": at least one category label.')
  const hasValues = (item: unknown): boolean => isFields(item) && Array.isArray(item.values)
  needs(op, Array.isArray(series) && series.length > 0 && series.every(hasValues), '"series": at least one {name, values[]}.')
  const spec = {
    kind: slideKind(kind),
    offset,
    categories: readCategories(op, categories),
    series: readSeries(op, series),
    ...(isText(barDir) && { barDir }),
    ...(isText(title) && { title }),
  }
  return () => created(op, writer.addChart(ctx.opened, index, spec), 'the chart could not be inserted.')
}

export const pasteChart: Operation = (op, ctx) => {
  const { index } = resolveSlide(ctx, op)
  const offset = readRect(op, 'offset')
  const { xml } = op
  needs(op, isText(xml) && xml.includes('<c:chartSpace'), '"xml": the text of a chart part.')
  return () => created(op, writer.addCopiedChart(ctx.opened, index, xml, offset), 'the chart could not be pasted.')
}

export const addSmartArt: Operation = (op, ctx) => {
  const { index } = resolveSlide(ctx, op)
  const offset = readRect(op, 'offset')
  const { layout, items } = op
  needs(op, typeof layout === 'string' && Array.isArray(items), '"layout" and "items".')
  const texts = items.map(String)
  return () => created(op, writer.addSmartArt(ctx.opened, index, { layout, items: texts, offset }), 'the diagram could not be inserted.')
}

export const addMedia: Operation = (op, ctx) => {
  const { index } = resolveSlide(ctx, op)
  const offset = readRect(op, 'offset')
  const bytes = takeBytes(op, op, 'bytes')
  const { kind, ext } = op
  needs(op, kind === 'video' || kind === 'audio', '"kind": "video" or "audio".')
  needs(op, isText(ext), '"ext".')
  const options = { kind, bytes, ext, offset, ...readPoster(op) }
  return () => created(op, writer.addMedia(ctx.opened, index, options), 'the media could not be embedded.')
}

export const addModel3d: Operation = (op, ctx) => {
  const { index } = resolveSlide(ctx, op)
  const offset = readRect(op, 'offset')
  const bytes = (op.bytes = coerceBytes(op, op.bytes, 'bytes'))
  const { ext } = op
  needs(op, isText(ext), '"ext".')
  const options = { bytes, ext, offset, ...readPoster(op) }
  return () => created(op, writer.addModel3d(ctx.opened, index, options), 'the model could not be embedded.')
}

export const pasteElements: Operation = (op, ctx) => {
  const { index } = resolveSlide(ctx, op)
  const { items, dx, dy } = op
  needs(op, Array.isArray(items) && items.length > 0 && items.every(isClipboardItem), '"items": copied element data.')
  needs(op, isLength(dx) && isLength(dy), '"dx"/"dy" (EMU offsets).')
  return () => {
    const pasted = paste(ctx.opened, index, items, { dx, dy })
    ensure(op, pasted, 'the clipboard items could not be pasted.')
    return { created: pasted.elementIds }
  }
}

/** The writer knows only what it was given; the record is to tell all that the element shows. */
function added({ opened }: OpContext, slide: Slide, elementId: string): OpResult {
  refreshElement(opened, slide, elementId)
  return namedIn(slide, elementId)
}

function created(op: EditOp, result: { slide: Slide; elementId: string } | null, refusal: string): OpResult {
  ensure(op, result, refusal)
  return namedIn(result.slide, result.elementId)
}

/** By its lasting name: the slide may be read anew before somebody asks for the element. */
function namedIn({ elements }: Slide, elementId: string): OpResult {
  const element = elements.find(({ id }) => id === elementId)
  return { created: [(element && writer.elementDurableId(element)) ?? elementId] }
}

/** What is shown in the place of a film or model. */
function readPoster(op: EditOp): { name?: string; poster?: { bytes: Uint8Array; ext: string } } {
  const { name, poster } = op
  const named = isText(name) ? { name } : {}
  if (!isFields(poster)) return named
  const bytes = takeBytes(op, poster, 'poster.bytes')
  needs(op, isText(poster.ext), '"poster.ext" when a poster is given.')
  return { ...named, poster: { bytes, ext: poster.ext } }
}

function readBodyPr(op: EditOp): BodyPrSpec {
  const { bodyPr } = op
  const fields = readFields<BodyPrSpec>(op, bodyPr, 'bodyPr.', { wrap: oneOf('square', 'none'), anchor: oneOf('t', 'ctr', 'b') })
  const insets = isFields(bodyPr) ? bodyPr.insetsEmu : undefined
  if (!isFields(insets)) return fields
  const sides = readFields<Sides>(op, insets, 'bodyPr.insetsEmu.', {
    l: requireLength,
    t: requireLength,
    r: requireLength,
    b: requireLength,
  })
  return { ...fields, insetsEmu: { l: 0, t: 0, r: 0, b: 0, ...sides } }
}
