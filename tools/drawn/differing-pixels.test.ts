/*
 * Checks the share from differingPixels on pages painted here, 100 pixels high, with black boxes
 * on white whose area gives the expected result.
 */
import { createCanvas } from '@napi-rs/canvas'
import { expect, test } from 'vitest'
import { differingPixels } from './differing-pixels'

function page(width: number, ...boxes: (readonly [x: number, y: number, width: number, height: number])[]): Uint8Array {
  const canvas = createCanvas(width, 100)
  const context = canvas.getContext('2d')
  context.fillStyle = 'white'
  context.fillRect(0, 0, width, 100)
  context.fillStyle = 'black'
  for (const box of boxes) context.fillRect(...box)
  return canvas.toBuffer('image/png')
}

test('what one side lacks differs; edges that lie a little aside do not', async () => {
  for (const [ours, theirs, share] of [
    [page(100, [20, 20, 40, 50]), page(100, [20, 20, 40, 50]), 0],
    [page(100, [20, 20, 40, 50]), page(100, [20.2, 20.2, 40, 50]), 0],
    [page(100, [20, 20, 40, 50]), page(100), 0.2],
    [page(100), page(100, [20, 20, 40, 50]), 0.2],
    // A page of another size ends in white paper.
    [page(200, [100, 0, 100, 100]), page(100), 0.5],
  ] as const) {
    // Blurred edges shift the count a little, so 0.03 is allowed. A box of 40 by 50 covers 2,000
    // of 10,000 pixels, hence 0.2.
    expect(Math.abs((await differingPixels(ours, theirs)).share - share)).toBeLessThan(0.03)
  }
})
