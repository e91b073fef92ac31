/*
 * Builds one small package whose text is split by runs, a deletion, a character reference and
 * markup inside a text, then asks `missingWords` about several sets of shown words. Body and
 * footnote are searched apart, and the answer is undefined or the first words not found.
 */
import { expect, test } from 'vitest'
import { docxBytes } from '../../../test/fakes/docx'
import { lettersOf, missingWords } from '..'

const RELATIONSHIP = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships/footnotes'

test('words on the page that a saved file lacks are found, in whatever pieces and signs it holds the others', async () => {
  const body =
    '<w:p><w:r><w:t>The </w:t></w:r><w:r><w:t xml:space="preserve">r&#233;nt </w:t></w:r><w:del><w:r><w:delText>is</w:delText></w:r></w:del></w:p>' +
    '<w:p><w:r><w:t>due <![CDATA[& pa]]><!-- R&D --><?mark x?>id</w:t></w:r></w:p>'
  const note = '<w:footnotes><w:footnote w:id="1"><w:p><w:r><w:t>In advance</w:t></w:r></w:p></w:footnote></w:footnotes>'
  const bytes = await docxBytes(body, {
    'word/notes.xml': note,
    'word/_rels/document.xml.rels': `<Relationships><Relationship Id="a" Type="${RELATIONSHIP}" Target="notes.xml"/></Relationships>`,
  })
  // Order counts: `due & paid` is found after `The rént is`, but when asked for first it moves the
  // search past `Theréntis`, which is then reported.
  for (const [shown, beside, missing] of [
    [['The rént is', 'due & paid'], ['In advance.'], undefined],
    // What no file can hold, such as half a letter of two units.
    [['The r\uD83Dént\uFFFF'], [], undefined],
    [['The rént is', 'not due'], [], 'notdue'],
    [['due & paid', 'The rént is'], [], 'Theréntis'],
    [['The rént'], ['In arrears'], 'Inarrears'],
  ] as const) {
    expect(await missingWords(bytes, { body: shown.map(lettersOf), beside: [beside.map(lettersOf)] })).toBe(missing)
  }
})
