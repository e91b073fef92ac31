import { expect, test } from 'vitest'
import { extractIrDocument } from '../../main/pdf/layout'
import { PdfLoadError, withPdfDocument } from '../../main/pdf/pdfium'
import { testPdfium } from '../fakes/pdfium'
import { corpusFiles, readCorpusFile } from './files'

for (const name of corpusFiles('pdf', /^encrypted-(aes|rc4).*\.pdf$/))
  test(`${name} opens with its password only`, async () => {
    const pdfium = await testPdfium()
    const open = (password?: string) => withPdfDocument(pdfium, readCorpusFile('pdf', name), doc => pdfium.FPDF_GetPageCount(doc), password)
    expect(() => open()).toThrow(new PdfLoadError('password-required', 4))
    expect(() => open('')).toThrow(new PdfLoadError('password-required', 4))
    expect(open('baz')).toBeGreaterThan(0)
  })

for (const name of corpusFiles('pdf', /\.pdf$/).filter(name => !/^encrypted-(aes|rc4)|^book/.test(name)))
  test(`${name} is analysed, or refused for a reason`, async () => {
    const pdfium = await testPdfium()
    const used = pdfium.memory.HEAPU8.length
    try {
      const { irPages, pageResults } = await extractIrDocument(readCorpusFile('pdf', name), { pdfium })
      expect(pageResults).toHaveLength(irPages.length)
    } catch (error) {
      expect(name).toMatch(/^broken\//)
      expect(String(error)).toMatch(/PdfLoadError|could not load page/)
    }
    expect(pdfium.memory.HEAPU8.length - used).toBeLessThan(500_000_000)
  })
