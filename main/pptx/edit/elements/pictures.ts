// What a picture shows: which part of its file, how clearly, and the file itself.

import { editChild, editFirst, element, elementsOf, firstElement, hasTag, setAttrs } from '../../../office-graphics/markup'
import { coverCrop } from '../../../office-graphics/pictures'
import type { Sides } from '../../../office-graphics/paints'
import type { OpenedDeck, Slide } from '../../model'
import { addImageMediaAndRel, editShapePart, patchPictureSrcRect, pictureXml, thousandthsOfAll } from '../../writer'
import { editElement } from './edit-element'

const BLIP_ORDER = ['a:alphaModFix', 'a:extLst']
/** As good as opaque. */
const OPAQUE = 0.999

/** Null, like a crop of nothing, shows the whole picture. False when the slide has no such picture. */
export function editPictureSrcRect(slide: Slide, pictureId: string, crop: Partial<Sides> | null): boolean {
  const picture = slide.elements.find(({ id }) => id === pictureId)
  if (picture?.type !== 'picture') return false
  const { l = 0, t = 0, r = 0, b = 0 } = crop ?? {}
  if (l || t || r || b) picture.srcRect = { l, t, r, b }
  else delete picture.srcRect
  picture.dirtySrcRect = true
  return true
}

/** Nothing for what holds no picture. */
export function withOpacity(xml: string, opacity: number): string | undefined {
  const alpha = opacity < OPAQUE ? element('a:alphaModFix', { amt: thousandthsOfAll(opacity) }) : undefined
  return editBlip(xml, blip => editChild(blip, BLIP_ORDER, 'a:alphaModFix', () => alpha))
}

/**
 * The new picture covers the place of the old one, or is cropped like it. An embedded object that is seen as a picture, such as a logo from
 * another program, gives way to it. False for what is no picture, or for kinds of files that presentations cannot hold.
 */
export function replacePictureBytes(
  opened: OpenedDeck,
  slide: Slide,
  pictureId: string,
  bytes: Uint8Array,
  ext: string,
  { keepSrcRect = false }: { keepSrcRect?: boolean } = {},
): boolean {
  const el = slide.elements.find(({ id }) => id === pictureId)
  const isObject = el?.type === 'passthrough' && el.previewPicture !== undefined
  if (!el || !(isObject || (el.type === 'picture' && hasTag(el.anchor.originalXml, 'a:blip')))) return false
  const image = addImageMediaAndRel(opened, slide, bytes, ext)
  if (!image) return false
  const { offset } = el.transform
  return editElement(opened, { slide, el }, xml => {
    const replaced = isObject
      ? pictureXml(`${firstElement(xml, 'p:cNvPr')}<p:cNvPicPr/><p:nvPr/>`, image.rid, offset)
      : editBlip(xml, blip => withoutVector(setAttrs(blip, { 'r:link': null, 'r:embed': image.rid })))
    return replaced && !keepSrcRect ? patchPictureSrcRect(replaced, coverCrop(bytes, offset.cx, offset.cy)) : replaced
  })
}

function editBlip(xml: string, edit: (blip: string) => string): string | undefined {
  return hasTag(xml, 'a:blip') ? editShapePart(xml, 'p:blipFill', fill => fill && editFirst(fill, 'a:blip', edit)) : undefined
}

/** Newer programs would go on showing the old picture's vector form. */
function withoutVector(blip: string): string {
  return editChild(blip, BLIP_ORDER, 'a:extLst', list => {
    const kept = elementsOf(list ?? '', 'a:ext').filter(extension => !/<\w+:svgBlip[\s/>]/.test(extension))
    return kept.length > 0 ? element('a:extLst', {}, kept.join('')) : undefined
  })
}
