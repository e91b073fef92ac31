// Small dark characters that leave no ink on the page are hidden, whatever their text object says.

import type { Pdfium } from '../../pdfium'
import { approxEq, rectArea, rectUnionAll, upperMedian, type Rect } from '../measures'
import type { ExtractedChar } from '../records'
import { renderPixels } from './renders'

/**
 * Each cluster costs one render, so this caps the work per page; clusters past the twelfth,
 * counted from the top, stay as they were.
 */
const INKLESS_MAX_CLUSTERS = 12
const INKLESS_MAX_LUMINANCE = 0.5
/** A share of the median font size. */
const INKLESS_MAX_SIZE_RATIO = 0.7
const INK_CHANNEL_MAX = 120
const INKLESS_RENDER_SCALE = 3
const SAME_BASELINE_PT = 2
const SAME_CLUSTER_GAP_PT = 24

export function markInklessChars(pdfium: Pdfium, page: number, chars: readonly ExtractedChar[]): void {
  const printed = chars.filter(char => char.code > 32 && char.fontSize > 0)
  // With a median of 10, only characters of size 7 or less are suspects.
  const smallSize = INKLESS_MAX_SIZE_RATIO * upperMedian(printed.map(char => char.fontSize))
  const suspects = printed.filter(
    char => char.fontSize <= smallSize && luminanceOf(char.color) <= INKLESS_MAX_LUMINANCE && rectArea(char.box) > 0,
  )
  for (const cluster of clustersOf(suspects).slice(0, INKLESS_MAX_CLUSTERS)) {
    const { x0, y0, x1, y1 } = rectUnionAll(cluster.map(char => char.box))
    // The margin of 1 also takes in nearby ink, and dark ink there keeps the cluster visible.
    const region = { x0: x0 - 1, y0: y0 - 1, x1: x1 + 1, y1: y1 + 1 }
    if (!hasDarkInk(pdfium, page, region)) for (const char of cluster) char.invisible = true
  }
}

function clustersOf(suspects: readonly ExtractedChar[]): ExtractedChar[][] {
  const clusters: ExtractedChar[][] = []
  // From the top down, then left to right: each character is compared only with the one before it,
  // so unsorted input would split clusters.
  for (const char of suspects.toSorted((a, b) => b.originY - a.originY || a.box.x0 - b.box.x0)) {
    const last = clusters.at(-1)?.at(-1)
    // Overlapping boxes give a negative gap and still join.
    const isNext = last && approxEq(char.originY, last.originY, SAME_BASELINE_PT) && char.box.x0 - last.box.x1 <= SAME_CLUSTER_GAP_PT
    if (isNext) clusters.at(-1)!.push(char)
    else clusters.push([char])
  }
  return clusters
}

/** True as well when the region cannot be drawn. */
function hasDarkInk(pdfium: Pdfium, page: number, region: Rect): boolean {
  const image = renderPixels(pdfium, page, region, INKLESS_RENDER_SCALE)
  if (!image) return true
  const { rgba } = image
  // Four bytes a pixel; one pixel with all three colour channels dark is enough, and alpha is not
  // read.
  for (let at = 0; at < rgba.length; at += 4) {
    if (rgba[at]! <= INK_CHANNEL_MAX && rgba[at + 1]! <= INK_CHANNEL_MAX && rgba[at + 2]! <= INK_CHANNEL_MAX) return true
  }
  return false
}

/** As the eye weighs the channels. */
function luminanceOf(hex: string): number {
  // "808080" gives 128 / 255, about 0.502, just too light for a suspect. Unparsable text gives
  // NaN, which the bit operations turn into 0, so it counts as black.
  const value = Number.parseInt(hex, 16)
  return (0.2126 * (value >> 16) + 0.7152 * ((value >> 8) & 255) + 0.0722 * (value & 255)) / 255
}
