// What only a browser can do for the host.

import type { SlidesApi } from '../../../bridge'
import { measureTexts } from '../../../main/fonts/page-measuring'
import { pictureTypeOf } from '../../../common'
import { dataUrlOf, drawnPicture } from '../../shared'

export function answerHost(api: SlidesApi): void {
  const source = { list: () => api.listPrivateFonts(), data: (id: string) => api.readPrivateFont(id) }
  api.answerMeasureTexts(texts => measureTexts(texts, source))
  api.answerDrawMetafiles(files => Promise.all(files.map(drawMetafile)))
}

/** Nothing is told by an empty picture. */
async function drawMetafile(file: Uint8Array): Promise<Uint8Array> {
  const type = pictureTypeOf(file) ?? (file[0] === 1 && file[1] === 0 && file[2] === 0 ? 'image/x-emf' : 'image/x-wmf')
  const { url, drawing } = drawnPicture(await dataUrlOf(new Blob([new Uint8Array(file)], { type })))
  const drawn = url ?? (await drawing)
  const base64 = drawn?.split('base64,')[1]
  return base64 === undefined ? new Uint8Array() : Uint8Array.from(atob(base64), character => character.charCodeAt(0))
}
