import { expect, test } from 'vitest'
import { parseDocx, readSections } from '../../../main/docx'
import { testDocument } from '../../../test/fakes/docs-document'
import { docxBytes } from '../../../test/fakes/docx'
import { savedBytes } from '../engine/saved-document'
import { Sections } from './sections'

test('the page that was set is that of the last section, on the screen and in the file', async () => {
  const { shown, state } = await testDocument()
  const page = { ...shown.sections[0]!.settings, pageWidth: 7500, pageHeight: 15_000, marginLeft: 1500 }
  const sections = new Sections(shown)
  const { doc } = state('one')
  const old = sections.at(doc, 0).box
  expect(sections.at(state('one').tr.setDocAttribute('page', page).doc, 0).box).toMatchObject({ width: 500, height: 1000, left: 100 })
  expect(sections.at(doc, 0).box).toEqual(old)

  const file = await parseDocx(await docxBytes('<w:p/><w:sectPr><w:titlePg/></w:sectPr>'))
  const saved = await parseDocx(await savedBytes(file, { blocks: [{ kind: 'kept', source: '0' }], section: page }))
  expect(readSections(saved)).toMatchObject([{ titlePg: true, settings: { pageWidth: 7500, marginLeft: 1500 } }])
})
