// A scanned page as pixels.

import type { RgbaImage } from '../../pdfium'
import type { Rect } from '../measures'

/** A share of the brightness of paper, which is grey on many scans. */
const DARK = 0.75
/** Between the strongest and the weakest colour. */
const COLOURFUL = 70

/** For each pixel, whether it is no paper. */
export function inkOf({ rgba }: RgbaImage): Uint8Array {
  const paper = brightnessOfPaper(rgba)
  const ink = new Uint8Array(rgba.length / 4)
  for (let pixel = 0, at = 0; pixel < ink.length; pixel++, at += 4) {
    const [red, green, blue] = [rgba[at]!, rgba[at + 1]!, rgba[at + 2]!]
    if (green < DARK * paper || Math.max(red, green, blue) - Math.min(red, green, blue) > COLOURFUL) ink[pixel] = 1
  }
  return ink
}

/** Most of a page is paper. */
export function brightnessOfPaper(rgba: Uint8Array): number {
  const counts = new Uint32Array(256)
  for (let at = 1; at < rgba.length; at += 4) counts[rgba[at]!]!++
  return counts.indexOf(Math.max(...counts))
}

/** By quarters, clockwise. */
export function turnedPicture({ rgba, width, height }: RgbaImage, turns: number): RgbaImage {
  if (turns === 0) return { rgba, width, height }
  const pixels = new Uint32Array(rgba.slice().buffer)
  const turned = new Uint32Array(pixels.length)
  for (let row = 0, from = 0; row < height; row++) {
    for (let column = 0, to = height - 1 - row; column < width; column++, from++, to += height) turned[to] = pixels[from]!
  }
  return turnedPicture({ rgba: new Uint8Array(turned.buffer), width: height, height: width }, turns - 1)
}

/** Without the paper. `box` is in whole pixels, from the upper-left corner. */
export function cutOut({ rgba, width }: RgbaImage, { x0, y0, x1, y1 }: Rect, paper: number): RgbaImage {
  const part = { rgba: new Uint8Array((x1 - x0) * (y1 - y0) * 4), width: x1 - x0, height: y1 - y0 }
  for (let row = 0; row < part.height; row++) {
    const from = ((y0 + row) * width + x0) * 4
    part.rgba.set(rgba.subarray(from, from + part.width * 4), row * part.width * 4)
  }
  for (let at = 0; at < part.rgba.length; at += 4) {
    const weakest = Math.min(part.rgba[at]!, part.rgba[at + 1]!, part.rgba[at + 2]!)
    part.rgba[at + 3] = Math.max(0, Math.min(255, (255 * (paper - weakest)) / (paper * (1 - DARK))))
  }
  return part
}
