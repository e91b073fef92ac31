// A picture that the user put into the document, as the engine wants it.

import type { Node } from 'prosemirror-model'
import type { SavedPicture } from '../engine/messages'

export function newPicture({ attrs }: Node): SavedPicture {
  const [, mime = '', base64 = ''] = /^data:([^;,]+);base64,(.*)$/s.exec(attrs.url) ?? []
  const { imageAlign } = attrs.fields
  return {
    kind: 'picture',
    image: { mime, base64, widthPx: attrs.widthPx, heightPx: attrs.heightPx, ...(imageAlign && { align: imageAlign }) },
  }
}
