// Converts a text beside the page. It asks for the pictures first, because only the page can have them read.

import { buildBlankDocx, parseDocx, saveDocx, type SaveImage } from '../../../main/docx'
import { fromBase64, toBase64 } from '../../../main/office-graphics/base64'
import { createMarkdown } from '../../../main/hosts/markdown/language'
import { decoded } from '../decoded'
import { convertText, picturesOf } from './docx-blocks'

export type DocxRequest = { kind: 'pictures'; text: string } | { kind: 'convert'; text: string; pictures: Map<string, PictureBytes> }

export interface PictureBytes {
  bytes: Uint8Array<ArrayBuffer>
  mime: string
}

/** The preview does not show them either. */
const FROM_WEB = /^(?!data:image\/)(?:[a-z][a-z\d+.-]*:|\/\/)/i
/** A picture that stands in the text itself, of a kind that a Word document can hold. */
const INSIDE = /^data:(image\/(?:png|jpeg|gif));base64,/i

const markdown = createMarkdown()

self.onmessage = async ({ data }: MessageEvent<DocxRequest>) => {
  const isFile = (source: string): boolean => !INSIDE.test(source)
  self.postMessage(data.kind === 'pictures' ? picturesOf(markdown, data.text).filter(isFile) : await convert(data.text, data.pictures))
}

export interface ConvertedDocument {
  bytes: Uint8Array
  /** The sources of pictures that are not in it, since they could not be read. */
  leftOut: string[]
}

async function convert(text: string, files: ReadonlyMap<string, PictureBytes>): Promise<ConvertedDocument> {
  const pictures = new Map<string, SaveImage>()
  const sources = picturesOf(markdown, text)
  for (const source of sources) {
    const picture = files.get(source) ?? pictureInside(source)
    const image = picture && (await saveImage(picture))
    if (image) pictures.set(source, image)
  }
  const { blocks, options } = convertText(markdown, text, pictures)
  const bytes = await saveDocx(await parseDocx(await buildBlankDocx()), blocks, options)
  return {
    bytes,
    leftOut: sources
      .filter(source => !pictures.has(source) && !FROM_WEB.test(source))
      .map(source => decoded(source.replace(/^(data:image\/[^;,]{0,20}).*/is, '$1'))),
  }
}

function pictureInside(source: string): PictureBytes | undefined {
  const [start, mime] = INSIDE.exec(source) ?? []
  return start === undefined ? undefined : { mime: mime!.toLowerCase(), bytes: new Uint8Array(fromBase64(source.slice(start.length))) }
}

/** Nothing for a damaged picture: its text stands for it. */
async function saveImage({ bytes, mime }: PictureBytes): Promise<SaveImage | undefined> {
  const bitmap = await createImageBitmap(new Blob([bytes], { type: mime })).catch(() => undefined)
  if (!bitmap) return undefined
  return { mime, base64: toBase64(bytes), widthPx: bitmap.width, heightPx: bitmap.height }
}
