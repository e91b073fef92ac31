// How elements look.

import type { Sides } from '../../../office-graphics/paints'
import type { AdjustValues, SlideElement } from '../../model'
import { patchElementFill, patchElementStroke, pictureFillXml, setElementLink } from '../../writer'
import { ANCHORS, AUTOFIT, VERTICAL, withBodyProperties, type BodyProperties } from '../elements/body-properties'
import { withEffects } from '../elements/effects'
import { withAdjustValues, withPresetGeometry } from '../elements/geometry'
import { landImage } from '../elements/images'
import { editPictureSrcRect, withOpacity } from '../elements/pictures'
import { moveElements } from '../elements/placement'
import type { Operation } from '../script/edit-op'
import {
  isFields,
  isLength,
  isText,
  oneOf,
  readFields,
  readRect,
  requireBoolean,
  requireFinite,
  requireLength,
  type FieldCheck,
} from '../script/fields'
import { readLink } from '../script/links'
import { readEffects, readFill, readImageSource, readStroke } from '../script/paints'
import { PRESET_SHAPES } from '../script/preset-shapes'
import { ensure, needs } from '../script/refusals'
import { resolveEditable, resolveElement } from '../script/targets'
import { elementEdit, refusalOf } from './element-edit'

const SHAPES = ['text', 'shape'] as const
const DRAWN = [...SHAPES, 'picture'] as const

export const setFill: Operation = (op, ctx) => {
  const fill = readFill(op)
  const target = resolveEditable(ctx, op, { types: SHAPES, allowPart: true })
  const { id, el, group } = target
  ensure(op, el, `no child "${id}" in group "${group?.id}".`)
  ensure(op, !isStandIn(el), `element "${id}" shows an equation or the like, which has no fill of its own.`)
  const refusal = group ? 'the child does not support fill.' : `element "${id}" does not support fill.`
  const apply = elementEdit(op, ctx, target, { types: SHAPES, refusal, edit: xml => patchElementFill(xml, fill), after: op.fill })
  return () => ({ ...(!group && 'fill' in el && { before: el.fill }), ...apply() })
}

export const setImageFill: Operation = (op, ctx) => {
  const hint = '{bytes, ext} or {mediaPath} of an already-landed image.'
  const source = readImageSource(op, `needs "source": ${hint}`, 'needs "source.ext": the image extension.')
  const target = resolveEditable(ctx, op)
  const refusal = `element "${target.id}" does not support a picture fill.`
  const isShape = target.el?.type === 'text' || target.el?.type === 'shape'
  ensure(op, isShape && !isStandIn(target.el!), refusal)
  return () => {
    const image = landImage(ctx.opened, target.slide, source)
    ensure(op, image, refusal)
    const rawFillXml = pictureFillXml({ imageRid: image.rid, tile: op.tile === true }, { rotWithShape: 1 })
    const { mediaPath } = image
    return elementEdit(op, ctx, target, {
      types: SHAPES,
      refusal,
      edit: xml => patchElementFill(xml, { rawFillXml }),
      after: { mediaPath },
    })()
  }
}

export const setStroke: Operation = (op, ctx) => {
  const stroke = readStroke(op)
  const target = resolveEditable(ctx, op, { types: DRAWN, allowPart: true })
  const { el, group } = target
  const refusal = refusalOf(target, 'does not support strokes')
  const apply = elementEdit(op, ctx, target, { types: DRAWN, refusal, edit: xml => patchElementStroke(xml, stroke), after: op.stroke })
  return () => ({ ...(!group && el && 'stroke' in el && { before: el.stroke }), ...apply() })
}

export const setEffects: Operation = (op, ctx) => {
  const target = resolveElement(ctx, op)
  const effects = readEffects(op)
  const refusal = `element "${target.el.id}" does not support effects.`
  return elementEdit(op, ctx, target, { types: DRAWN, refusal, edit: xml => withEffects(xml, effects), after: op.effects })
}

export const setShapeGeometry: Operation = (op, ctx) => {
  const { prst } = op
  needs(op, isText(prst) && PRESET_SHAPES.has(prst), '"prst": an OOXML preset geometry name.')
  const target = resolveEditable(ctx, op)
  const refusal = refusalOf(target, 'has no preset geometry')
  return elementEdit(op, ctx, target, { types: SHAPES, refusal, edit: xml => withPresetGeometry(xml, prst), after: prst })
}

export const setShapeAdjust: Operation = (op, ctx) => {
  const { adjust } = op
  const entries = isFields(adjust) ? Object.entries(adjust) : []
  const isMap = entries.length > 0 && entries.every(([name, value]) => /^[A-Za-z0-9]+$/.test(name) && isLength(value))
  needs(op, isMap, '"adjust": a non-empty { gdName: number } map of avLst values.')
  const target = resolveEditable(ctx, op)
  const refusal = refusalOf(target, 'has no preset geometry')
  const edit = (xml: string): string | undefined => withAdjustValues(xml, adjust as AdjustValues)
  return elementEdit(op, ctx, target, { types: SHAPES, refusal, edit, after: adjust })
}

export const setTextAnchor: Operation = (op, ctx) => {
  const target = resolveElement(ctx, op)
  const { anchor } = op
  needs(op, isText(anchor) && Object.hasOwn(ANCHORS, anchor), '"anchor": top/middle/bottom.')
  const edit = (xml: string): string | undefined => withBodyProperties(xml, { anchor: anchor as keyof typeof ANCHORS })
  return elementEdit(op, ctx, target, { types: SHAPES, refusal: `element "${target.el.id}" has no text body.`, edit, after: anchor })
}

export const setTextBodyProps: Operation = (op, ctx) => {
  const target = resolveElement(ctx, op)
  const { props } = op
  const { vert, autofit, insets, wrap } = isFields(props) ? props : {}
  needs(op, vert || autofit || insets || wrap != null, '"props" with at least one of vert/autofit/insets/wrap.')
  const properties: BodyProperties = {
    ...readFields<BodyProperties>(op, props, '', { vert: oneOf(...VERTICAL), autofit: oneOf(...Object.keys(AUTOFIT)) }),
    ...readFields<BodyProperties>(op, props, 'props.', { wrap: requireBoolean }),
    insets: readFields<Sides>(op, insets, 'props.insets.', { l: requireLength, t: requireLength, r: requireLength, b: requireLength }),
  }
  const refusal = `element "${target.el.id}" has no text body.`
  return elementEdit(op, ctx, target, { types: SHAPES, refusal, edit: xml => withBodyProperties(xml, properties), after: props })
}

export const setPictureSrcRect: Operation = (op, ctx) => {
  const { slide, el } = resolveElement(ctx, op)
  const { srcRect } = op
  needs(op, srcRect === null || isFields(srcRect), '"srcRect": fractions {l, t, r, b}, or null to remove the crop.')
  const crop = readFields<Sides>(op, srcRect, 'srcRect.', { l: requireCrop, t: requireCrop, r: requireCrop, b: requireCrop })
  const { l = 0, t = 0, r = 0, b = 0 } = crop
  ensure(op, l + r < 1 && t + b < 1, 'opposing crops must leave a visible strip (< 1 combined).')
  const offset = op.box == null ? undefined : readRect(op, 'box')
  ensure(op, el.type === 'picture', `element "${el.id}" is not a croppable picture.`)
  return () => {
    editPictureSrcRect(slide, el.id, crop)
    if (offset) moveElements(ctx.opened, slide, [{ el, transform: { ...el.transform, offset } }])
    return { after: srcRect }
  }
}

export const setPictureOpacity: Operation = (op, ctx) => {
  const target = resolveElement(ctx, op)
  const { opacity } = op
  requireFinite(op, opacity, 'opacity')
  const refusal = `element "${target.el.id}" is not a picture.`
  return elementEdit(op, ctx, target, { types: ['picture'], refusal, edit: xml => withOpacity(xml, opacity), after: opacity })
}

export const setLink: Operation = (op, ctx) => {
  const { index, el } = resolveElement(ctx, op)
  const link = readLink(op.link ?? null, ctx.opened.deck)
  const refusal = `element "${el.id}" does not accept links.`
  ensure(op, link !== undefined, refusal)
  return () => {
    ensure(op, setElementLink(ctx.opened, index, el.id, link), refusal)
    return { after: op.link }
  }
}

const requireCrop: FieldCheck = (op, value, field) => {
  requireFinite(op, value, field)
  ensure(op, value >= 0 && value < 1, `"${field}" must be a fraction 0..1.`)
}

/** The element is filled with the picture of what it stands for. */
function isStandIn(el: SlideElement): boolean {
  return 'standsIn' in el && el.standsIn === true
}
