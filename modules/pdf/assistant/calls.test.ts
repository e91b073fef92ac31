// What a model hears of calls that are partly wrong, and what they do to the document.

import { afterAll, expect, test, vi } from 'vitest'
import { assistedPdf } from '../../../test/fakes/assisted-pdf'
import { pdfBytes, text } from '../../../test/fakes/pdf'

afterAll(() => void vi.unstubAllGlobals())

test('an amount that stands in several rows of a table is told apart by its row', async () => {
  // The rows read "Q1 March 900 EUR", "Q2 June 900 EUR" and "Q3 March 900 EUR", so the amount fits
  // three times, the month with it twice, and only the quarter makes it unique.
  const rows = ['March', 'June', 'March'].map((month, at) => [`Q${at + 1}`, month, '900 EUR'])
  const { call, readText, close } = await assistedPdf(
    pdfBytes([rows.map((cells, row) => cells.map((cell, at) => text(60 + at * 150, 700 - row * 60, cell)).join('')).join('')]),
  )
  const change = (old: string, next: string): Promise<{ output: string; isError?: true }[]> =>
    call(['change_words', { page: 1, old, new: next }])
  expect((await change('900 EUR', '950 EUR'))[0]!.output).toContain('stands 3 times')
  expect((await change('March 900 EUR', 'March 950 EUR'))[0]!.isError).toBe(true)
  // The quote spans three cells, but only the amount differs. So the answer names just the
  // paragraph of that cell.
  expect((await change('Q3 March 900 EUR', 'Q3 March 950 EUR'))[0]!.output).toBe('The paragraph reads: 950 EUR')
  // Reading the page again shows that the two refused calls left the first two rows as they were.
  expect((await readText()).match(/\d+ EUR/g)).toEqual(['900 EUR', '900 EUR', '950 EUR'])
  close()
})

test('a sentence that goes on in another paragraph of the page can be quoted whole', async () => {
  // The halves stand 60 units apart and become two paragraphs. Only the second holds the changed
  // number, so it alone is rewritten and told.
  const { call, close } = await assistedPdf(
    pdfBytes([text(60, 700, 'The tenant pays a rent of') + text(60, 640, '900 EUR on the first day.')]),
  )
  const [{ output } = { output: '' }] = await call([
    'change_words',
    { page: 1, old: 'The tenant pays a rent of 900 EUR on the first day.', new: 'The tenant pays a rent of 950 EUR on the first day.' },
  ])
  expect(output).toBe('The paragraph reads: 950 EUR on the first day.')
  close()
})

test('a form gets what is right, and the model hears of all that is not', async () => {
  // Both fields take five letters: "Ana" fits, "123456" has six, and "Town" matches no field. One
  // value that fits is enough for the call to go through.
  const objects = ['Name', 'Code'].map(
    (name, at) => `<</Type/Annot/Subtype/Widget/FT/Tx/T(${name})/MaxLen 5/F 4/Rect[60 ${100 + at * 50} 300 ${120 + at * 50}]>>`,
  )
  // The page and the form refer to the two widgets as objects 6 and 7, so these numbers have to
  // match their places in the built file.
  const { call, readText, close } = await assistedPdf(
    pdfBytes([{ content: '', entries: '/Annots[6 0 R 7 0 R]' }], { objects, catalog: '/AcroForm<</Fields[6 0 R 7 0 R]/DA(/F1 10 Tf)>>' }),
  )
  const fields = [
    ['Name', 'Ana'],
    ['Code', '123456'],
    ['Town', 'Porto'],
  ].map(([field, value]) => ({ field, value }))
  const [{ output } = { output: '' }] = await call(['fill_form', { fields }])
  expect(output).toBe('Filled: Name\nNot filled: "Code" takes 5 letters at most; there is no field "Town". There are: Name, Code')
  expect(await readText()).toContain('- Name: Ana (5 letters at most)')
  close()
})
