// Pictures. Only those that lie in the document are loaded: one at an outside address would tell its owner who reads the document.

import type { ImageCrop, RunImage } from '../../../main/docx'
import { pictureElement } from '../../editor'
import { readDescription } from '../records/picture-description'
import type { Css } from './css'
import { strings } from './words'

export interface DrawnPicture {
  url: string
  widthPx?: number
  heightPx?: number
  crop?: ImageCrop
  /** For those who cannot see it. What is only decoration has none. */
  description?: string
}

/** The element of a picture in a line. */
export function drawnImage({ dataUrl: url, widthPx, heightPx, crop, xml }: RunImage): HTMLElement {
  return drawnPicture({ url, widthPx, heightPx, crop, description: readDescription(xml) ?? strings().picture })
}

export function drawnPicture({ url, widthPx, heightPx, crop, description = '' }: DrawnPicture): HTMLElement {
  if (!url.startsWith('data:image/')) {
    return placeholder(/^https?:/i.test(url) ? strings().linkedPicture : strings().picture, widthPx, heightPx)
  }
  const [width, height] =
    crop && widthPx && heightPx ? [widthPx / (1 - crop.l - crop.r), heightPx / (1 - crop.t - crop.b)] : [widthPx, heightPx]
  const picture = pictureElement({ url, width, height, frame: () => placeholder(strings().picture, widthPx, heightPx) })
  if (picture instanceof HTMLImageElement) picture.alt = description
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

/** How a picture in a line is turned and mirrored: only its own element says so. */
export function turnOf({ xml, edit = {} }: Pick<RunImage, 'xml' | 'edit'>): { rotDeg: number; flipH: boolean; flipV: boolean } {
  const tag = /<a:xfrm[^>]*>/.exec(xml)?.[0] ?? ''
  const has = (name: string): boolean => new RegExp(`\\s${name}="(?:1|true)"`).test(tag)
  return {
    rotDeg: edit.rotDeg ?? Number(/\srot="(-?\d+)"/.exec(tag)?.[1] ?? 0) / 60_000,
    flipH: edit.flipH ?? has('flipH'),
    flipV: edit.flipV ?? has('flipV'),
  }
}

export function turnCss({ rotDeg, flipH, flipV }: { rotDeg: number; flipH: boolean; flipV: boolean }): Css {
  return { rotate: rotDeg !== 0 && `${rotDeg}deg`, scale: (flipH || flipV) && `${flipH ? -1 : 1} ${flipV ? -1 : 1}` }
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
