// Pictures from anywhere, in a form that documents can hold.

import { withoutOrientation } from '../../main/office-graphics/pictures'

const KEPT = ['image/png', 'image/jpeg', 'image/gif']
/** Nobody sees a difference. */
const PHOTOGRAPH_QUALITY = 0.95

/** Upright, and of other kinds than PNG, JPEG and GIF a PNG. Fails when the browser cannot read the picture. */
export async function keptPicture(picture: Blob): Promise<Blob> {
  return KEPT.includes(picture.type) ? uprightPicture(picture) : pngOf(picture)
}

/**
 * Cameras store a photograph as it lay in them, and beside it how it was held. Browsers turn it by that, and no reader of documents does:
 * so it is turned once, before it goes into one.
 */
export async function uprightPicture(picture: Blob): Promise<Blob> {
  if (picture.type !== 'image/jpeg') return picture
  const bytes = new Uint8Array(await picture.arrayBuffer())
  return withoutOrientation(bytes) === bytes ? picture : redrawn(picture, { type: 'image/jpeg', quality: PHOTOGRAPH_QUALITY })
}

export function pngOf(picture: Blob): Promise<Blob> {
  return redrawn(picture, { type: 'image/png' })
}

async function redrawn(picture: Blob, options: ImageEncodeOptions): Promise<Blob> {
  const bitmap = await createImageBitmap(picture)
  const canvas = new OffscreenCanvas(bitmap.width, bitmap.height)
  canvas.getContext('2d')!.drawImage(bitmap, 0, 0)
  return canvas.convertToBlob(options)
}

export function dataUrlOf(file: Blob): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader()
    reader.onload = () => resolve(reader.result as string)
    reader.onerror = () => reject(reader.error!)
    reader.readAsDataURL(file)
  })
}

/** The file of a picture that stands in HTML. */
export function fileOfDataUrl(url: string): File {
  const [, type, digits = ''] = /^data:([^;]*);base64,(.*)$/s.exec(url) ?? []
  return new File([Uint8Array.from(atob(digits), letter => letter.charCodeAt(0))], '', { type })
}
