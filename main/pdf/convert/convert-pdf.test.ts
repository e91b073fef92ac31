/*
 * Converts small made-up documents in the worker and checks what comes back: the text of the
 * slides, the progress calls and the codes of failures. One temporary folder serves all calls as
 * resources and font cache, and is removed after the last test.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { lines, pdfBytes, pdfStream, text } from '../../../test/fakes/pdf'
import { ZipArchive } from '../../files/zip'
import { convertPdf, type OfficeFormat } from '.'

const folder = mkdtempSync(join(tmpdir(), 'convert-test-'))
afterAll(() => rmSync(folder, { recursive: true }))

const convert = (pdf: Uint8Array, format: OfficeFormat, more = {}) =>
  convertPdf(pdf, { format, fonts: { resources: folder, cacheFolder: folder }, ...more })

test('a title that is on every page stays on every slide', async () => {
  const titles = [1, 2, 3, 4].map(page => text(50, 750, 'Financial overview', 24) + lines(50, 500, [`Results of quarter ${page}`], 18))
  const progress: number[][] = []
  const { bytes } = await convert(pdfBytes(titles), 'pptx', { onProgress: (...pages: number[]) => progress.push(pages) })
  const slides = ZipArchive.open(bytes)
  for (const number of [1, 2, 3, 4]) expect(await slides.text(`ppt/slides/slide${number}.xml`)).toContain('Financial overview')
  // The pair of zeros follows the last page: all are read, and the new document is being made.
  expect(progress.slice(-2)).toEqual([
    [4, 4],
    [0, 0],
  ])
})

test('a small file whose page draws a thousand million things is refused', async () => {
  // Objects 6 to 13 each draw the next object ten times, so the count grows tenfold at each level
  // down to the rectangle in object 14, while the file stays tiny.
  const drawn = (next: number): string =>
    pdfStream('/X Do '.repeat(10), `/Type/XObject/Subtype/Form/BBox[0 0 600 800]/Resources<</XObject<</X ${next} 0 R>>>>`)
  const objects = [
    ...Array.from({ length: 8 }, (_, level) => drawn(7 + level)),
    pdfStream('0 0 1 1 re f', '/Type/XObject/Subtype/Form/BBox[0 0 9 9]'),
  ]
  const pdf = pdfBytes(['/X Do'], { objects, resources: '/XObject<</X 6 0 R>>' })
  await expect(convert(pdf, 'docx')).rejects.toMatchObject({ code: 'too-large' })
})

test('a conversion can be given up, and a damaged file is told from others', async () => {
  const pdf = pdfBytes([text(50, 700, 'Words')])
  // The signal's own reason comes through, here the TimeoutError that AbortSignal.timeout gives.
  await expect(convert(pdf, 'docx', { signal: AbortSignal.timeout(1) })).rejects.toMatchObject({ name: 'TimeoutError' })
  await expect(convert(Buffer.from('no PDF'), 'xlsx')).rejects.toMatchObject({ code: 'corrupt' })
})
