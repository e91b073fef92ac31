/*
 * Draws small TIFFs built in memory and compares the result pixel by pixel. The helper rowsOf
 * turns a canvas into one string for each row, so expected pictures can be written as text. The
 * later tests cover the choice among images, shrinking and damaged input.
 */
import { deflateSync } from 'node:zlib'
import { expect, test } from 'vitest'
import { TOOLS, colourAt, int32, tiffBytes, type TiffImage } from '../../../../test/fakes/pictures'
import { drawTiff } from '..'

const [RED, GREEN, BLUE, WHITE, BLACK] = ['f00', '0f0', '00f', 'fff', '000']
const hex = (text: string): Buffer => Buffer.from(text, 'hex')
const GREY = { 258: [8], 262: [1], 277: [1] }

/** The rows of a picture, each with the colours of its pixels. */
function rowsOf(bytes: Uint8Array, size = {}): string[] {
  const canvas = drawTiff(bytes, TOOLS, size)!
  return Array.from({ length: canvas.height }, (_, y) => Array.from({ length: canvas.width }, (_, x) => colourAt(canvas, x, y)).join(' '))
}

// In paper and ink, 0x40 starts with the bits 010 and 0 is white; the second row starts on a new
// byte. In the table of colours, 0x10 names entries 1 and 0: of the 48 values, number 33 is the
// blue of entry 1 and number 0 the red of entry 0. In the differences, ff plus 01 wraps to 00.
test.each<[string, TiffImage, string[]]>([
  ['colours', { width: 2, height: 1, data: hex('ff000000ff00') }, [`${RED} ${GREEN}`]],
  ['colours in planes', { width: 2, height: 1, data: hex('ff0000ff0000'), strips: 3, fields: { 284: [2] } }, [`${RED} ${GREEN}`]],
  [
    'paper and ink',
    { width: 3, height: 2, data: hex('4080'), fields: { 258: [1], 262: [0], 277: [1] } },
    [`${WHITE} ${BLACK} ${WHITE}`, `${BLACK} ${WHITE} ${WHITE}`],
  ],
  [
    'a table of colours',
    {
      width: 2,
      height: 1,
      data: hex('10'),
      fields: { 258: [4], 262: [3], 277: [1], 320: Array.from({ length: 48 }, (_, at) => (at === 0 || at === 33 ? -1 : 0)) },
    },
    [`${BLUE} ${RED}`],
  ],
  ['inks', { width: 1, height: 1, data: hex('00ffff00'), fields: { 258: [8, 8, 8, 8], 262: [5], 277: [4] } }, [RED]],
  [
    'differences',
    { width: 3, height: 1, data: deflateSync(hex('ff0000010000000000')), fields: { 259: [8], 317: [2] } },
    [`${RED} ${BLACK} ${BLACK}`],
  ],
  ['rows that stand upright', { width: 2, height: 1, data: hex('00ff'), fields: { ...GREY, 274: [6] } }, [BLACK, WHITE]],
])('a TIFF of %s', (_, image, rows) => {
  expect(rowsOf(tiffBytes(image))).toEqual(rows)
})

test('of several images the largest is shown', () => {
  const small = { width: 1, height: 1, data: hex('00ff00') }
  expect(rowsOf(tiffBytes(small, { width: 1, height: 2, data: hex('ff00000000ff') }, small))).toEqual([RED, BLUE])
})

test('a scan is drawn as large as it is shown, with the shades between its pixels', () => {
  // Eight pixels shown as two are reduced by 4, so each result averages a square with equally many
  // black and white samples.
  const stripes = { width: 8, height: 8, data: Buffer.alloc(64, hex('00ff')), fields: GREY }
  expect(rowsOf(tiffBytes(stripes), { width: 2, height: 2, scale: 1 })).toEqual(['999 999', '999 999'])
})

test('damaged files fail, and soon', () => {
  const one = Buffer.from(tiffBytes({ width: 1, height: 1, data: hex('ff0000') }))
  // Its single strip would unpack to 900 million bytes, more than the 256 MiB allowed for a band,
  // so readBands throws before unpacking.
  const large = tiffBytes({ width: 30_000, height: 30_000, data: hex('00'), fields: { ...GREY, 278: [30_000] } })
  expect(drawTiff(Buffer.alloc(40), TOOLS)).toBeUndefined()
  for (const bytes of [one.subarray(0, 20), large]) expect(() => drawTiff(bytes, TOOLS)).toThrow(RangeError)
  // The list of images comes back to its first.
  const loop = Buffer.from(one)
  // The link to the next directory follows the 2-byte count at 8 and 12 bytes for each field.
  // Naming 8 again leads to an offset already seen, which ends the list.
  loop.set(int32(8), 8 + 2 + loop.readUInt16LE(8) * 12)
  expect(rowsOf(loop)).toEqual([RED])
})
