// The pictures of a text, as the new document shows them.

import { pictureXml, type DocRun, type SaveImage } from '../../../main/docx'
import type { PictureHere } from './inline-runs'

/** By their sources; those that cannot be read are missing. */
export type Pictures = ReadonlyMap<string, SaveImage>

export const TWIPS_PER_PX = 15
/** Between the margins of a page. */
export const TEXT_WIDTH_TWIPS = 9026
const TEXT_WIDTH_PX = TEXT_WIDTH_TWIPS / TWIPS_PER_PX

/** As wide as the text wants it, where there is room for that. */
export function fitted(image: SaveImage, widthPx = image.widthPx, roomPx = TEXT_WIDTH_PX): SaveImage {
  const scale = Math.min(widthPx, roomPx) / image.widthPx
  return { ...image, widthPx: image.widthPx * scale, heightPx: image.heightPx * scale }
}

/** In a line. It seems to come from another part of the document, so that its file is put into the package. */
export function pictureRun({ picture, text, widthPx }: PictureHere, pictures: Pictures, id: number, roomPx?: number): DocRun {
  const image = pictures.get(picture)
  if (!image) return { text, italic: true }
  const xml = pictureXml(fitted(image, widthPx, roomPx), '', id)
  return { text: '', image: { dataUrl: `data:${image.mime};base64,${image.base64}`, xml, story: 'header:' } }
}
