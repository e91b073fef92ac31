// A copied picture reaches other programs as a picture, which only the host can put on the clipboard.

import type { Node } from 'prosemirror-model'
import type { DocsApi } from '../../../../bridge'
import type { PieceFields } from '../../records/runs'

/** `mark` tells a later paste that the picture comes from here. */
export async function copyPicture(node: Node, mark: string, copyImage: DocsApi['copyImage']): Promise<void> {
  const { image } = (node.attrs.fields ?? {}) as Partial<PieceFields>
  const url: unknown = image?.dataUrl ?? node.attrs.url
  if (typeof url !== 'string' || !url.startsWith('data:image/')) return
  const { widthPx, heightPx } = image ?? node.attrs
  const png = await pngOf(url)
  if (png) await copyImage(url, png, JSON.stringify({ imageWidthPx: widthPx, imageHeightPx: heightPx, copy: mark }))
}

/** Nothing when the browser cannot read the picture. */
async function pngOf(url: string): Promise<Uint8Array | undefined> {
  const picture = new Image()
  picture.src = url
  try {
    await picture.decode()
  } catch {
    return undefined
  }
  const canvas = new OffscreenCanvas(picture.naturalWidth, picture.naturalHeight)
  canvas.getContext('2d')!.drawImage(picture, 0, 0)
  return new Uint8Array(await (await canvas.convertToBlob({ type: 'image/png' })).arrayBuffer())
}
