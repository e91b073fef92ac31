// Converts a text beside the page. It asks for the pictures first, because only the page can have them read.

import { buildBlankDocx, parseDocx, saveDocx, type SaveImage } from '../../../main/docx'
import { toBase64 } from '../../../main/office-graphics/base64'
import { createMarkdown } from '../../../main/hosts/markdown/language'
import { convertText, picturesOf } from './docx-blocks'

export type DocxRequest = { kind: 'pictures'; text: string } | { kind: 'convert'; text: string; pictures: Map<string, PictureBytes> }

export interface PictureBytes {
  bytes: Uint8Array<ArrayBuffer>
  mime: string
}

const markdown = createMarkdown()

self.onmessage = async ({ data }: MessageEvent<DocxRequest>) => {
  self.postMessage(data.kind === 'pictures' ? picturesOf(markdown, data.text) : await convert(data.text, data.pictures))
}

async function convert(text: string, files: ReadonlyMap<string, PictureBytes>): Promise<Uint8Array> {
  const pictures = new Map<string, SaveImage>()
  for (const [source, file] of files) {
    const image = await saveImage(file)
    if (image) pictures.set(source, image)
  }
  const { blocks, options } = convertText(markdown, text, pictures)
  return saveDocx(await parseDocx(await buildBlankDocx()), blocks, options)
}

/** Nothing for a damaged picture: its text stands for it. */
async function saveImage({ bytes, mime }: PictureBytes): Promise<SaveImage | undefined> {
  const bitmap = await createImageBitmap(new Blob([bytes], { type: mime })).catch(() => undefined)
  if (!bitmap) return undefined
  return { mime, base64: toBase64(bytes), widthPx: bitmap.width, heightPx: bitmap.height }
}
