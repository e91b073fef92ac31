// Pictures. Only those that lie in the document are loaded: one at an outside address would tell its owner who reads the document.

import type { ImageCrop } from '../../../main/docx'
import { pictureElement } from '../../shared'
import { strings } from './words'

export interface DrawnPicture {
  url: string
  widthPx?: number
  heightPx?: number
  crop?: ImageCrop
}

export function drawnPicture({ url, widthPx, heightPx, crop }: DrawnPicture): HTMLElement {
  if (!url.startsWith('data:image/')) {
    return placeholder(/^https?:/i.test(url) ? strings().linkedPicture : strings().picture, widthPx, heightPx)
  }
  const [width, height] =
    crop && widthPx && heightPx ? [widthPx / (1 - crop.l - crop.r), heightPx / (1 - crop.t - crop.b)] : [widthPx, heightPx]
  const picture = pictureElement({ url, width, height, frame: () => placeholder(strings().picture, widthPx, heightPx) })
  setSize(picture, width, height)
  if (!crop || !widthPx || !heightPx) return picture
  const frame = document.createElement('span')
  frame.className = 'cropped'
  setSize(frame, widthPx, heightPx)
  picture.style.marginLeft = `${-crop.l * width!}px`
  picture.style.marginTop = `${-crop.t * height!}px`
  frame.append(picture)
  return frame
}

/** A frame of the thing's size with a word for what it is. */
export function placeholder(text: string, widthPx = 160, heightPx = 96): HTMLElement {
  const frame = document.createElement('span')
  frame.className = 'placeholder'
  setSize(frame, widthPx, heightPx)
  frame.textContent = text
  return frame
}

function setSize(element: HTMLElement, widthPx: number | undefined, heightPx: number | undefined): void {
  if (widthPx) element.style.width = `${widthPx}px`
  if (heightPx) element.style.height = `${heightPx}px`
}
