/*
 * Draws pages on a canvas, passes them through recogniseScan and compares the blocks that come
 * out. No engine reads the pixels: scanOf notes the words and box of each text while it is drawn,
 * and returns them as the engine's answer. Straightening, turning, rules, pictures and the
 * thickness of strokes are worked out from the drawn pixels themselves. One test calls
 * straightened directly, to see that it leaves a nearly empty page alone.
 */
import { createCanvas, type SKRSContext2D } from '@napi-rs/canvas'
import { expect, test } from 'vitest'
import { shown } from '../../../../test/fakes/pdf-layout'
import type { OcrLine, OcrResult, QuarterTurns } from '../../ocr'
import type { ExtractedPage } from '../records'
import { recogniseScan } from '.'
import { straightened } from './straighten'

const [WIDTH, HEIGHT] = [600, 800]
const PAGE: ExtractedPage = {
  index: 0,
  widthPt: WIDTH,
  heightPt: HEIGHT,
  chars: [],
  images: [],
  paths: [],
  scanned: true,
  degraded: false,
  badUnicodeRatio: 0,
  vectorRegions: [],
}

/** Draws a page on grey paper, twice as fine as points, and has its texts read as they were written: as if it lay straight. */
async function scanOf(
  draw: (pen: SKRSContext2D, write: (words: string, x: number, y: number, confidence?: number) => void) => void,
  { turns = 0, tilt = 0 } = {},
) {
  // A page on its side needs a canvas of 800 by 600 points.
  const [widthPt, heightPt] = turns % 2 === 0 ? [WIDTH, HEIGHT] : [HEIGHT, WIDTH]
  const canvas = createCanvas(2 * widthPt, 2 * heightPt)
  const pen = canvas.getContext('2d')
  // Not white, so that ink has to be told by comparison with the paper.
  pen.fillStyle = '#eee'
  pen.fillRect(0, 0, canvas.width, canvas.height)
  pen.scale(2, 2)
  // Turns the page around its middle, in this order: to the middle of the canvas, turn, then back
  // by half of the upright page. Whatever `draw` does can keep to upright coordinates.
  pen.translate(widthPt / 2, heightPt / 2)
  // Against the clock, since turnedPicture sets it upright clockwise.
  pen.rotate(tilt - (turns * Math.PI) / 2)
  pen.translate(-WIDTH / 2, -HEIGHT / 2)
  pen.fillStyle = 'black'
  pen.font = '12px Liberation Serif'
  const lines: OcrLine[] = []
  draw(pen, (words, x, y, confidence = 0.95) => {
    pen.fillText(words, x, y)
    // The edges below were set for 12 pixels; a font of 18 makes them 1.5 times as far.
    const size = Number(/(\d+)px/.exec(pen.font)![1]) / 12
    // The canvas counts down and the engine's shares count up: a baseline at 100 gives about 0.868
    // and 0.889. That is 16.7 points, from which charsOfLine gets back size 12.
    const [y0, y1] = [y + 5.3 * size, y - 11.4 * size].map(edge => 1 - edge / HEIGHT) as [number, number]
    // No places of single letters, so charsOfLine has to share out the width.
    const box = { x0: x / WIDTH, x1: (x + pen.measureText(words).width) / WIDTH, y0, y1 }
    lines.push({ text: words, confidence, box })
  })
  const { data, width, height } = pen.getImageData(0, 0, canvas.width, canvas.height)
  const picture = { rgba: new Uint8Array(data.buffer), width, height }
  // Once it stands upright, it is read again.
  const results: OcrResult[] = [...(turns > 0 ? [{ lines, turns: turns as QuarterTurns }] : []), { lines }]
  // Each reading takes one answer. A turned page needs both, the first of them only for its
  // `turns`.
  return recogniseScan({ ...PAGE, widthPt, heightPt }, picture, async () => results.shift())
}

/**
 * Nine arcs, up and down by turns, 108 points wide in all.
 */
function sign(pen: SKRSContext2D, x: number, y: number): void {
  pen.strokeStyle = '#1a2a90'
  pen.lineWidth = 2
  pen.beginPath()
  pen.moveTo(x, y)
  for (let turn = 1; turn < 10; turn++) pen.quadraticCurveTo(x + 12 * turn - 8, y + (turn % 2 ? -25 : 20), x + 12 * turn, y)
  pen.stroke()
}

test('a table of a scan has its rules, also when it lay askew, and its words are not read through them', async () => {
  // In radians, to both sides, and within the slope of 0.04 that straightened tries.
  for (const tilt of [0, 0.012, -0.03]) {
    const found = await scanOf(
      (pen, write) => {
        write('The rent of the year', 60, 100)
        // The last cell is empty, and the table must still keep its column.
        for (const [row, cells] of [
          ['Month', 'Rent', 'Paid'],
          ['May', '850,00', '425,00'],
          ['June', '850,00', ''],
        ].entries()) {
          for (const [column, cell] of cells.entries()) {
            pen.strokeRect(60 + 150 * column, 150 + 16 * row, 150, 16)
            write(cell, 68 + 150 * column, 162 + 16 * row)
          }
        }
      },
      { tilt },
    )
    expect(found!.page.blocks.map(shown)).toEqual([
      'The rent of the year',
      'table: Month | Rent | Paid; May | 850,00 | 425,00; June | 850,00 | ',
    ])
  }
})

test('an empty page is not turned for the dust on it', () => {
  const page = { rgba: new Uint8Array(600 * 800 * 4).fill(240), width: 600, height: 800 }
  // A straight page comes back as the same object, so identity tells whether it was turned.
  const isTurned = () => straightened(page) !== page
  expect(isTurned()).toBe(false)
  // Steps divide by four, so each speck blackens one whole pixel and leaves its alpha. Twenty are
  // well below the 64 sampled pixels (0.0002 * 400 * 800) from which a tilt is sought.
  for (let speck = 1; speck <= 20; speck++) page.rgba.fill(0, speck * 70_004, speck * 70_004 + 3)
  expect(isTurned()).toBe(false)
})

test('signatures and stamps stay in their places, also when they were taken for letters, and however the page lies', async () => {
  for (const turns of [0, 1, 2, 3]) {
    const found = await scanOf(
      (pen, write) => {
        write('The tenant has read and signed this', 60, 100)
        sign(pen, 80, 300)
        // Its confidence is below 0.6, so it must come back as a picture and not as text.
        write('VIANA', 400, 600, 0.4)
      },
      { turns },
    )
    const pictures = found!.page.blocks.flatMap(block => (block.kind === 'image' ? [block.box] : []))
    const texts = found!.page.blocks.flatMap(block => (block.kind === 'text' ? [shown(block)] : []))
    expect(texts).toEqual(['The tenant has read and signed this'])
    // Upper-left corners, counted from the top. They are rounded to tens because boxes of pictures
    // follow a grid of 4 points.
    expect(pictures.map(({ x0, y1 }) => [Math.round(x0 / 10) * 10, Math.round((HEIGHT - y1) / 10) * 10])).toEqual([
      [80, 280],
      [400, 590],
    ])
  }
})

test('bold words are bold, short ones go with their neighbours, and headings are bold as a whole', async () => {
  const found = await scanOf((pen, write) => {
    // Single letters have too few strokes to be judged and must not turn bold by themselves.
    write('The landlord lets the flat to the tenant, e a o, for a term of one year', 60, 100)
    write('and is paid on the first day of each month, in advance, as agreed', 60, 120)
    pen.font = 'bold 12px Liberation Serif'
    write('Term and renewal of a lease', 60, 150)
    pen.font = 'bold 18px Liberation Serif'
    // The short "2.ª" has to follow the line it stands in.
    write('Clause 2.ª (Rent)', 60, 190)
    pen.font = '18px Liberation Serif'
    // Large but not bold: strokes are measured against the font size.
    write('Annex to the lease', 60, 230)
    pen.font = '8px Liberation Serif'
    write('The small print of a lease that nobody reads before the end', 60, 270)
  })
  // One entry for each line, with its different weights joined, so a line that is bold only in
  // part would show both.
  const weights = found!.page.blocks.flatMap(block =>
    block.kind === 'text' ? block.lines.map(({ spans }) => [...new Set(spans.map(({ bold }) => bold))].join()) : [],
  )
  expect(weights).toEqual(['false', 'false', 'true', 'true', 'false', 'false'])
})
