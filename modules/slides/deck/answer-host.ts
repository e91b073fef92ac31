// What only a browser can do for the host.

import type { SlidesApi } from '../../../bridge'
import { measureTexts } from '../../../main/fonts/page-measuring'
import { dataUrlOf, drawnPicture } from '../../shared'
import { faceSource } from './private-fonts'

export function answerHost(api: SlidesApi): void {
  api.answerMeasureTexts(texts => measureTexts(texts, faceSource(api)))
  api.answerDrawMetafiles(files => Promise.all(files.map(drawMetafile)))
}

/** An empty one tells that it cannot be drawn. */
async function drawMetafile(file: Uint8Array): Promise<Uint8Array> {
  const isEmf = file[0] === 1 && file[1] === 0 && file[2] === 0
  const picture = new Blob([new Uint8Array(file)], { type: isEmf ? 'image/x-emf' : 'image/x-wmf' })
  return drawnAsPng(picture).then(
    async drawn => new Uint8Array(await drawn.arrayBuffer()),
    () => new Uint8Array(),
  )
}

/** For kinds that browsers do not read. */
export async function drawnAsPng(picture: Blob): Promise<Blob> {
  const { url, drawing } = drawnPicture(await dataUrlOf(picture))
  const drawn = url ?? (await drawing)
  const base64 = drawn?.split('base64,')[1]
  if (base64 === undefined) throw new Error('the picture cannot be read')
  return new Blob([Uint8Array.from(atob(base64), character => character.charCodeAt(0))], { type: 'image/png' })
}
