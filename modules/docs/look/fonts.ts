// How high lines are in fonts.

import { fontStack } from '../../shared'
import { lineHeights } from './font-heights'

const LINE_RATIO = 1.17

/** The height of a plain line in sizes of the font; where the program does not know the font, as the browser finds it. */
export function lineRatios(page: Document): (family: string) => number {
  const known = new Map<string, number>()
  return family => {
    const ratio = known.get(family) ?? lineHeights.get(family) ?? measure(page, family)
    known.set(family, ratio)
    return ratio
  }
}

function measure(page: Document, family: string): number {
  const probe = page.createElement('div')
  probe.style.cssText = `position:absolute;visibility:hidden;white-space:pre;line-height:normal;font-size:100px;font-family:${fontStack([family])}`
  probe.textContent = 'x'
  page.body.append(probe)
  const height = probe.getBoundingClientRect().height
  probe.remove()
  return height > 0 ? Math.round(height * 10) / 1000 : LINE_RATIO
}
