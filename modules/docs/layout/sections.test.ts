import { expect, test } from 'vitest'
import { PAGE_MARK } from '../../../common'
import { parseDocx, readSections, type DocSection, type SectionEdit } from '../../../main/docx'
import { TextSelection, type Command, type Transaction } from 'prosemirror-state'
import { openFile, type OpenedFile } from '../../../test/fakes/docs-file'
import { numberPages, setEvenPages, setReference } from '../editing/headers'
import { insertSectionBreak, sectionEnds, setFirstPage, setOwnHeaders, setSection } from '../editing/sections'
import { testDocument } from '../../../test/fakes/docs-document'
import { docxBytes } from '../../../test/fakes/docx'
import { settleChanges } from '../editing/tracking/settle-changes'
import { recorded } from '../editing/tracking/tracked-changes'
import { bodyOf, storyOf } from '../model/stories'
import { nextFrame, type PageFrame } from './next-frame'
import { Sections, type SectionPart } from './sections'

const R = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships'
const t = (text: string, pPr = ''): string => `<w:p>${pPr && `<w:pPr>${pPr}</w:pPr>`}<w:r><w:t>${text}</w:t></w:r></w:p>`
const sectPr = (content: string): string => `<w:sectPr>${content}</w:sectPr>`
const SIZE = '<w:pgSz w:w="12000" w:h="15000"/>'

const set =
  (name: number, change: SectionEdit): Command =>
  ({ tr }, dispatch) => {
    setSection(tr, name, change)
    dispatch?.(tr)
    return true
  }

/** Two sections with a header, and what they show. */
async function withHeaders(body: string, watermark = ''): Promise<{ file: OpenedFile; shown: (bytes: Uint8Array) => Promise<string[]> }> {
  const relationships = ['a', 'b'].map(id => `<Relationship Id="${id}" Type="${R}/header" Target="${id}.xml"/>`)
  const header = (text: string): string => `<w:hdr xmlns:w="W" xmlns:v="V">${t(text)}${watermark}</w:hdr>`
  const parts = { 'word/a.xml': header('A'), 'word/b.xml': header('B') }
  const bytes = await docxBytes(body, {
    'word/_rels/document.xml.rels': `<Relationships>${relationships.join('')}</Relationships>`,
    ...parts,
  })
  const shown = async (saved: Uint8Array): Promise<string[]> => {
    const document = await parseDocx(saved)
    return readSections(document).map(({ headers }) => document.hfParts.get(headers.default ?? '')?.text ?? '-')
  }
  return { file: await openFile(bytes, [sectionEnds()]), shown }
}

test('what is set for pages holds for its section alone, on the screen and in the file', async () => {
  const first = `${SIZE}<w:titlePg/>`
  const file = await openFile(await docxBytes(t('one', sectPr(first)) + t('two') + t('three', sectPr(SIZE)) + t('four') + sectPr(SIZE)))
  const { settings } = readSections(await parseDocx(await file.save()))[0]!
  const boxes = (): number[] => [0, 1, 2, 3].map(block => new Sections(file.editor.shown).at(file.state.doc, block).box.width)
  file.run(
    set(0, { titlePg: false, pageNumbers: { start: 3 } }),
    set(2, { settings: { ...settings, pageWidth: 15_000, pageHeight: 12_000 } }),
  )
  expect(boxes()).toEqual([800, 1000, 1000, 800])
  const turned = SIZE.replace('12000', '15000').replace('"15000"/', '"12000"/')
  const margins = '<w:pgMar w:top="1440" w:right="1440" w:bottom="1440" w:left="1440" w:header="720" w:footer="720" w:gutter="0"/>'
  const expected = file.xml.replace(first, `${SIZE}<w:pgNumType w:start="3"/>`).split(sectPr(SIZE))
  expect((await file.reopened()).xml).toBe(`${expected[0]}${sectPr(turned + margins)}${expected.slice(1).join(sectPr(SIZE))}`)

  file.run(set(4, { startType: 'continuous' }), set(2, { settings }))
  expect(boxes()).toEqual([800, 800, 800, 800])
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

test('a section break keeps pages and headers before it as they are, also when those behind it change', async () => {
  const { file, shown } = await withHeaders(
    t('one') + t('two') + sectPr(`<w:headerReference w:type="default" r:id="a"/>${SIZE}<w:titlePg/>`),
  )
  const { settings } = file.editor.shown.sections[0]!
  const sections = new Sections(file.editor.shown)
  file.run(insertSectionBreak(sections), set(2, { settings: { ...settings, pageWidth: 15_000, pageHeight: 12_000 }, titlePg: false }))
  file.run(({ tr }, dispatch) => {
    setReference(tr, { kind: 'header', type: 'default', lastBlockIndex: 2, story: 'header:b' })
    dispatch?.(tr)
    return true
  })
  expect([0, 1, 2].map(block => sections.at(file.state.doc, block).box.width)).toEqual([800, 1000, 1000])
  expect([0, 1].map(place => sections.headersOf(file.state.doc, 'headers', place).default)).toEqual(['header:a', 'header:b'])

  const saved = await file.save()
  expect(readSections(await parseDocx(saved))).toMatchObject([
    { titlePg: true, lastBlockIndex: 0, settings: { pageWidth: 12_000 } },
    { titlePg: false, settings: { pageWidth: 15_000 } },
  ])
  expect(await shown(saved)).toEqual(['A', 'B'])
})

test('a section ends with the mark of its last paragraph, and text that has lost it keeps its header', async () => {
  const body = t('one') + t('two', sectPr('<w:headerReference w:type="default" r:id="a"/>')) + t('three') + sectPr(SIZE)
  // Places: |one| is 1 to 4, |two| 6 to 9, |three| 11 to 16.
  const rows: [edit: (tr: Transaction) => Transaction, ends: string, headers: string[]][] = [
    [tr => tr.delete(4, 6), 'onetwo/ three', ['A', 'A']],
    [tr => tr.split(7), 'one t wo/ three', ['A', 'A']],
    [tr => tr.delete(9, 11), 'one twothree', ['A']],
    [tr => tr.delete(5, 10), 'one three', ['A']],
    [tr => tr.delete(2, 14), 'oee', ['A']],
  ]
  for (const [edit, ends, headers] of rows) {
    const { file, shown } = await withHeaders(body)
    const sections = new Sections(file.editor.shown)
    file.run(({ tr }, dispatch) => {
      dispatch?.(edit(tr))
      return true
    })
    const text = bodyOf(file.state.doc)
    expect(text.children.map(({ textContent, attrs }) => textContent + (attrs.sectionEnd === null ? '' : '/')).join(' ')).toBe(ends)
    expect(headers.map((_, place) => sections.headersOf(text, 'headers', place).default)).toEqual(headers.map(() => 'header:a'))
    const saved = await file.save()
    expect([ends, (await shown(saved))[0], readSections(await parseDocx(saved)).length]).toEqual([ends, 'A', headers.length])
  }
})

test('a section break that was tracked goes when it is rejected', async () => {
  const file = await openFile(await docxBytes(t('one') + t('two', sectPr(SIZE)) + t('three') + sectPr('')), [sectionEnds()])
  const ends = (): unknown[] => bodyOf(file.state.doc).children.map(({ attrs }) => attrs.sectionEnd)
  const tracked: Command = (state, dispatch) => {
    return insertSectionBreak(new Sections(file.editor.shown))(state, tr => dispatch?.(recorded(tr, state, { author: 'Ana' })))
  }
  const before = ends()
  file.run((state, dispatch) => {
    dispatch?.(state.tr.setSelection(TextSelection.create(state.doc, 8)))
    return true
  }, tracked)
  expect(ends()).toEqual([null, expect.any(Number), 1, null])
  file.run(settleChanges(false, true))
  expect(ends()).toEqual(before)
})

test('a section that ends with the first paragraph of the file goes on when that is joined with a new one', async () => {
  const file = await openFile(await docxBytes(t('one', sectPr(SIZE)) + t('two') + sectPr('')), [sectionEnds()])
  const edit =
    (change: (tr: Transaction) => Transaction): Command =>
    ({ tr }, dispatch) => {
      dispatch?.(change(tr))
      return true
    }
  file.run(edit(tr => tr.insert(0, tr.doc.type.schema.node('paragraph', null, tr.doc.type.schema.text('new ')))))
  file.run(edit(tr => tr.delete(5, 7)))
  expect((await file.reopened()).xml).toContain(
    `${sectPr(SIZE)}</w:pPr><w:r><w:t xml:space="preserve">new one</w:t></w:r></w:p>${t('two')}`,
  )
})

test('a section gets headers of its own, which begin as copies, and goes back to those before it', async () => {
  const body = t('one', sectPr('<w:headerReference w:type="default" r:id="a"/>')) + t('two') + sectPr(SIZE)
  const { file, shown } = await withHeaders(body)
  const sections = new Sections(file.editor.shown)
  const own = (isOwn: boolean): Command => setOwnHeaders(sections, sections.at(bodyOf(file.state.doc), 1), isOwn)
  file.run(own(true), ({ doc, tr }, dispatch) => {
    dispatch?.(tr.insertText(' too', storyOf(doc, sections.headersOf(bodyOf(doc), 'headers', 1).default!)!.at + 3))
    return true
  })
  expect(await shown(await file.save())).toEqual(['A', 'A too'])
  file.run(own(false))
  expect(sections.headersOf(bodyOf(file.state.doc), 'headers', 1)).toEqual({ default: 'header:a' })
  expect(await shown(await file.save())).toEqual(['A', 'A'])
})

test('tabs of a header lead to the end of the line on the wider pages of a section, too, once that has its own', async () => {
  const tabs = (...places: [string, number][]): string =>
    `<w:p><w:pPr><w:tabs>${places.map(([val, pos]) => `<w:tab w:val="${val}" w:pos="${pos}"/>`).join('')}</w:tabs></w:pPr></w:p>`
  const margins = '<w:pgMar w:left="1000" w:right="1000"/>'
  const body = t('one', sectPr('<w:headerReference w:type="default" r:id="a"/>')) + t('two') + sectPr(SIZE + margins)
  const { file } = await withHeaders(body, tabs(['center', 3000], ['right', 6000]) + tabs(['left', 3000], ['right', 6000]))
  const sections = new Sections(file.editor.shown)
  file.run(setOwnHeaders(sections, sections.at(bodyOf(file.state.doc), 1), true))
  const { node } = storyOf(file.state.doc, sections.headersOf(bodyOf(file.state.doc), 'headers', 1).default!)!
  expect(node.children.map(({ attrs }) => attrs.format.tabStops?.map(({ pos }: { pos: number }) => pos))).toEqual([
    undefined,
    [5000, 10_000],
    [3000, 6000],
  ])
})

test('pages that get headers of their own keep the watermark', async () => {
  const watermark = '<w:p><w:r><w:pict><v:shape><v:textpath string="DRAFT"/></v:shape></w:pict></w:r></w:p>'
  const { file } = await withHeaders(t('one') + sectPr('<w:headerReference w:type="default" r:id="a"/>'), watermark)
  const sections = new Sections(file.editor.shown)
  file.run(setFirstPage(sections, sections.at(file.state.doc, 0), true), setEvenPages(sections, true))
  const part = sections.at(bodyOf(file.state.doc), 0)
  const pages = [1, 2, 3].map(page => sections.watermarkOf(sections.header('headers', part, page - 1, page)))
  expect(pages).toEqual(['DRAFT', 'DRAFT', 'DRAFT'])
  const document = await parseDocx(await file.save())
  const [{ headers }] = readSections(document) as [DocSection]
  expect((['default', 'first', 'even'] as const).map(type => document.hfParts.get(headers[type]!)?.watermark)).toEqual(pages)
})

test('page numbers stand on all usual pages, below what their footers say, and on a first page of its own when they are asked for there', async () => {
  const footer = (text: string): string => `<w:ftr xmlns:w="W">${text}</w:ftr>`
  const numbered = '<w:p><w:r><w:t>p.</w:t></w:r><w:fldSimple w:instr="PAGE"><w:r><w:t>1</w:t></w:r></w:fldSimple></w:p>'
  const relationships = ['first', 'default'].map(id => `<Relationship Id="${id}" Type="${R}/footer" Target="${id}.xml"/>`)
  const references = ['first', 'default'].map(id => `<w:footerReference w:type="${id}" r:id="${id}"/>`)
  const numbers = async (page: number, usual: string): Promise<unknown[]> => {
    const bytes = await docxBytes(t('text') + sectPr(`${references.join('')}<w:titlePg/>`), {
      'word/_rels/document.xml.rels': `<Relationships>${relationships.join('')}</Relationships>`,
      'word/first.xml': footer(t('Street 12')),
      'word/default.xml': footer(usual),
    })
    const file = await openFile(bytes)
    const { shown } = file.editor
    const sections = new Sections(shown)
    const part = sections.at(bodyOf(file.state.doc), 0)
    file.run(numberPages(`- ${PAGE_MARK} -`, { part, pageOfSection: page - 1, number: page }, sections, shown))
    const saved = await parseDocx(await file.save())
    const [{ footers }] = readSections(saved) as [DocSection]
    return (['first', 'default'] as const).map(type =>
      saved.stories
        .get(`header:${footers[type]!}`)!
        .map(block => ('runs' in block ? block.runs.map(run => run.text.replace(PAGE_MARK, '#')).join('') : ''))
        .join('\n'),
    )
  }
  expect(await numbers(1, '<w:p/>')).toEqual(['Street 12\n- # -', '- # -'])
  expect(await numbers(1, numbered)).toEqual(['Street 12\n- # -', 'p.#'])
  expect(await numbers(2, t('Firm'))).toEqual(['Street 12', 'Firm\n- # -'])
})
