// A slide on the page. When it changes, only the elements that look different are put in anew, so pictures never flicker.

import { useLayoutEffect, useRef } from 'react'
import type { RenderSlide } from '../../../main/slides/render/channels'
import { slideSvg } from '../painting'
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

function paint(place: HTMLElement, markup: string): void {
  const old = place.firstElementChild
  const template = document.createElement('template')
  template.innerHTML = markup
  const next = template.content.firstElementChild!
  if (!old || old.children.length !== next.children.length) return place.replaceChildren(next)
  for (const { name, value } of next.attributes) if (old.getAttribute(name) !== value) old.setAttribute(name, value)
  const fresh = [...next.children]
  for (const [index, child] of [...old.children].entries()) if (!child.isEqualNode(fresh[index]!)) child.replaceWith(fresh[index]!)
}
