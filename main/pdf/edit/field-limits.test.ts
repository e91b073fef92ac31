import { expect, test } from 'vitest'
import { pdfBytes } from '../../../test/fakes/pdf'
import { testPdfium } from '../../../test/fakes/pdfium'
import { listFieldLimits } from './field-limits'

test('a text that is written in several boxes may be as long as the field above them says', async () => {
  const box = (y: number): string => `<</Type/Annot/Subtype/Widget/Parent 6 0 R/F 4/Rect[60 ${y} 200 ${y + 20}]>>`
  const bytes = pdfBytes([{ content: '', entries: '/Annots[7 0 R 8 0 R]' }], {
    objects: ['<</FT/Tx/T(number)/MaxLen 12/Kids[7 0 R 8 0 R]>>', box(100), box(300)],
    catalog: '/AcroForm<</Fields[6 0 R]>>',
  })
  expect(await listFieldLimits(await testPdfium(), bytes)).toEqual({ number: 12 })
})
