/*
 * Builds blank documents, opens the archive and compares pieces of the XML inside, mostly as exact
 * strings, so the order of elements and attributes counts too. The last test goes through the
 * reader instead.
 */
import { expect, test } from 'vitest'
import { ZipArchive } from '../../files/zip'
import { parseDocx } from '../read/parse-docx'
import { buildBlankDocx } from '..'

test('a new document looks as the user wants it, and its headings and lists keep their place', async () => {
  const bytes = await buildBlankDocx({
    font: 'Garamond',
    sizeHalfPoints: 24,
    lineTwips: 280,
    lineRule: 'exact',
    align: 'both',
    spaceBeforeTwips: 60,
    spaceAfterTwips: 0,
    leftIndentTwips: 100,
    firstLineIndentTwips: 709,
    margins: { left: 1701 },
  })
  const zip = ZipArchive.open(bytes)
  const [styles, body] = [(await zip.text('word/styles.xml'))!, (await zip.text('word/document.xml'))!]
  expect(styles).toContain(
    '<w:rFonts w:ascii="Garamond" w:hAnsi="Garamond" w:cs="Garamond"/><w:sz w:val="24"/><w:szCs w:val="24"/></w:rPr></w:rPrDefault>' +
      '<w:pPrDefault><w:pPr><w:spacing w:before="60" w:after="0" w:line="280" w:lineRule="exact"/></w:pPr></w:pPrDefault>',
  )
  // Indents and alignment belong to the Normal style, not to the defaults checked above.
  expect(styles).toContain('<w:qFormat/><w:pPr><w:ind w:left="100" w:firstLine="709"/><w:jc w:val="both"/></w:pPr></w:style>')
  // Heading 1 goes back to 276 with the rule `auto`, since the exact 280 is meant for the text,
  // and takes back both indents.
  expect(styles).toContain('w:line="276" w:lineRule="auto"/><w:ind w:left="0" w:firstLine="0"/><w:outlineLvl w:val="0"/>')
  expect(styles).toContain('<w:ind w:left="720" w:firstLine="0"/><w:contextualSpacing/>')
  expect(body).toContain('w:top="1440" w:right="1440" w:bottom="1440" w:left="1701"')

  // A negative first line is written as a positive `w:hanging`, and `w:firstLine` is left out.
  const hanging = ZipArchive.open(await buildBlankDocx({ leftIndentTwips: 720, firstLineIndentTwips: -720 }))
  expect(await hanging.text('word/styles.xml')).toContain('<w:ind w:left="720" w:hanging="720"/></w:pPr></w:style>')
})

test('a document that somebody begins to write says how it is laid out, so that its pages end alike elsewhere', async () => {
  expect(await parseDocx(await buildBlankDocx({}, { hasTitle: true }))).toMatchObject({ compatibilityMode: 15, keepsBrokenLines: true })
})
