import { expect, test } from 'vitest'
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
