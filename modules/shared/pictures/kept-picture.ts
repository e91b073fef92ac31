// Pictures from anywhere, in a form that documents can hold.

const KEPT = ['image/png', 'image/jpeg', 'image/gif']

/** Other kinds than PNG, JPEG and GIF become PNG. Fails when the browser cannot read the picture. */
export async function keptPicture(picture: Blob): Promise<Blob> {
  return KEPT.includes(picture.type) ? picture : pngOf(picture)
}

export async function pngOf(picture: Blob): Promise<Blob> {
  const bitmap = await createImageBitmap(picture)
  const canvas = new OffscreenCanvas(bitmap.width, bitmap.height)
  canvas.getContext('2d')!.drawImage(bitmap, 0, 0)
  return canvas.convertToBlob({ type: 'image/png' })
}

export function dataUrlOf(file: Blob): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader()
    reader.onload = () => resolve(reader.result as string)
    reader.onerror = () => reject(reader.error!)
    reader.readAsDataURL(file)
  })
}
