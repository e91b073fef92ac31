// A picture that the user put into the document, as the engine wants it.

import type { Node } from 'prosemirror-model'
import type { SaveImage } from '../../../main/docx'
import type { SavedPicture } from '../records/messages'
import type { PictureFields } from './read-document'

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

export function pictureFile(url: string): Pick<SaveImage, 'mime' | 'base64'> {
  const [, mime = '', base64 = ''] = /^data:([^;,]+);base64,(.*)$/s.exec(url) ?? []
  return { mime, base64 }
}
