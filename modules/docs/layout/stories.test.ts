// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import { parseDocx } from '../../../main/docx'
import { docxBytes } from '../../../test/fakes/docx'
import { shownDocument } from '../engine/shown-document'
import { documentLook } from '../look/document-look'
import { readDocument } from '../model/read-document'
import { documentSchema } from '../model/schema'
import { Stories } from './stories'

test('a note whose text refers to a note is drawn, with the number that the file was read with', async () => {
  const mark = '<w:r><w:footnoteReference w:id="2"/></w:r>'
  const file = await docxBytes(`<w:p>${mark}</w:p>`, {
    'word/_rels/document.xml.rels':
      '<Relationships><Relationship Id="rId9" Type="http://schemas.openxmlformats.org/officeDocument/2006/relationships/footnotes" Target="footnotes.xml"/></Relationships>',
    'word/footnotes.xml': `<w:footnotes xmlns:w="W"><w:footnote w:id="2"><w:p><w:r><w:t>see</w:t></w:r>${mark}</w:p></w:footnote></w:footnotes>`,
  })
  const shown = structuredClone(shownDocument(await parseDocx(file)))
  const look = documentLook(shown, () => 1.2)
  const piece = (): HTMLElement => {
    const element = document.createElement('span')
    element.className = 'piece'
    element.dataset.note = 'footnote:2'
    element.textContent = '1'
    return element
  }
  const { doc } = readDocument(shown, documentSchema(look, { block: piece, piece }))
  expect(new Stories(shown, look, () => doc).element('footnote:2').textContent).toBe('see1')
})
