// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import { relationshipsXml } from '../../../main/office-graphics/package'
import { BY_ANA, lease, selecting, textRun } from '../../../test/fakes/assisted-document'
import { openFile } from '../../../test/fakes/docs-file'
import { NAMESPACES, docxBytes } from '../../../test/fakes/docx'
import { toldPlace } from './told-place'
import { agreedText, toldText } from './told-text'

// Opens small Word files in the editor and compares what the assistant is told with whole expected
// texts. The cases cover clause numbers, rows, notes, tracked changes and comments, then the
// selection or cursor, and last the parts outside the running text.
test('the assistant reads a contract as people cite it, with what is still to be decided', async () => {
  const { editor } = await openFile(await lease())
  // The text has the 950 of the tracked change as if accepted; the 900 it replaced appears only in
  // the list below.
  expect(toldText(editor).split('\n')).toEqual([
    '(Listed below the text: tracked changes, 1, which it has as if they were accepted; comments, 1.)',
    '1 Rent',
    '1.1 The rent is 950 euros[^1]',
    '1.1(a) due on the first',
    '| Year | Rise |',
    '| 2026 | 2 % |',
    'Signed',
    '[^1]: Plus charges',
    '',
    'Tracked changes:',
    '- Ana Reis, 2026-03-02, clause 1.1: replaced "900" by "950"',
    '',
    'Comments:',
    '- clause 1.1, on "The rent": Rui: Too high?',
  ])
})

test('"this" is the selection, or the clause at the cursor', async () => {
  const file = await openFile(await lease())
  file.run(selecting('due', 3))
  expect(toldPlace(file.editor)).toBe('Selected, from clause 1.1(a):\ndue')
  // With no letters selected, the whole clause is told instead of the word.
  file.run(selecting('due', 0))
  expect(toldPlace(file.editor)).toBe('The cursor stands in clause 1.1(a): due on the first')
  // "Signed" has no number, so its own words name it.
  file.run(selecting('Signed', 0))
  expect(toldPlace(file.editor)).toBe('The cursor stands in the paragraph "Signed": Signed')
})

test('nothing that the user sees is missing: headers, text boxes, and all that was deleted', async () => {
  // 203 letters, well over the 60 at which other quotations are cut, since deleted words must be
  // told in full.
  const long = 'The tenant may end the lease at any time with three months’ notice. '.repeat(3).trim()
  const box =
    '<w:p><w:r><mc:AlternateContent><mc:Choice Requires="wps"><w:drawing><wp:inline><wp:extent cx="900000" cy="900000"/><a:graphic><a:graphicData><wps:wsp><wps:spPr/>' +
    `<wps:txbx><w:txbxContent><w:p>${textRun('Between Ana and Rui')}</w:p></w:txbxContent></wps:txbx><wps:bodyPr/></wps:wsp></a:graphicData></a:graphic></wp:inline></w:drawing></mc:Choice></mc:AlternateContent></w:r></w:p>`
  // Both the paragraph mark and its words are deleted. Without the first, an empty line would be
  // left before "Signed".
  const { editor } = await openFile(
    await docxBytes(
      `<w:p>${textRun('Lease')}</w:p>${box}<w:p><w:pPr><w:rPr><w:del w:id="1" ${BY_ANA}/></w:rPr></w:pPr><w:del w:id="2" ${BY_ANA}><w:r><w:delText>${long}</w:delText></w:r></w:del></w:p><w:p>${textRun('Signed')}</w:p>` +
        '<w:sectPr><w:headerReference w:type="default" r:id="rId1"/></w:sectPr>',
      {
        'word/header1.xml': `<w:hdr ${NAMESPACES}><w:p>${textRun('Draft 3')}</w:p></w:hdr>`,
        'word/_rels/document.xml.rels': relationshipsXml([{ kind: 'header', target: 'header1.xml' }]),
      },
    ),
  )
  const told = toldText(editor)
  expect(told).toContain('Headers and footers:\nDraft 3')
  expect(told).toContain('[Text box, which only the user can change: Between Ana and Rui]')
  // The deleted paragraph has no words left to cite, so its place is given by the last paragraph
  // before it that has some.
  expect(told).toContain(`- Ana Reis, 2026-03-02, after the paragraph "Lease": deleted "${long}"`)
  // A playbook must not find what is no longer agreed.
  expect(agreedText(editor)).toMatch(/^Lease\n[^\n]+Ana and Rui\]\nSigned\n\nHeaders and footers:\nDraft 3$/)
})
