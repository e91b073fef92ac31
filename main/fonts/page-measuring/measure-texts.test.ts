/*
 * Measures the same texts twice in one page, with faces that load, one without data and one with
 * broken data, then compares the widths and the number of registered faces.
 */
import { expect, test } from 'vitest'
import { inBrowserPage } from '../../../test/fakes/browser-page'
import { fakeFont } from '../../../test/fakes/font'

test('a page measures with the faces that it is handed, and never with another in their place', async () => {
  // Quotes, a comma and a backslash would break a CSS font value that did not escape them.
  const odd = 'Odd, "Name"\\'
  const text = (family: string, bold = false) => ({ key: `${family}${bold ? ' bold' : ''}`, text: 'aa', family, bold, italic: false })
  const face = (family: string, a?: number, bold = false) => ({
    id: `${family}${bold}`,
    family,
    bold,
    italic: false,
    ...(a !== undefined && { base64: fakeFont({ family, widths: { a } }).toString('base64') }),
  })
  const texts = [text(odd), text(odd, true), text('Gone'), text('Broken')]
  const faces = [face(odd, 300), face(odd, 400, true), face('Gone'), { ...face('Broken'), base64: 'AAAA' }, face('Not Needed')]
  const [first, again, count] = await inBrowserPage('test/fakes/font-page.ts', page =>
    page.evaluate(
      async given =>
        [await measureGiven(given.texts, given.faces), await measureGiven(given.texts, given.faces), document.fonts.size] as const,
      { texts, faces },
    ),
  )
  // Two letters of 300 units at 100 px give 60 with 1000 units to the em; 400 units give 80.
  expect(first).toEqual({ [odd]: expect.closeTo(60, 1), [`${odd} bold`]: expect.closeTo(80, 1), Gone: null, Broken: null })
  // The second run registers nothing again, and "Not Needed" is never loaded.
  expect([again, count]).toEqual([first, 2])
})
