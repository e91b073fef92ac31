// Pages lie a little askew on scanners. Their lines are found by trying: the right tilt has rows full of ink and rows without any.

import type { RgbaImage } from '../../pdfium'
import { brightnessOfPaper, inkOf } from './pixels'

/** All tilts are in pixels down for each to the right. */
const MOST_TILT = 0.04
const COARSE_STEP = 0.002
const FINE_STEP = 0.0004
/** A point from one side of a page to the other. */
const LEAST_TILT = 0.002
/** Columns of a page that are looked at. All of them would tell no more. */
const SAMPLED_COLUMNS = 400
/** A share of what is sampled: less is dust on an empty page, some of which lies in a row at every tilt. */
const LEAST_INK = 0.0002

/** The picture itself when it lies straight. */
export function straightened(picture: RgbaImage): RgbaImage {
  const tilt = tiltOf(picture)
  return Math.abs(tilt) < LEAST_TILT ? picture : rotated(picture, Math.atan(tilt))
}

function tiltOf(picture: RgbaImage): number {
  const { width, height } = picture
  const places = sampled(inkOf(picture), width)
  if (places.length < LEAST_INK * SAMPLED_COLUMNS * height) return 0
  const reach = Math.ceil(MOST_TILT * width) + 1
  const sharpness = (tilt: number): number => {
    const rows = new Float64Array(height + 2 * reach)
    for (const place of places) rows[Math.round(Math.floor(place / width) - tilt * (place % width)) + reach]!++
    return rows.reduce((sum, count, row) => sum + (count - (rows[row - 1] ?? 0)) ** 2, 0)
  }
  const coarse = best(0, MOST_TILT - COARSE_STEP, COARSE_STEP, sharpness)
  return best(coarse, COARSE_STEP, FINE_STEP, sharpness)
}

function sampled(ink: Uint8Array, width: number): Uint32Array {
  const step = Math.ceil(width / SAMPLED_COLUMNS)
  const places = new Uint32Array(Math.ceil(ink.length / step))
  let count = 0
  for (let place = 0; place < ink.length; place += step) if (ink[place]) places[count++] = place
  return places.subarray(0, count)
}

function best(middle: number, reach: number, step: number, worth: (tilt: number) => number): number {
  const count = Math.round(reach / step)
  const tilts = Array.from({ length: 2 * count + 1 }, (_, index) => middle + (index - count) * step)
  const worths = tilts.map(worth)
  return tilts[worths.indexOf(Math.max(...worths))]!
}

/** Around the middle of the page. Each pixel is mixed of the four that lie there, or lines would have steps. */
function rotated({ rgba, width, height }: RgbaImage, angle: number): RgbaImage {
  const straight = new Uint8Array(rgba.length).fill(brightnessOfPaper(rgba))
  const [sin, cos] = [Math.sin(angle), Math.cos(angle)]
  for (let y = 0, at = 0; y < height; y++) {
    for (let x = 0; x < width; x++, at += 4) {
      straight[at + 3] = 255
      const [right, down] = [x - width / 2, y - height / 2]
      const [fromX, fromY] = [width / 2 + right * cos - down * sin, height / 2 + right * sin + down * cos]
      const [column, row] = [Math.floor(fromX), Math.floor(fromY)]
      if (column < 0 || row < 0 || column >= width - 1 || row >= height - 1) continue
      const [partX, partY] = [fromX - column, fromY - row]
      for (let colour = 0; colour < 3; colour++) {
        const from = (row * width + column) * 4 + colour
        const below = from + width * 4
        straight[at + colour] =
          (rgba[from]! * (1 - partX) + rgba[from + 4]! * partX) * (1 - partY) +
          (rgba[below]! * (1 - partX) + rgba[below + 4]! * partX) * partY
      }
    }
  }
  return { rgba: straight, width, height }
}
