// Pictures, among them the posters of films and sounds.

import { sidesOf } from '../../../office-graphics/paints'
import { present } from '../../../../common'
import { at, attr, findChild, has, stated, type XNode } from '../../../office-graphics/xml'
import type { ElementAnchor, PictureElement } from '../../model'
import { parseEffects } from '../paint/effects'
import { blipAlpha, blipEmbedId, parseFill, pictureAdjustments } from '../paint/fills'
import { parseStroke } from '../paint/strokes'
import type { ParseContext } from '../parse-context'
import { placeholderRef, resolvePlaceholderPresetGeom, resolvePlaceholderTransform } from '../text/placeholders'
import { parseXfrm } from '../transform'
import { uid } from '../uid'
import { customGeometryOf, parseAvLst } from './geometry'

export function parsePicture(pic: XNode, anchor: ElementAnchor, ctx: ParseContext): PictureElement {
  const nonVisual = at(pic, 'p:nvPicPr')
  const spPr = at(pic, 'p:spPr')
  const placeholder = placeholderRef(nonVisual)
  const xfrm = findChild(spPr, 'a:xfrm')
  // The placeholder is asked for a place only when the picture has no a:xfrm of its own. If it
  // knows none either, parseXfrm gets undefined and settles the transform.
  const transform = (!xfrm && placeholder && resolvePlaceholderTransform(ctx, placeholder)) || parseXfrm(xfrm)
  const blipFill = blipFillOf(pic)
  // An embed id that is missing or not among ctx.mediaRels does not drop the picture: its mediaRef
  // becomes an empty string.
  const blip = at(blipFill, 'a:blip')
  return present<PictureElement>({
    id: uid('pic'),
    type: 'picture',
    anchor,
    transform,
    name: attr(at(nonVisual, 'p:cNvPr'), 'name'),
    descr: attr(at(nonVisual, 'p:cNvPr'), 'descr') || undefined,
    mediaRef: ctx.mediaRels.get(blipEmbedId(blip) ?? '') ?? '',
    srcRect: cropOf(at(blipFill, 'a:srcRect')),
    ...presetOf(pic, ctx),
    customGeometry: customGeometryOf(spPr, transform.offset),
    opacity: blipAlpha(blip),
    media: mediaOf(at(nonVisual, 'p:nvPr'), ctx),
    fill: parseFill(spPr, ctx),
    ...pictureAdjustments(blip, ctx),
    stroke: parseStroke(spPr, ctx) ?? undefined,
    ...parseEffects(spPr, ctx),
  })
}

/** Decks from a Mac may have two: a PDF for themselves, and a picture for everybody else. */
function blipFillOf(pic: XNode): XNode {
  const forms = at(pic, 'mc:AlternateContent')
  // The order decides which form is shown: a direct p:blipFill first, then the Fallback with the
  // picture for everybody, and the Choice only when nothing else has one.
  const holder = [pic, at(forms, 'mc:Fallback'), at(forms, 'mc:Choice')].find(one => has(one, 'p:blipFill'))
  return at(holder ?? {}, 'p:blipFill')
}

function cropOf(srcRect: XNode): PictureElement['srcRect'] {
  const crop = sidesOf(srcRect)
  // One side other than 0 keeps all four, and a negative side counts too. Sides of 0, 0, 0, 0 give
  // undefined.
  return Object.values(crop).some(side => side !== 0) ? crop : undefined
}

/** A plain rectangle is not worth telling. */
function presetOf(pic: XNode, ctx: ParseContext): Pick<PictureElement, 'presetGeometry' | 'adjust'> {
  const spPr = at(pic, 'p:spPr')
  const own = findChild(spPr, 'a:prstGeom')
  // Any outline of its own, preset or custom, keeps the picture from inheriting one. Otherwise a
  // custom outline would come with the placeholder's preset beside it.
  const placeholder = own || findChild(spPr, 'a:custGeom') ? undefined : placeholderRef(at(pic, 'p:nvPicPr'))
  const inherited = placeholder && resolvePlaceholderPresetGeom(ctx, placeholder)
  // An own a:prstGeom without a prst gives no name, and the placeholder is not asked in its stead.
  const name = own ? attr(own, 'prst') : inherited?.prst
  if (!name || name === 'rect') return {}
  // Handles come from the same source as the name, since values meant for one preset would bend
  // another.
  return { presetGeometry: name, adjust: parseAvLst(own ? findChild(own, 'a:avLst') : inherited?.avLstRaw) }
}

function mediaOf(nvPr: XNode, ctx: ParseContext): PictureElement['media'] {
  const video = stated(nvPr, 'a:videoFile')
  // When both are stated the video wins, and the audio file is not looked at.
  const file = video ?? stated(nvPr, 'a:audioFile')
  if (!file) return undefined
  // A link that is not found still leaves a record with its kind, so the picture remains known as
  // a poster, only without a target.
  const link = ctx.avRels?.get(attr(file, 'r:link') ?? '')
  return present<NonNullable<PictureElement['media']>>({
    kind: video ? 'video' : 'audio',
    target: link?.target,
    external: link?.external || undefined,
  })
}
