// What only a browser can do for the host.

import type { SlidesApi } from '../../../bridge'
import { measureTexts } from '../../../main/fonts/page-measuring'
import { dataUrlOf } from '../../clipboard'
import { drawnPicture } from '../../editor'
import { faceSource } from './private-fonts'

export function answerHost(api: SlidesApi): void {
  api.answerMeasureTexts(texts => measureTexts(texts, faceSource(api)))
  api.answerDrawMetafiles(urls => Promise.all(urls.map(drawMetafile)))
}

/** An empty one tells that it cannot be drawn. */
async function drawMetafile(url: string): Promise<Uint8Array> {
  return pngFrom(url).then(
    async drawn => new Uint8Array(await drawn.arrayBuffer()),
    () => new Uint8Array(),
  )
}

/** For kinds that browsers do not read. */
export async function drawnAsPng(picture: Blob): Promise<Blob> {
  return pngFrom(await dataUrlOf(picture))
}

async function pngFrom(address: string): Promise<Blob> {
  const { url, drawing } = drawnPicture(address)
  const drawn = url ?? (await drawing)
  const base64 = drawn?.split('base64,')[1]
  if (base64 === undefined) throw new Error('the picture cannot be read')
  return new Blob([Uint8Array.from(atob(base64), character => character.charCodeAt(0))], { type: 'image/png' })
}
