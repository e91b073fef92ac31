import { Slice, type Node } from 'prosemirror-model'
import { NodeSelection, TextSelection, EditorState, type Command } from 'prosemirror-state'
import { expect, test } from 'vitest'
import { TOTAL_PAGES_MARK } from '../../../common'
import { parseDocx } from '../../../main/docx'
import { loadDocxZip } from '../../../main/docx/package'
import { after } from '../../../test/fakes/docs-document'
import { docxBytes } from '../../../test/fakes/docx'
import { headerChoices, insertPageNumber, setReference } from '../editing/headers'
import { copiedText, plainText } from '../editing/clipboard/copied-text'
import { addStory, insertNote, noteCopies } from '../editing/notes'
import { newParagraph } from '../editing/input/keys'
import { changeParagraphs } from '../editing/paragraph-format'
import { insertPicture } from '../editing/pictures'
import { insertTable } from '../editing/tables'
import { setDrawing } from '../editing/drawings'
import { setTextFormat } from '../editing/text-format'
import { settleChanges } from '../editing/tracking/settle-changes'
import { recorded } from '../editing/tracking/tracked-changes'
import { savedBytes } from '../engine/saved-document'
import { shownDocument } from '../engine/shown-document'
import { noteNumbers } from '../layout/numbers/note-numbers'
import { documentLook } from '../look/document-look'
import { readDocument } from './read-document'
import { documentSchema } from './schema'
import { savedDocument } from './write-document'

const R = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships'
const t = (text: string, rPr = ''): string => `<w:r>${rPr && `<w:rPr>${rPr}</w:rPr>`}<w:t xml:space="preserve">${text}</w:t></w:r>`
const p = (content: string): string => `<w:p>${content}</w:p>`
const mark = (kind: string): string => `<w:r><w:fldChar w:fldCharType="${kind}"/></w:r>`
const field = (name: string, result: string): string =>
  `${mark('begin')}<w:r><w:instrText xml:space="preserve"> ${name} </w:instrText></w:r>${mark('separate')}${result}${mark('end')}`
const reference = (id: number): string => `<w:r><w:footnoteReference w:id="${id}"/></w:r>`
const NUMBER = '<w:r><w:rPr><w:rStyle w:val="N"/></w:rPr><w:footnoteRef/></w:r>'
const note = (id: number, text: string): string => `<w:footnote w:id="${id}">${p(NUMBER + t(` ${text}`))}</w:footnote>`
const LOGO =
  '<w:r><w:drawing><wp:anchor xmlns:wp="WP"><wp:extent cx="9525" cy="9525"/><a:blip xmlns:a="A" r:embed="rId1"/></wp:anchor></w:drawing></w:r>'
const PNG = 'iVBORw0KGgo='

interface Files {
  body?: string
  header?: string
  notes?: string
}

/** The parts of the saved package, without what no test changes. */
async function saved({ body = p(t('body')), header, notes }: Files, ...commands: Command[]): Promise<(path: string) => Promise<string>> {
  const relationship = (id: string, type: string): string => `<Relationship Id="${id}" Type="${R}/${type}" Target="${type}.xml"/>`
  const named = header === undefined ? '' : '<w:headerReference w:type="default" r:id="rId8"/>'
  const bytes = await docxBytes(`${body}<w:sectPr>${named}</w:sectPr>`, {
    'word/_rels/document.xml.rels': `<Relationships>${header === undefined ? '' : relationship('rId8', 'header')}${notes === undefined ? '' : relationship('rId9', 'footnotes')}</Relationships>`,
    ...(header !== undefined && { 'word/header.xml': `<w:hdr xmlns:w="W" xmlns:r="R">${header}</w:hdr>` }),
    ...(header?.includes('rId1') && {
      'word/_rels/header.xml.rels': `<Relationships><Relationship Id="rId1" Type="${R}/image" Target="media/logo.png"/></Relationships>`,
      'word/media/logo.png': 'PNG',
    }),
    ...(notes !== undefined && { 'word/footnotes.xml': `<w:footnotes xmlns:w="W">${notes}</w:footnotes>` }),
  })
  const file = await parseDocx(bytes)
  const shown = structuredClone(shownDocument(file))
  const draw = (): HTMLElement => document.createElement('div')
  const schema = documentSchema(
    documentLook(shown, () => 1.2),
    { block: draw, piece: draw },
  )
  const { doc, originals } = readDocument(shown, schema)
  const state = after(EditorState.create({ doc, plugins: [noteCopies(shown)] }), ...commands)
  state.doc.check()
  const lists = { ofStyle: () => undefined, editsFor: () => undefined }
  const zip = await loadDocxZip(
    await savedBytes(file, structuredClone(savedDocument(state.doc, { originals, lists, comments: shown.comments }))),
  )
  return async path => (await zip.text(path)) ?? ''
}

/** The cursor before these words. */
function at(words: string): Command {
  return ({ doc, tr }, dispatch) => {
    let place = -1
    doc.descendants((node, start) => {
      if (node.isText && node.text!.includes(words)) place = start + node.text!.indexOf(words)
    })
    dispatch!(tr.setSelection(TextSelection.create(doc, place, place + words.length)))
    return true
  }
}

const type =
  (text: string): Command =>
  (state, dispatch) => {
    dispatch!(state.tr.insertText(text))
    return true
  }

const inner = (part: string): string => part.replace(/^.*?<w:(?:hdr|ftr|footnotes)[^>]*>|<\/w:(?:hdr|ftr|footnotes)>$/gs, '')

test('a page number that a header writes in its own way goes on doing so when the words beside it change', async () => {
  const header = (words: string, result: string): string => p(t(words) + field('PAGE \\* ROMAN', t(result)))
  const part = await saved({ header: header('Page ', 'IV') }, at('Page'), type('Sheet'))
  expect(await part('word/header.xml')).toContain(header('Sheet ', '1'))
})

test('a header keeps its logo, its table and all fields when a word in it changes', async () => {
  const table = `<w:tbl><w:tblGrid><w:gridCol w:w="9"/></w:tblGrid><w:tr><w:tc>${p(t('cell'))}</w:tc></w:tr></w:tbl>`
  // All runs of a field look alike, since each reader takes its look from another of them.
  const page = field('PAGE', t('1', '<w:b/>')).replace(/<w:r>(?=<w:(?:fldChar|instrText))/g, '<w:r><w:rPr><w:b/></w:rPr>')
  const rows: [header: string, commands: Command[], expected: string][] = [
    [table + p(LOGO + t('Draft 4')), [at('4'), type('5')], table + p(LOGO + t('Draft 5'))],
    [p(t('Page ') + page), [at('Page'), type('p.')], p(t('p. ') + page)],
    [p(t('See ') + field('STYLEREF "Title"', t('Lease'))), [at('See'), type('On')], p(t('On ') + field('STYLEREF "Title"', t('Lease')))],
    [table + p(t('x')), [at('cell'), type('room')], table.replace('cell', 'room') + p(t('x'))],
    [
      p(t('Page x')),
      [at('x'), insertPageNumber(TOTAL_PAGES_MARK)],
      p(t('Page ') + field('NUMPAGES', '<w:r><w:t xml:space="preserve">1</w:t></w:r>')),
    ],
  ]
  for (const [header, commands, expected] of rows) {
    const part = await saved({ header }, ...commands)
    expect(inner(await part('word/header.xml'))).toBe(expected)
  }
})

test('pictures bring their files along, into headers and out of them', async () => {
  const part = await saved(
    { header: p(t('Logo')) },
    at('Logo'),
    insertPicture({ url: `data:image/png;base64,${PNG}`, width: 4, height: 4 }),
  )
  expect(await part('word/header.xml')).toMatch(/r:embed="rId1"/)
  expect(await part('word/_rels/header.xml.rels')).toMatch(/Id="rId1"[^>]*Target="media\/qelmar1.png"/)
  expect(await part('word/_rels/document.xml.rels')).not.toContain('qelmar')

  const toText: Command = ({ doc, tr }, dispatch) => {
    let logo: Node | undefined
    doc.descendants(node => {
      if (node.attrs.fields?.image) logo = node
    })
    dispatch!(tr.insert(1, logo!))
    return true
  }
  const copied = await saved({ header: p(LOGO.replaceAll('anchor', 'inline') + t('Logo')) }, toText)
  const [, id] = /r:embed="(rId\d+)"/.exec(await copied('word/document.xml'))!
  expect(await copied('word/_rels/document.xml.rels')).toMatch(new RegExp(`Id="${id}"[^>]*Target="media/qelmar1.png"`))
})

test('a picture for a cell stands in its line, in tables of the file and in new ones', async () => {
  const picture = insertPicture({ url: `data:image/png;base64,${PNG}`, width: 4, height: 3 })
  const table = `<w:tbl><w:tblPr/><w:tblGrid><w:gridCol w:w="900"/></w:tblGrid><w:tr><w:tc><w:tcPr/>${p(t('Logo: x'))}</w:tc></w:tr></w:tbl>`
  const wider: Command = (state, dispatch) => {
    state.doc.descendants((node, place) => {
      if (node.attrs.fields?.image) dispatch!(state.tr.setSelection(NodeSelection.create(state.doc, place)))
    })
    return true
  }
  const inOld = await saved({ body: table + p(t('End')) }, at('x'), picture, wider, setDrawing({ widthPx: 200 }))
  const inNew = await saved({}, at('body'), insertTable(1, 1, 9000), picture)
  for (const part of [inOld, inNew]) {
    const [, id] = /<w:tc>.*<wp:inline.*r:embed="(rId\d+)".*<\/w:tc>/s.exec(await part('word/document.xml'))!
    expect(await part('word/_rels/document.xml.rels')).toMatch(new RegExp(`Id="${id}"[^>]*Target="media/qelmar1.png"`))
  }
  expect(await inOld('word/document.xml')).toMatch(/Logo: <\/w:t><\/w:r><w:r><w:drawing>.*<wp:extent cx="1905000"/)
})

test('a picture that is put on a centred empty line stands in the middle', async () => {
  const picture = insertPicture({ url: `data:image/png;base64,${PNG}`, width: 4, height: 3 })
  const centre = changeParagraphs(({ format }) => ({ format: { ...format, align: 'center' } }))
  const part = await saved({ body: p(t('Letter')) }, at('Letter'), newParagraph, centre, picture)
  expect(await part('word/document.xml')).toMatch(/<w:p><w:pPr><w:jc w:val="center"\/><\/w:pPr><w:r><w:drawing>/)
})

test('a section gets the new footer that was made for its first page', async () => {
  const make: Command = (state, dispatch) => {
    const { schema, tr } = state
    addStory(tr, schema.node('story', { key: 'header:new-0' }, schema.node('paragraph', null, schema.text('Mine'))))
    setReference(tr, { kind: 'footer', type: 'first', lastBlockIndex: 1, story: 'header:new-0' })
    dispatch!(tr.setDocAttribute('headers', { ...headerChoices(tr.doc), evenPages: true }))
    return true
  }
  const part = await saved({}, make)
  expect(inner(await part('word/footer1.xml'))).toBe(p(t('Mine')))
  const [, id] = /Id="(rId\d+)"[^>]*Target="footer1.xml"/.exec(await part('word/_rels/document.xml.rels'))!
  expect(await part('word/document.xml')).toContain(`<w:sectPr><w:footerReference w:type="first" r:id="${id}"/></w:sectPr>`)
  expect(await part('word/settings.xml')).toContain('<w:evenAndOddHeaders/>')
})

test('notes are written where they changed, also when only a format did, and go and come with their numbers', async () => {
  const body = p(t('a') + reference(2) + t('b') + reference(3) + t('c'))
  const notes = note(2, 'two') + note(3, 'three') + note(7, 'never named')
  const remove: Command = ({ tr }, dispatch) => {
    dispatch!(tr.delete(2, 3))
    return true
  }
  const copy: Command = ({ doc, tr }, dispatch) => {
    dispatch!(tr.insert(doc.firstChild!.nodeSize - 1, doc.nodeAt(2)!))
    return true
  }
  const rows: [commands: Command[], expected: string][] = [
    [[at('two'), setTextFormat({ bold: true })], notes.replace(t(' two'), t(' ') + t('two', '<w:b/><w:bCs/>'))],
    [[remove], notes.replace(note(2, 'two'), '')],
    [[copy], notes + note(8, 'two').replace('<w:rStyle w:val="N"/>', '<w:vertAlign w:val="superscript"/>')],
    [
      [copy, remove],
      notes.replace(note(2, 'two'), '') + note(8, 'two').replace('<w:rStyle w:val="N"/>', '<w:vertAlign w:val="superscript"/>'),
    ],
  ]
  for (const [commands, expected] of rows) {
    const part = await saved({ body, notes }, ...commands)
    expect(inner(await part('word/footnotes.xml'))).toBe(expected)
  }
})

test('a note whose text stands in the run of its number has it once after a change', async () => {
  const notes = `<w:footnote w:id="2">${p(NUMBER.replace('</w:r>', '<w:t> two</w:t></w:r>'))}</w:footnote>`
  const part = await saved({ body: p(t('a') + reference(2)), notes }, at('two'), type('three'))
  expect(inner(await part('word/footnotes.xml'))).toBe(
    `<w:footnote w:id="2">${p(NUMBER + t('three', '<w:rStyle w:val="N"/>'))}</w:footnote>`,
  )
})

test('endnotes are counted in Roman numbers unless the file, or their section, says otherwise', async () => {
  const notes = (...ids: number[]): string => ids.map(id => p(`<w:r><w:endnoteReference w:id="${id}"/></w:r>`)).join('')
  const rules = (...children: string[]): string => `<w:endnotePr>${children.join('')}</w:endnotePr>`
  const [letters, from5, anew] = ['<w:numFmt w:val="upperLetter"/>', '<w:numStart w:val="5"/>', '<w:numRestart w:val="eachSect"/>']
  const sections = (first: string, last: string): string =>
    `${notes(1, 2)}<w:p><w:pPr><w:sectPr>${first}</w:sectPr></w:pPr></w:p>${notes(4)}<w:sectPr>${last}</w:sectPr>`
  for (const [settings, expected, body = notes(1, 2, 4)] of [
    ['', 'i,ii,iii'],
    [rules(letters), 'A,B,C'],
    [rules(from5), 'v,vi,vii', sections('', '')],
    [rules(anew), 'i,ii,i', sections('', '')],
    [rules(letters), 'A,B,v', sections('', rules('<w:numFmt w:val="lowerRoman"/>', from5, anew))],
    ['', 'A,B,iii', sections(rules(letters), '')],
  ] as const) {
    const shown = shownDocument(await parseDocx(await docxBytes(body, { 'word/settings.xml': `<w:settings>${settings}</w:settings>` })))
    const draw = (): HTMLElement => document.createElement('div')
    const schema = documentSchema(
      documentLook(shown, () => 1.2),
      { block: draw, piece: draw },
    )
    const { doc } = readDocument(shown, schema)
    expect([...noteNumbers(doc).values()].join()).toBe(expected)
    const { slice, markers } = copiedText(new Slice(doc.content, 0, 0), EditorState.create({ doc }), () => [])
    expect(plainText(slice.content, markers).replaceAll(/\n+/g, ',')).toMatch(new RegExp(`^${expected}`))
  }
})

test('a new note takes its number from its place and goes when its number is rejected', async () => {
  const styles = new Map()
  const numbers: string[][] = []
  const count: Command = ({ doc }) => {
    numbers.push([...noteNumbers(doc)].map(pair => pair.join()))
    return true
  }
  const recordedNote: Command = (state, dispatch) =>
    insertNote('footnote', { styles })(state, tr => dispatch!(recorded(tr, state, { author: 'Ana' })))
  const files = { body: p(t('ab') + reference(2)), notes: note(2, 'two') }
  const part = await saved(files, at('b'), recordedNote, type('new'), count)
  expect(numbers).toEqual([['footnote:3,1', 'footnote:2,2']])
  expect(await part('word/document.xml')).toMatch(/<w:ins [^>]*><w:r><w:rPr>.*?<\/w:rPr><w:footnoteReference w:id="2"\/><\/w:r><\/w:ins>/)
  expect(inner(await part('word/footnotes.xml'))).toMatch(/<w:footnote w:id="2"><w:p>.*<w:footnoteRef\/>.* new/)
  const rejected = await saved(files, at('b'), recordedNote, type('new'), settleChanges(false, true))
  expect(inner(await rejected('word/footnotes.xml'))).toBe(note(2, 'two'))
})

test('a note that is gone takes its number along, since other programs open no file with a number that leads nowhere', async () => {
  const erase: Command = ({ doc, tr }, dispatch) => {
    dispatch!(tr.delete(doc.content.size - doc.lastChild!.nodeSize, doc.content.size))
    return true
  }
  const part = await saved({}, at('body'), insertNote('endnote', { styles: new Map() }), type('Words'), erase)
  expect(await part('word/document.xml')).not.toContain('endnoteReference')
})
