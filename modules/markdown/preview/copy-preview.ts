// What is copied from the preview: the words at once, and its pictures as soon as they are read. Other pages get nothing at the
// addresses at which this one shows them.

import type { ReadImage } from '../../../main/hosts/markdown/channels'
import { copyWithoutLook, dataUrlOf, uprightPicture } from '../../clipboard'

type ReadPicture = (source: string) => Promise<ReadImage | null>

export function copyPreview(event: ClipboardEvent, preview: Element, readPicture: ReadPicture): void {
  copyWithoutLook(event, preview)
  const [html, text] = ['text/html', 'text/plain'].map(type => event.clipboardData!.getData(type)) as [string, string]
  if (!/<img\s/i.test(html)) return
  const whole = withPictures(html, readPicture).then(written => new Blob([written], { type: 'text/html' }))
  const item = new ClipboardItem({ 'text/html': whole, 'text/plain': new Blob([text], { type: 'text/plain' }) })
  navigator.clipboard.write([item]).catch(error => console.error('The pictures were not copied.', error))
}

/** One that no document can hold is named by its text. */
async function withPictures(html: string, readPicture: ReadPicture): Promise<string> {
  const { body } = new DOMParser().parseFromString(html, 'text/html')
  for (const image of body.querySelectorAll('img')) {
    const { source } = image.dataset
    if (source === undefined) continue
    const picture = await readPicture(source)
    if (picture) await show(image, new Blob([picture.bytes as Uint8Array<ArrayBuffer>], { type: picture.mime }))
    else image.replaceWith(image.alt)
    delete image.dataset.source
  }
  // The browser would write the address of this page before them.
  for (const link of body.querySelectorAll('a[href^="#"]')) link.removeAttribute('href')
  return body.innerHTML
}

async function show(image: HTMLImageElement, file: Blob): Promise<void> {
  const upright = await uprightPicture(file)
  const { width, height } = await createImageBitmap(upright)
  // As wide as the text wants it.
  const wanted = Number(image.getAttribute('width')) || width
  image.src = await dataUrlOf(upright)
  image.setAttribute('width', `${wanted}`)
  image.setAttribute('height', `${Math.round((height * wanted) / width)}`)
}
