// Pictures of documents as elements. Browsers read most kinds themselves; EMF, WMF and TIFF are drawn when they come near the screen or
// go to the printer.

import { isEndless } from '../../../main/office-graphics/pictures'
import { PictureArtist } from './picture-artist'

export interface PictureOptions {
  /** A data URL. */
  url: string
  /** Where the picture is shown, in pixels; as large as it was meant to be when absent. */
  width?: number
  height?: number
  /** Makes what stands in the place of a picture that cannot be drawn. */
  frame: () => HTMLElement
}

const TO_DRAW = /^data:image\/(?:x-)?(?:em[fz]|wm[fz]|tiff?);/
/** Has a size, unlike no picture at all. */
const STILL_EMPTY = 'data:image/gif;base64,R0lGODlhAQABAIAAAAAAAP///yH5BAEAAAAALAAAAAABAAEAAAIBRAA7'

/** Pixels drawn for each of the page: sharp on fine screens and enlarged pages, and on paper. */
const SCREEN_SCALE = 2
const PAPER_SCALE = 4

export const artist = new PictureArtist()
const drawn = new WeakMap<Element, PictureOptions>()
let nearby: IntersectionObserver | undefined

/** No browser reads it. */
export function isToDraw(url: string): boolean {
  return TO_DRAW.test(url)
}

/** A drawing has to be read for the answer, and pages show it again and again. */
const knownDrawings = new Map<string, boolean>()

export function isNeverShown(url: string): boolean {
  if (!/^data:image\/svg/i.test(url)) return isEndless(url)
  const answer = knownDrawings.get(url) ?? isEndless(url)
  knownDrawings.set(url, answer)
  return answer
}

export function pictureElement(options: PictureOptions): HTMLElement {
  const { url } = options
  if (isNeverShown(url)) return options.frame()
  const image = document.createElement('img')
  image.alt = ''
  image.draggable = false
  if (!isToDraw(url)) {
    image.src = url
    return image
  }
  const known = artist.known(requestOf(options, SCREEN_SCALE))
  if (known === null) return options.frame()
  image.src = known ?? artist.inAnySize(url) ?? STILL_EMPTY
  drawn.set(image, options)
  if (known === undefined) observer().observe(image)
  return image
}

/** Draws all pictures inside an element as fine as printers are. */
export async function sharpenPictures(root: HTMLElement): Promise<void> {
  for (const image of root.querySelectorAll('img')) await draw(image, PAPER_SCALE)
}

async function draw(image: HTMLImageElement, scale: number): Promise<void> {
  const options = drawn.get(image)
  if (!options) return
  const url = await artist.draw(requestOf(options, scale))
  if (url !== null) {
    image.src = url
    return
  }
  const frame = options.frame()
  frame.classList.add(...image.classList)
  frame.style.cssText += image.style.cssText
  image.replaceWith(frame)
}

/** A picture without a size of its own would be shown as large as it is drawn. */
export function requestOf({ url, width, height }: Pick<PictureOptions, 'url' | 'width' | 'height'>, scale: number) {
  return width && height ? { url, width, height, scale } : { url, scale: 1 }
}

/** Elements that were thrown away meanwhile are never seen. */
function observer(): IntersectionObserver {
  return (nearby ??= new IntersectionObserver(
    entries => {
      for (const { target, isIntersecting } of entries) {
        if (!isIntersecting) continue
        nearby!.unobserve(target)
        void draw(target as HTMLImageElement, SCREEN_SCALE)
      }
    },
    // The second margin is for pages that scroll inside themselves.
    { root: document, rootMargin: '100%', scrollMargin: '100%' } as IntersectionObserverInit,
  ))
}
