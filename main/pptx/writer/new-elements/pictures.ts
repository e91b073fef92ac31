// New pictures.

import { element } from '../../../office-graphics/markup'
import { coverCrop } from '../../../office-graphics/pictures'
import type { Offset, OpenedDeck, PictureElement, Slide } from '../../model'
import { uid } from '../../reader'
import { creationIdXml } from '../creation-id'
import { relatePart } from '../parts'
import { nextCNvPrId } from '../shape-ids'
import { IMAGE_MIME, newMediaPart } from './media-parts'
import { placedAt, pushElement, rectangleXml } from './placed'

export interface AddPictureOptions {
  bytes: Uint8Array
  /** The extension of its file, without the point. */
  ext: string
  offset: Offset
  name?: string
  /** The alternative text. */
  descr?: string
  /** The picture is cut to the shape of its place, in which it would be squeezed. */
  covers?: boolean
}

/** Nothing for kinds of pictures that presentations cannot hold. The slide has to be read again to show the whole element. */
export function addPicture(
  opened: OpenedDeck,
  slide: Slide,
  { bytes, ext, offset, covers = false, ...texts }: AddPictureOptions,
): PictureElement | null {
  const image = addImageMediaAndRel(opened, slide, bytes, ext)
  if (!image) return null
  const id = nextCNvPrId(slide)
  const name = texts.name ?? `Picture ${id}`
  const descr = texts.descr || undefined
  const srcRect = covers ? coverCrop(bytes, offset.cx, offset.cy) : undefined
  const nonVisual = `${element('p:cNvPr', { id, name, descr }, creationIdXml())}<p:cNvPicPr/><p:nvPr/>`
  return pushElement(slide, {
    id: uid('picnew'),
    type: 'picture',
    anchor: { originalXml: pictureXml(nonVisual, image.rid, offset) },
    transform: placedAt(offset),
    name,
    ...(descr && { descr }),
    mediaRef: image.mediaPath,
    ...(srcRect && { srcRect, dirtySrcRect: true }),
  })
}

/** Also for fills and backgrounds. */
export function addImageMediaAndRel(
  { archive }: OpenedDeck,
  slide: Pick<Slide, 'path'>,
  bytes: Uint8Array,
  ext: string,
): { rid: string; mediaPath: string } | null {
  const mediaPath = newMediaPart(archive, 'image', IMAGE_MIME, { bytes, ext })
  return mediaPath === null ? null : { rid: relatePart(archive, slide.path, 'image', mediaPath), mediaPath }
}

/** `nonVisual` is the content of `p:nvPicPr`. */
export function pictureXml(nonVisual: string, imageRid: string, offset: Offset): string {
  const blip = element('a:blip', { 'r:embed': imageRid })
  const fill = element('p:blipFill', {}, `${blip}<a:stretch><a:fillRect/></a:stretch>`)
  return element('p:pic', {}, element('p:nvPicPr', {}, nonVisual) + fill + element('p:spPr', {}, rectangleXml(offset)))
}
