// Pictures that the user pastes or drops, in a form that documents can hold.

const KEPT = new Map([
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

/** Other kinds become PNG. Fails when the browser cannot read the picture. */
export async function readPicture(file: File): Promise<PictureFile> {
  const extension = KEPT.get(file.type)
  if (extension) return { bytes: new Uint8Array(await file.arrayBuffer()), extension }
  const bitmap = await createImageBitmap(file)
  const canvas = new OffscreenCanvas(bitmap.width, bitmap.height)
  canvas.getContext('2d')!.drawImage(bitmap, 0, 0)
  const png = await canvas.convertToBlob({ type: 'image/png' })
  return { bytes: new Uint8Array(await png.arrayBuffer()), extension: 'png' }
}

/** A name with brackets or spaces would else end too early. */
export function pictureMarkup(source: string): string {
  return `![](${/[()\s]/.test(source) ? `<${source}>` : source})`
}
