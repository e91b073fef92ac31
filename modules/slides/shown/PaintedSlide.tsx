// A slide on the page. When it changes, only the elements that look different are put in anew, so pictures never flicker.

import { useLayoutEffect, useRef } from 'react'
import type { RenderSlide } from '../../../main/slides/render/channels'
import { drawnPicture } from '../../editor'
import { slideSvg } from '../../../main/slides/painting'
import './painted-slide.css'

/** `prefix` tells the slide from others on the page. */
export function PaintedSlide({ slide, prefix, onPainted }: { slide: RenderSlide; prefix: string; onPainted?: () => void }) {
  const place = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => {
    paint(place.current!, slideSvg(slide, prefix))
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

function paint(place: HTMLElement, markup: string): void {
  const old = place.firstElementChild
  const template = document.createElement('template')
  template.innerHTML = markup
  const next = template.content.firstElementChild!
  drawPictures(next, place)
  if (!old || old.children.length !== next.children.length) return place.replaceChildren(next)
  for (const { name, value } of next.attributes) if (old.getAttribute(name) !== value) old.setAttribute(name, value)
  const fresh = [...next.children]
  for (const [index, child] of [...old.children].entries()) if (!child.isEqualNode(fresh[index]!)) child.replaceWith(fresh[index]!)
}
