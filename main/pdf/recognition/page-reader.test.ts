/*
 * Tests the reading of scans along its whole way, on pages drawn here, and then the reading of
 * Tesseract's tables on rows written by hand. Drawn pages go through `findOcrEngine`, so turns,
 * progress, an early end and failures are seen as a caller sees them. The tables need no engine:
 * their pixels are chosen so that sizes, baselines and tilt can be worked out on paper.
 */
import { createCanvas } from '@napi-rs/canvas'
import { expect, test, vi } from 'vitest'
import type { OcrWatch } from '../ocr'
import { findOcrEngine } from './find-engine'
import { linesOfTable } from './lines-of-table'

/**
 * Tesseract reads wherever the given folder holds no helper, as on Linux, for which none is
 * listed. Neither way looks at the page's index or size.
 */
const read = (png: Uint8Array, watch?: OcrWatch) => findOcrEngine('')(png, { index: 0, widthPt: 600, heightPt: 300 }, watch)

/** What stands behind a tab begins further right. By so many quarter turns, clockwise, the page stands upright. */
function picture(lines: readonly string[], { turns = 0, tab = 0 } = {}): Uint8Array {
  const [width, height] = turns % 2 === 0 ? [1200, 600] : [600, 1200]
  const canvas = createCanvas(width, height)
  const pen = canvas.getContext('2d')
  // Paper is never quite white, which makes files large.
  const paper = pen.createImageData(width, height)
  // Every fourth byte is the opacity, which must be full. Squares leave 0, 1, 3, 4, 5 or 9 when
  // divided by 11, so the colours run from 245 to 254.
  for (let at = 0; at < paper.data.length; at++) paper.data[at] = at % 4 === 3 ? 255 : 245 + ((at * at) % 11)
  pen.putImageData(paper, 0, 0)
  // From here on, places are those of the upright page of 1200 by 600, whichever way the canvas
  // lies: its middle is put on the canvas's middle, and it is turned counterclockwise around it.
  pen.translate(width / 2, height / 2)
  pen.rotate((-turns * Math.PI) / 2)
  pen.translate(-600, -300)
  pen.fillStyle = 'black'
  pen.font = '40px Liberation Serif'
  for (const [index, line] of lines.entries()) {
    for (const [column, words] of line.split('\t').entries()) pen.fillText(words, 120 + tab * column, 100 + 70 * index)
  }
  return canvas.toBuffer('image/png')
}

test('scans are read in Portuguese and English, also when they lie on their sides or stand on their heads', async () => {
  const lines = ['O inquilino paga a renda até ao dia 8 de março.', 'The tenant pays the rent by the 8th of March.']
  const [upright, ...turned] = await Promise.all([0, 1, 2, 3].map(turns => read(picture(lines, { turns }))))
  expect(upright!.lines.map(({ text }) => text)).toEqual(lines)
  expect(upright!.turns).toBeUndefined()
  for (const [index, found] of turned.entries()) {
    expect([found!.turns, ...found!.lines.map(({ text }) => text)]).toEqual([index + 1, ...lines])
    // As the page is when it has been turned.
    expect(found!.lines[0]!.box.x0).toBeCloseTo(upright!.lines[0]!.box.x0, 1)
    expect(found!.lines[0]!.box.y0).toBeCloseTo(upright!.lines[0]!.box.y0, 1)
  }
})

test('the numbers of clauses are read with their texts, and columns each for itself', async () => {
  const clauses = ['5.\tAssignment', '5.1.\tThe tenant may not assign the lease', '6.\tTermination', '6.1.\tThe lease ends in June 2031']
  const shares: number[] = []
  const numbered = await read(picture(clauses, { tab: 110 }), { onProgress: share => shares.push(share) })
  expect(numbered!.lines.map(({ text }) => text).toSorted()).toEqual(clauses.flatMap(clause => clause.split('\t')).toSorted())
  // Only the second reading, of the left third for the numbers, ends at 1; the first ends at 0.7.
  // A last share of 1 thus shows that the numbers were looked for.
  expect([shares.length > clauses.length, shares, shares.at(-1)]).toEqual([true, shares.toSorted((a, b) => a - b), 1])
  const rows = [
    'The landlord lets\tThe rent is paid',
    'the flat to the\tin advance by the',
    'tenant, who has\tthird day of each',
    'seen it and takes\tmonth. Whoever',
    'it as it stands on\tpays late owes the',
    'the first of May\tusual interest',
  ]
  // The right column begins at 540 of 1200 pixels. Lines that are wide and side by side make
  // `areInColumns` true, so no numbers are looked for and the order stays column by column.
  const columns = await read(picture(rows, { tab: 420 }))
  expect(columns!.lines.map(({ text }) => text)).toEqual([0, 1].flatMap(column => rows.map(row => row.split('\t')[column]!)))
})

test('a page is not read on when nobody waits for it', async () => {
  const stop = new AbortController()
  // Ending at the first progress makes the call fail, which the engine turns into undefined,
  // without a warning because the signal is aborted.
  expect(await read(picture(['The rent is due.']), { signal: stop.signal, onProgress: () => stop.abort() })).toBeUndefined()
})

test('what is no picture is not read, and the log says why', async () => {
  const log = vi.spyOn(console, 'warn').mockReturnValue()
  expect(await read(Buffer.from('no picture'))).toBeUndefined()
  // The error is thrown in the other process, so this also shows that its message gets back to the
  // log.
  expect(String(log.mock.calls[0])).toContain('this is no picture')
  log.mockRestore()
})

test('words come in lines, with a place for each letter', () => {
  const word = (line: number, left: number, top: number, width: number, height: number, confidence: number, text: string): string =>
    [5, 1, 1, 1, line, 1, left, top, width, height, confidence, text].join('\t')
  const table = [word(1, 10, 20, 20, 20, 96, 'To'), word(1, 40, 22, 10, 18, 94, 'a'), word(2, 10, 60, 30, 20, 90, 'let')]
  // The middles of "To" and "a" are 25 pixels apart, less than 0.3 of the width, so no tilt is
  // measured.
  const { lines: found } = linesOfTable(table.join('\n'), { width: 100, height: 200 })
  expect(found.map(({ text, confidence }) => [text, confidence])).toEqual([
    ['To a', 0.95],
    ['let', 0.9],
  ])
  // "To" is 20 pixels wide, so each letter gets 10. The blank has no width and stands where the
  // next word begins.
  expect(found[0]!.chars!.map(({ text, box: { x0, x1 } }) => [text, x0, x1])).toEqual([
    ['T', 0.1, 0.2],
    ['o', 0.2, 0.3],
    [' ', 0.4, 0.4],
    ['a', 0.4, 0.5],
  ])
})

test('lines of one size are equally high, whatever letters they have', () => {
  const word = (paragraph: number, line: number, top: number, height: number, text: string): string =>
    [5, 1, 1, paragraph, line, 1, 10, top, 50, height, 90, text].join('\t')
  // Letters of 100 pixels: capitals are 68 high, small ones 45, and some reach 21 below the line.
  const [title, note] = [word(4, 1, 850, 111, 'AÇÃO'), word(3, 1, 770, 32, 'Note')]
  // "May" is 89 high, 0.68 + 0.21 of its size, which gives 100. "Note" gives 32 / 0.68, about 47:
  // too far from the usual 100 to be rounded to it, so its box is 1.39 × 47, or 65.
  const words = [word(1, 1, 132, 68, 'Rent'), word(1, 2, 355, 45, 'sum'), word(2, 1, 532, 89, 'May'), note, title]
  const { lines } = linesOfTable(words.join('\n'), { width: 1000, height: 1000 })
  expect(lines.map(({ box: { y0, y1 } }) => Math.round((y1 - y0) * 1000))).toEqual([139, 139, 139, 65, 139])
  // As far apart as their baselines.
  expect(lines.map(({ box: { y0 } }) => Math.round((1 - y0) * 1000))).toEqual([244, 444, 644, 823, 984])
})

test('on a page that lies askew, the lines are told as if it lay straight', () => {
  const word = (line: number, left: number, top: number): string => [5, 1, 1, 1, line, 1, left, top, 100, 45, 90, 'sum'].join('\t')
  // Both go down by a hundredth of their length.
  const table = [word(1, 0, 100), word(1, 900, 109), word(2, 0, 200), word(2, 450, 204.5), word(2, 900, 209)]
  // The first line falls 9 pixels over 900. Its words move to 104.5, the height at the page's
  // middle; the baseline is then 149.5, and the box ends 44 below it, at 193.5.
  const { lines, tilt } = linesOfTable(table.join('\n'), { width: 1000, height: 1000 })
  expect(tilt).toBeCloseTo(0.01)
  expect(lines.map(({ box }) => Math.round((1 - box.y0) * 10_000))).toEqual([1935, 2935])
})
