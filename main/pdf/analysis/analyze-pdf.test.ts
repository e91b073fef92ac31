/*
 * Sends a two-page document through the worker and checks the first word of each text block and
 * the progress calls, both in page order.
 */
import { expect, test } from 'vitest'
import { pdfBytes, text } from '../../../test/fakes/pdf'
import { analyzePdf } from '.'

test('a document is analysed beside the program, page by page', async () => {
  const progress: number[][] = []
  const pdf = pdfBytes([text(50, 700, 'First'), text(50, 700, 'Second')])
  const { irPages } = await analyzePdf(pdf, {}, { onProgress: (...pages) => progress.push(pages) })
  const words = irPages.flatMap(page => page.blocks.flatMap(block => (block.kind === 'text' ? block.lines[0]!.spans[0]!.text : [])))
  expect(words).toEqual(['First', 'Second'])
  expect(progress).toEqual([
    [1, 2],
    [2, 2],
  ])
  // Three bytes are less than a PDF header, so the document cannot be opened.
  await expect(analyzePdf(pdf.subarray(0, 3))).rejects.toMatchObject({ code: 'corrupt' })
})
