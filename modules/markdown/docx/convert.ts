// From the text of the page to the bytes of a Word document.

import type { ReadImage } from '../../../main/hosts/markdown/channels'
import type { ConvertedDocument, DocxRequest, PictureBytes } from './docx.worker'

export async function convertToDocx(text: string, readImage: (source: string) => Promise<ReadImage | null>): Promise<ConvertedDocument> {
  const worker = new Worker(new URL('./docx.worker.ts', import.meta.url), { type: 'module' })
  const ask = (request: DocxRequest): Promise<unknown> =>
    new Promise((resolve, reject) => {
      // Each request puts its own handlers in place of the last ones, so requests must be awaited
      // one by one: a second one sent early would take the answer to the first.
      worker.onmessage = ({ data }: MessageEvent<unknown>) => resolve(data)
      worker.onerror = ({ message }) => reject(new Error(message))
      worker.postMessage(request)
    })
  try {
    const pictures = new Map<string, PictureBytes>()
    for (const source of (await ask({ kind: 'pictures', text })) as string[]) {
      const image = await readImage(source)
      // A picture that cannot be read is only left out of the map; the text is converted all the
      // same.
      if (image) pictures.set(source, { bytes: new Uint8Array(image.bytes), mime: image.mime })
    }
    return (await ask({ kind: 'convert', text, pictures })) as ConvertedDocument
  } finally {
    // Also when a picture or the conversion has failed, so that no worker stays behind.
    worker.terminate()
  }
}
