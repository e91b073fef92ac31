// Pictures that the user pastes or drops, in a form that documents can hold.

import { fileOfDataUrl, keptPicture } from '../../clipboard'

const EXTENSIONS = new Map([
  ['image/png', 'png'],
  ['image/jpeg', 'jpg'],
  ['image/gif', 'gif'],
])

export interface PictureFile {
  bytes: Uint8Array
  extension: string
}

export function isPicture({ type }: File): boolean {
  return type.startsWith('image/')
}

/** Fails when the browser cannot read the picture. */
export async function readPicture(file: File): Promise<PictureFile> {
  const kept = await keptPicture(file)
  const shown = await createImageBitmap(kept)
  shown.close()
  return { bytes: new Uint8Array(await kept.arrayBuffer()), extension: EXTENSIONS.get(kept.type)! }
}

const PICTURE_IN_TEXT = /!\[\]\((data:[^()]*)\)/

/** The text before, between and behind the pictures that it holds, and these: each second one is a picture. */
export function withoutPictures(source: string): (string | File)[] {
  return source.split(PICTURE_IN_TEXT).map((part, at) => (at % 2 === 0 ? part : fileOfDataUrl(part)))
}

/** A name with brackets or spaces would else end too early. */
export function pictureMarkup(source: string): string {
  return `![](${/[()\s]/.test(source) ? `<${source}>` : source})`
}
