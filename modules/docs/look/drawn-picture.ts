// Pictures. Only those that lie in the document are loaded: one at an outside address would tell its owner who reads the document.

import type { ImageCrop } from '../../../main/docx'
import { strings } from './words'

export interface DrawnPicture {
  url: string
  widthPx?: number
  heightPx?: number
  crop?: ImageCrop
}

export function drawnPicture({ url, widthPx, heightPx, crop }: DrawnPicture): HTMLElement {
  if (!/^data:image\/(?!(?:x-)?(?:em[fz]|wm[fz]|tiff))/.test(url)) {
    return placeholder(/^https?:/i.test(url) ? strings().linkedPicture : strings().picture, widthPx, heightPx)
  }
  const image = document.createElement('img')
  image.src = url
  image.alt = ''
  image.draggable = false
  if (!crop || !widthPx || !heightPx) {
    setSize(image, widthPx, heightPx)
    return image
  }
  const frame = document.createElement('span')
  frame.className = 'cropped'
  setSize(frame, widthPx, heightPx)
  const [shownWidth, shownHeight] = [1 - crop.l - crop.r, 1 - crop.t - crop.b]
  setSize(image, widthPx / shownWidth, heightPx / shownHeight)
  image.style.marginLeft = `${(-crop.l * widthPx) / shownWidth}px`
  image.style.marginTop = `${(-crop.t * heightPx) / shownHeight}px`
  frame.append(image)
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
