import { expect, test } from 'vitest'
import { parseDocx, readSections } from '../../../main/docx'
import type { Command } from 'prosemirror-state'
import { openFile } from '../../../test/fakes/docs-file'
import { insertSectionBreak } from '../editing/keys'
import { testDocument } from '../../../test/fakes/docs-document'
import { docxBytes } from '../../../test/fakes/docx'
import { savedBytes } from '../engine/saved-document'
import { nextFrame, type PageFrame } from './next-frame'
import { Sections, type SectionPart } from './sections'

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

test('a section that begins on an odd or even page leaves the one before it empty where it must', async () => {
  const { shown, state } = await testDocument()
  const { doc } = state('one')
  const part = new Sections(shown).at(doc, 0)
  const section = (index: number, startType: string, pageNumberStart?: number): SectionPart => ({
    ...part,
    index,
    section: { ...part.section, startType, ...(pageNumberStart !== undefined && { pageNumberStart }) },
  })
  const rows: [pages: SectionPart[], expected: string][] = [
    [[section(0, 'nextPage'), section(1, 'oddPage')], '1/1 3/3'],
    [[section(0, 'nextPage'), section(1, 'evenPage')], '1/1 2/2'],
    [[section(0, 'nextPage'), section(0, 'nextPage'), section(1, 'oddPage', 1), section(1, 'oddPage')], '1/1 2/2 1/3 2/4'],
    [[section(0, 'nextPage'), section(1, 'oddPage', 1)], '1/1 1/3'],
    [[section(0, 'evenPage')], '2/1'],
  ]
  for (const [pages, expected] of rows) {
    let frame: PageFrame | undefined
    expect(pages.map(one => `${(frame = nextFrame(frame, one)).number}/${frame.sheet}`).join(' ')).toBe(expected)
  }
})

test('a section that goes on below another leaves room for the notes of both', async () => {
  const { shown, state } = await testDocument()
  const part = new Sections(shown).at(state('one').doc, 0)
  const first = nextFrame(undefined, part)
  const below = (textPx: number): PageFrame =>
    nextFrame(first, { ...part, index: 1, goesOn: true }, { beginsPage: false, textPx, usedPx: 300, notesPx: 100 })
  expect(below(900)).toMatchObject({ isNewPage: false, topPx: 300, notesPx: 100 })
  expect(below(410)).toMatchObject({ isNewPage: true, topPx: 0, notesPx: 0 })
})

test('a section break keeps the pages before it as they are, also when those behind it change', async () => {
  const t = (text: string): string => `<w:p><w:r><w:t>${text}</w:t></w:r></w:p>`
  const file = await openFile(await docxBytes(`${t('one')}${t('two')}<w:sectPr><w:pgSz w:w="12000" w:h="15000"/><w:titlePg/></w:sectPr>`))
  const { settings } = readSections(await parseDocx(await file.save()))[0]!
  const turn: Command = ({ tr }, dispatch) => {
    dispatch?.(tr.setDocAttribute('page', { ...settings, pageWidth: 15_000, pageHeight: 12_000 }))
    return true
  }
  file.run(insertSectionBreak(settings), turn)
  const sections = new Sections(file.editor.shown)
  expect([0, 1, 2].map(block => sections.at(file.state.doc, block).box.width)).toEqual([800, 1000, 1000])

  const saved = readSections(await parseDocx(await file.save()))
  expect(saved).toMatchObject([
    { titlePg: true, lastBlockIndex: 0, settings: { pageWidth: 12_000 } },
    { titlePg: true, settings: { pageWidth: 15_000 } },
  ])
})
