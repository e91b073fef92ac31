// Links in documents that are made of slides. In the program's pages they are followed by its own code.

import { WEB_AND_MAIL, safeExternalUrl } from '../../../common'
import { element } from '../../office-graphics/svg'
import type { RenderSlide } from '../render/channels'

/** Where links to a slide lead, by its number. */
export function anchorOf(slideNumber: number): string {
  return `slide-${slideNumber}`
}

/** `link` is an address, or "slide:0". Other documents on this computer are nothing to whoever gets the PDF. */
export function linkMarkup(link: string, area: string): string {
  const index = /^slide:(\d+)$/.exec(link)?.[1]
  if (index !== undefined) return element('a', { href: `#${anchorOf(Number(index) + 1)}` }, area)
  return safeExternalUrl(link, WEB_AND_MAIL) === undefined ? area : element('a', { href: link }, area)
}

/** Above the elements of a slide that are links as a whole. */
export function linkedAreas({ nodes }: RenderSlide, links: readonly { elementId: string; link: string }[]): string {
  return links
    .flatMap(({ elementId, link }) => {
      const box = nodes.find(({ sourceId }) => sourceId === elementId)?.box
      if (!box) return []
      const { x, y, w: width, h: height, rotationDeg, centerX, centerY } = box
      const transform = rotationDeg === 0 ? undefined : `rotate(${rotationDeg} ${centerX} ${centerY})`
      return linkMarkup(link, element('rect', { x, y, width, height, transform, fill: 'none' }))
    })
    .join('')
}
