// Draws pictures beside the page, which goes on answering the user meanwhile.

import { fontStack } from '../../../common'
import { drawMetafile, drawTiff, type Canvas, type DrawingTools } from '../../../main/office-graphics/metafile'
import { fromBase64, toBase64 } from '../../../main/office-graphics/base64'
import type { PictureAnswer, PictureRequest } from './messages'

/**
 * What the metafile and TIFF readers need of their surroundings. A worker has no document, so
 * canvases come from `OffscreenCanvas` and pictures from `createImageBitmap`.
 */
const TOOLS: DrawingTools = {
  canvas(width, height) {
    const context = new OffscreenCanvas(width, height).getContext('2d')
    if (!context) throw new RangeError(`no canvas has ${width} × ${height} pixels`)
    return context
  },
  picture: bytes => createImageBitmap(new Blob([bytes as BlobPart])),
  fontFamily: name => fontStack([name]) ?? 'sans-serif',
}

// An answer does not say which request it belongs to, which holds because the page's artist sends
// the next one only after this one is settled. A failure has to become null: without an answer the
// page would wait out its time limit and then end the worker.
self.onmessage = async ({ data }: MessageEvent<PictureRequest>) => {
  const answer = await drawn(data).catch((error: unknown) => {
    console.warn('[metafile] a picture cannot be drawn:', error)
    return null
  })
  self.postMessage(answer satisfies PictureAnswer)
}

async function drawn({ url, ...size }: PictureRequest): Promise<PictureAnswer> {
  const [, type = '', base64 = ''] = /^data:([^;,]*);base64,(.*)$/s.exec(url) ?? []
  const bytes = fromBase64(base64)
  // `image/tif` and `image/tiff` go to the TIFF reader, whatever else to the metafile reader.
  const canvas = /tiff?$/.test(type) ? drawTiff(bytes, TOOLS, size) : await drawMetafile(bytes, TOOLS, size)
  return canvas ? pngUrl(canvas) : null
}

async function pngUrl(canvas: Canvas): Promise<string> {
  const file = await (canvas as OffscreenCanvas).convertToBlob()
  return `data:image/png;base64,${toBase64(new Uint8Array(await file.arrayBuffer()))}`
}
