// A picture that the user put into the document, as the engine wants it.

import type { Node } from 'prosemirror-model'
import { pictureXml, type SaveImage } from '../../../main/docx'
import type { SavedPicture } from '../records/messages'
import type { PieceFields } from '../records/runs'
import type { PictureFields } from './read-document'

/** The ids of new drawings, far from those that other programs count. */
const FIRST_ID = 100_000_000
const ID_RANGE = 1_000_000_000

export function newPicture({ attrs }: Node): SavedPicture {
  const { url, widthPx, heightPx } = attrs
  const fields = attrs.fields as Partial<PictureFields>
  const { imageAlign: align, imageWrap: wrap, imageOffsetXEmu: x = 0, imageOffsetYEmu: y = 0 } = fields
  return {
    kind: 'picture',
    image: {
      ...pictureFile(url),
      widthPx,
      heightPx,
      ...(align && { align }),
      ...(fields.imageRotDeg && { rotDeg: fields.imageRotDeg }),
      ...(fields.imageFlipH && { flipH: true }),
      ...(fields.imageFlipV && { flipV: true }),
      ...(wrap && { wrap, zOrder: fields.imageZOrder ?? 0 }),
      ...(wrap && (x || y) && { posOffsetEmu: { x, y } }),
    },
  }
}

/** In a line. It seems to come from another part of the document, so that its file is put into the package. */
export function linePicture(url: string, widthPx: number, heightPx: number): PieceFields {
  const id = FIRST_ID + Array.from(url).reduce((hash, letter) => (hash * 31 + letter.charCodeAt(0)) % ID_RANGE, 0)
  const xml = pictureXml({ ...pictureFile(url), widthPx, heightPx }, '', id)
  return { text: '', image: { dataUrl: url, xml, widthPx, heightPx, story: 'header:' } }
}

export function pictureFile(url: string): Pick<SaveImage, 'mime' | 'base64'> {
  const [, mime = '', base64 = ''] = /^data:([^;,]+);base64,(.*)$/s.exec(url) ?? []
  return { mime, base64 }
}
