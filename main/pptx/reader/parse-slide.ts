// One slide's text to its record.

import type { ElementAnchor, Slide, SlideElement } from '../model'
import { scanSlide } from './scan-slide'
import { uid } from './uid'

export function readElements(slideXml: string): SlideElement[] {
  return scanSlide(slideXml).elements.map(({ start, end, gapAfter }) => {
    const anchor = { originalXml: slideXml.slice(start, end), ...(gapAfter && { gapAfter }) }
    return passthrough(anchor, 'unknown')
  })
}

function passthrough(anchor: ElementAnchor, kind: 'unknown'): SlideElement {
  return {
    id: uid('pt'),
    type: 'passthrough',
    kind,
    anchor,
    transform: { offset: { x: 0, y: 0, cx: 0, cy: 0 }, rot: 0, flipH: false, flipV: false },
  }
}

export type { Slide }
