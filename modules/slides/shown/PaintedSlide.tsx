// A slide on the page. When it changes, only the elements that look different are put in anew, so pictures never flicker.

import { useLayoutEffect, useRef } from 'react'
import type { RenderSlide } from '../../../main/slides/render/channels'
import { drawnPicture } from '../../editor'
import { element } from '../../../main/office-graphics/svg'
import { slidePieces, type SlidePieces } from '../../../main/slides/painting'
import './painted-slide.css'

/** Of markup, in letters. What is longer, such as a group of thousands of shapes, takes too long to be put in anew for nothing. */
const LONG = 1_000_000

/** `prefix` tells the slide from others on the page. */
export function PaintedSlide({ slide, prefix, onPainted }: { slide: RenderSlide; prefix: string; onPainted?: () => void }) {
  const place = useRef<HTMLDivElement>(null)
  const last = useRef<readonly string[]>([])
  useLayoutEffect(() => {
    last.current = paint(place.current!, slidePieces(slide, prefix), last.current)
    onPainted?.()
  }, [slide, prefix, onPainted])
  return <div ref={place} className="painted-slide" aria-hidden />
}

/** Metafiles: what browsers do not read is drawn, and put in when it is there. `place` will hold the pictures. */
export function drawPictures(markup: ParentNode, place: Node): void {
  for (const image of markup.querySelectorAll('image')) drawPicture(image, place)
}

function drawPicture(image: SVGImageElement, place: Node): void {
  const url = image.getAttribute('href')
  if (!url?.startsWith('data:')) return
  const [width, height] = ['width', 'height'].map(name => Number(image.getAttribute(name)))
  const drawn = drawnPicture(url, width, height)
  if (drawn.url === url) return
  image.setAttribute('href', drawn.url ?? '')
  void drawn.drawing?.then(later => {
    if (later !== null && place.contains(image)) image.setAttribute('href', later)
  })
}

/** Answers the markup of the children. `last` is what it answered the time before. */
function paint(place: HTMLElement, { attributes, children }: SlidePieces, last: readonly string[]): string[] {
  const old = place.firstElementChild
  const isKept = (child: string, index: number): boolean => child.length > LONG && child === last[index]
  const isNew = old?.children.length !== children.length
  const fresh = isNew ? children : children.filter((child, index) => !isKept(child, index))
  const template = document.createElement('template')
  template.innerHTML = element('svg', attributes, ...fresh)
  const next = template.content.firstElementChild!
  drawPictures(next, place)
  if (isNew) {
    place.replaceChildren(next)
    return children
  }
  for (const { name, value } of next.attributes) if (old.getAttribute(name) !== value) old.setAttribute(name, value)
  const made = [...next.children]
  for (const [index, child] of [...old.children].entries()) {
    const other = isKept(children[index]!, index) ? undefined : made.shift()!
    if (other && !child.isEqualNode(other)) child.replaceWith(other)
  }
  return children
}
