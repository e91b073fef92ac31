import { history, undo } from 'prosemirror-history'
import { NodeSelection, TextSelection, type Command, type EditorState } from 'prosemirror-state'
import { deleteRow, mergeCells, CellSelection } from 'prosemirror-tables'
import { expect, test } from 'vitest'
import { buildAnchoredTextboxParagraphXml, parseDocx } from '../../../main/docx'
import { loadDocxZip } from '../../../main/docx/package'
import { after } from '../../../test/fakes/docs-document'
import { openFile, type OpenedFile } from '../../../test/fakes/docs-file'
import { docxBytes } from '../../../test/fakes/docx'
import { EditorState as State } from 'prosemirror-state'
import { addComment, deleteComment } from '../editing/comments'
import { setDrawing } from '../editing/drawings'
import { newParagraph } from '../editing/input/keys'
import { sectionEnds } from '../editing/sections'
import { setLink } from '../editing/links'
import { setParagraphFormat, setStyle } from '../editing/paragraph-format'
import { addRow, addTableColumn, insertTable, setCellLines, setCellPlace, setRows } from '../editing/tables'
import { setTextFormat } from '../editing/text-format'
import { settleChanges, settled } from '../editing/tracking/settle-changes'
import { recorded } from '../editing/tracking/tracked-changes'
import { anchoredInkRunXml } from '../../../main/office-graphics/ink'
import { savedBytes } from '../engine/saved-document'
import { shownDocument } from '../engine/shown-document'
import { documentLook } from '../look/document-look'
import { commentIdsOf } from './comment-ranges'
import { readDocument } from './read-document'
import { documentSchema } from './schema'
import { savedDocument } from './write-document'

const t = (text: string): string => `<w:r><w:t xml:space="preserve">${text}</w:t></w:r>`
const p = (text: string, pPr = ''): string => `<w:p>${pPr && `<w:pPr>${pPr}</w:pPr>`}${text && t(text)}</w:p>`
const cell = (content: string, tcPr = ''): string => `<w:tc><w:tcPr><w:tcW w:w="100" w:type="dxa"/>${tcPr}</w:tcPr>${content}</w:tc>`
const row = (...cells: string[]): string => `<w:tr>${cells.join('')}</w:tr>`
const table = (...rows: string[]): string =>
  `<w:tbl><w:tblPr><w:x/></w:tblPr><w:tblGrid><w:gridCol w:w="100"/><w:gridCol w:w="100"/></w:tblGrid>${rows.join('')}</w:tbl>`
const control = (content: string): string => `<w:sdt><w:sdtPr><w:tag w:val="x"/></w:sdtPr><w:sdtContent>${content}</w:sdtContent></w:sdt>`

const mark = (kind: string): string => `<w:r><w:fldChar w:fldCharType="${kind}"/></w:r>`
const field = (instruction: string, result: string): string =>
  `${mark('begin')}<w:r><w:instrText>${instruction}</w:instrText></w:r>${mark('separate')}${result}${mark('end')}`
const CLAUSE = { numId: '3', ilvl: 1 }

/** The body after the commands; the cursor begins before the text "@", which stays. */
async function edited(body: string, ...commands: Command[]): Promise<string> {
  const file = await parseDocx(await docxBytes(body))
  const shown = structuredClone(shownDocument(file))
  const draw = (): HTMLElement => document.createElement('div')
  const schema = documentSchema(
    documentLook(shown, () => 1.2),
    { block: draw, piece: draw },
  )
  const { doc, originals } = readDocument(shown, schema)
  const state = after(State.create({ doc, plugins: [sectionEnds()] }), select('@'), ...commands)
  state.doc.check()
  const lists = { ofStyle: (styleId: string | null) => (styleId === 'Clause' ? CLAUSE : undefined), editsFor: () => undefined }
  const saved = await parseDocx(
    await savedBytes(file, structuredClone(savedDocument(state.doc, { originals, lists, comments: shown.comments }))),
  )
  return saved.blocks.map(block => block.originalXml).join('')
}

function select(text: string): Command {
  return (state, dispatch) => {
    dispatch!(state.tr.setSelection(TextSelection.create(state.doc, placeOf(state, text))))
    return true
  }
}

function placeOf({ doc }: EditorState, text: string): number {
  let place = 1
  doc.descendants((node, at) => {
    if (node.isText && node.text!.includes(text)) place = at + node.text!.indexOf(text)
  })
  return place
}

const type =
  (text: string): Command =>
  (state, dispatch) => {
    dispatch!(state.tr.insertText(text))
    return true
  }

test('an edited paragraph keeps what the editor does not know', async () => {
  const known = '<w:pStyle w:val="S"/><w:keepNext/>'
  const section = '<w:sectPr><w:pgSz w:w="5000" w:h="5000"/></w:sectPr>'
  const rows: [body: string, commands: Command[], expected: string][] = [
    [p('a') + p('b @', known), [type('c ')], p('a') + p('b c @', known)],
    [p('@', known), [setParagraphFormat({ align: 'center' })], p('@', `${known}<w:jc w:val="center"/>`)],
    // Only the last piece ends the section.
    [p('a@', known + section) + p('b'), [newParagraph], p('a', known) + p('@', known + section) + p('b')],
    // A style brings its list, and only what differs from it is written.
    [p('@', '<w:keepNext/>'), [setStyle('Clause', CLAUSE)], p('@', '<w:pStyle w:val="Clause"/><w:keepNext/>')],
    [`<w:p>${t('@')}${control(t('b'))}</w:p>`, [type('a')], `<w:p>${t('a@')}${control(t('b'))}</w:p>`],
    // Fields that nobody knows are pieces of the text.
    [
      `<w:p>${t('@')}${field('MERGEFIELD x', t('«x»'))}${t('b')}</w:p>`,
      [type('a')],
      `<w:p>${t('a@')}${field('MERGEFIELD x', t('«x»'))}${t('b')}</w:p>`,
    ],
    // Changes stand inside links and simple fields, and stay there.
    [
      `<w:p>${t('@')}<w:fldSimple w:instr="PAGE"><w:ins w:id="1" w:author="A">${t('1')}</w:ins></w:fldSimple></w:p>`,
      [type('a')],
      `<w:p>${t('a@')}<w:fldSimple w:instr="PAGE"><w:ins w:id="1" w:author="A">${t('1')}</w:ins></w:fldSimple></w:p>`,
    ],
    [
      `<w:p>${t('@')}<w:hyperlink w:anchor="m" w:history="1" w:tgtFrame="_blank"><w:ins w:id="1" w:author="A">${t('1')}</w:ins>${t('2')}</w:hyperlink></w:p>`,
      [type('a')],
      `<w:p>${t('a@')}<w:hyperlink w:anchor="m" w:history="1" w:tgtFrame="_blank"><w:ins w:id="1" w:author="A">${t('1')}</w:ins>${t('2')}</w:hyperlink></w:p>`,
    ],
    // What was inserted under change tracking stays so.
    [
      `<w:p><w:pPr><w:rPr><w:ins w:id="1" w:author="A"/></w:rPr></w:pPr><w:ins w:id="2" w:author="A">${t('a @')}</w:ins></w:p>`,
      [type('b ')],
      `<w:p><w:pPr><w:rPr><w:ins w:id="1" w:author="A"/></w:rPr></w:pPr><w:ins w:id="2" w:author="A">${t('a b @')}</w:ins></w:p>`,
    ],
  ]
  for (const [body, commands, expected] of rows) expect(withoutIds(await edited(body, ...commands))).toBe(withoutIds(expected))
})

test('a block that the page only shows is recorded as deleted, and comes back when that is rejected', async () => {
  const equation = '<w:p><m:oMathPara><m:oMath><m:r><m:t>x</m:t></m:r></m:oMath></m:oMathPara></w:p>'
  const remove: Command = (state, dispatch) => {
    dispatch!(recorded(state.tr.delete(0, state.doc.firstChild!.nodeSize), state, { author: 'Ana' }))
    return true
  }
  const deleted = await edited(equation + p('@'), remove)
  expect(deleted).toMatch(/^<w:p><w:pPr><w:rPr><w:del [^>]*w:author="Ana"\/><\/w:rPr><\/w:pPr><w:del [^>]*><m:oMathPara>/)
  expect(await edited(deleted, settleChanges(true, true))).toBe(p('@'))
  const rejected = await edited(deleted, selectFirst, settleChanges(false))
  expect(rejected).toContain('<m:oMathPara>')
  expect(rejected).not.toContain('<w:del')
})

const selectFirst: Command = (state, dispatch) => {
  dispatch!(state.tr.setSelection(NodeSelection.create(state.doc, 0)))
  return true
}

test('a row that was deleted under change tracking is still there, and says so', async () => {
  const remove: Command = (state, dispatch) => {
    const { nodeSize } = state.doc.firstChild!.firstChild!
    dispatch!(recorded(state.tr.delete(1, 1 + nodeSize), state, { author: 'Ana' }))
    return true
  }
  const xml = await edited(table(row(cell(p('a'))), row(cell(p('b')))) + p('@'), remove)
  expect(xml.match(/<w:trPr>.*?<\/w:trPr>/g)).toEqual([expect.stringMatching(/^<w:trPr><w:del [^<>]*w:author="Ana"\/><\/w:trPr>$/)])
  expect(xml.match(/<w:tr>/g)).toHaveLength(2)
})

test('a table that was inserted under change tracking can be decided, and typed in, after it was opened again', async () => {
  const who = 'w:id="1" w:author="Ana"'
  const paragraph = (text: string): string => `<w:p><w:pPr><w:rPr><w:ins ${who}/></w:rPr></w:pPr><w:ins ${who}>${t(text)}</w:ins></w:p>`
  const insertedRow = (...cells: string[]): string =>
    `<w:tr><w:trPr><w:ins ${who}/></w:trPr>${cells.map(text => cell(paragraph(text))).join('')}</w:tr>`
  const body = `${p('Prices')}${table(insertedRow('Item', 'Price'), insertedRow('@', '12'))}${p('Signed')}`
  const first: Command = (state, dispatch) => {
    dispatch!(settled(state, true, [[7, placeOf(state, '12') + 5]])!)
    return true
  }
  const accepted = await edited(body, first)
  expect([accepted.match(/<w:tc>/g)?.length, accepted.includes('<w:ins')]).toEqual([4, false])
  const typed = await edited(body, type('Steel'))
  expect(typed.match(/<w:ins /g)).toHaveLength(body.match(/<w:ins /g)!.length)
})

test('tables change only where they were edited', async () => {
  const [a, b, c, d] = [cell(p('a')), cell(p('b')), cell(p('c')), cell(p('@'), '<w:noWrap/>')] as const
  const header = `<w:tr><w:trPr><w:cantSplit/></w:trPr>${a}${b}</w:tr>`
  const rows: [body: string, commands: Command[], expected: string][] = [
    [table(header, row(c, d)), [type('x')], table(header, row(c, cell(p('x@'), '<w:noWrap/>')))],
    [table(header, row(c, d)), [addRow('after')], table(header, row(c, d), row(cell(p('')), cell(p(''), '<w:noWrap/>')))],
    [table(header, row(c, d)), [deleteRow], table(header)],
    [table(header, control(row(c, d))), [type('x')], table(header, control(row(c, cell(p('x@'), '<w:noWrap/>'))))],
    [table(row(cell(`<w:p>${t('@')}${control(t('b'))}</w:p>`))), [type('x')], table(row(cell(`<w:p>${t('x@')}${control(t('b'))}</w:p>`)))],
    [
      table(row(cell(`<w:p>${t('@')}${field('MERGEFIELD x', t('«x»'))}</w:p>`))),
      [type('x')],
      table(row(cell(`<w:p>${t('x@')}${field('MERGEFIELD x', t('«x»'))}</w:p>`))),
    ],
    // A table inside a cell.
    [
      table(row(a, cell(table(row(c, d)) + p('e')))),
      [type('x')],
      table(row(a, cell(table(row(c, cell(p('x@'), '<w:noWrap/>'))) + p('e')))),
    ],
  ]
  for (const [body, commands, expected] of rows) expect(await edited(body + p('z'), ...commands)).toBe(expected + p('z'))
})

test('in a table, text beside equations, charts and shapes can be edited, and these stay as they are', async () => {
  const drawing = (content: string): string =>
    `<w:r><w:drawing><wp:inline><wp:extent cx="9" cy="9"/>${content}</wp:inline></w:drawing></w:r>`
  const equation = '<m:oMath><m:r><m:t>x</m:t></m:r></m:oMath>'
  const shape = (frame: string): string =>
    drawing(`<wps:wsp><wps:txbx><w:txbxContent>${p('boxed')}</w:txbxContent></wps:txbx></wps:wsp>`).replaceAll('wp:inline', `wp:${frame}`)
  const older = `<mc:Fallback><w:pict><v:rect><v:textbox><w:txbxContent>${p('boxed')}</w:txbxContent></v:textbox></v:rect></w:pict></mc:Fallback>`
  for (const piece of [
    equation,
    control(equation),
    `<m:oMathPara>${equation}</m:oMathPara>`,
    drawing('<a:graphic><a:graphicData><c:chart r:id="rId5"/></a:graphicData></a:graphic>'),
    drawing('<a:graphic><a:graphicData><pic:pic><a:blip r:link="rId5"/></pic:pic></a:graphicData></a:graphic>'),
    shape('anchor'),
    `<w:r><mc:AlternateContent><mc:Choice Requires="wps">${shape('anchor').slice(5, -6)}</mc:Choice>${older}</mc:AlternateContent></w:r>`,
    `<w:r><w:pict><v:rect style="width:9pt;height:9pt" fillcolor="#a0a0a0"/></w:pict></w:r>`,
  ]) {
    const content = (text: string): string => table(row(cell(`<w:p>${t(text)}${piece}</w:p>`)))
    expect(await edited(content('@'), type('Our '))).toBe(content('Our @'))
  }
})

test('text between drawings can be edited, and they stay as they are', async () => {
  const box = (text: string): string =>
    `<w:r><w:drawing><wp:inline><wp:extent cx="9525" cy="9525"/><wps:wsp><wps:txbx><w:txbxContent>${p(text)}</w:txbxContent></wps:txbx></wps:wsp></wp:inline></w:drawing></w:r>`
  const older = '<w:r><w:pict><v:rect style="width:9pt;height:9pt" fillcolor="#a0a0a0"/></w:pict></w:r>'
  const body = (text: string): string => `<w:p>${box('one')}${t(text)}${box('two')}${older}${t('z')}</w:p>`
  expect(await edited(body('@'), type('x'))).toBe(body('x@'))
  const floating = box('three').replaceAll('wp:inline', 'wp:anchor')
  expect(await edited(`<w:p>${t('@')}${floating}${t('z')}</w:p>`, type('x'))).toBe(`<w:p>${t('x@')}${floating}${t('z')}</w:p>`)
})

test('what is drawn by hand stays with its paragraph when all words there are written anew', async () => {
  const ink = anchoredInkRunXml({ widthPx: 9, heightPx: 9, offsetXPx: 0, offsetYPx: 0 }, 'rId1', 7)
  const rewrite: Command = (state, dispatch) => {
    const { $from } = state.selection
    dispatch!(state.tr.insertText('new', $from.start(), $from.end()))
    return true
  }
  expect(await edited(`<w:p>${t('old @')}${ink}</w:p>`, rewrite)).toBe(`<w:p>${t('new')}${ink}</w:p>`)
  // Only the first of two halves has it.
  expect(await edited(`<w:p>${t('a@b')}${ink}</w:p>`, newParagraph)).toBe(`<w:p>${t('a')}${ink}</w:p>${p('@b')}`)
})

test('a new table stands where it was put, and what is added to it looks like its neighbours', async () => {
  const xml = await edited(
    p('@'),
    insertTable(1, 1, 3000, 720),
    setParagraphFormat({ align: 'right' }),
    addRow('after'),
    addTableColumn('after'),
  )
  expect(xml).toMatch(/<w:tblW w:w="2280" w:type="dxa"\/>.*<w:tblInd w:w="828" w:type="dxa"\/>/)
  expect(xml.match(/<w:tc>/g)).toHaveLength(4)
  expect(xml.match(/<w:jc w:val="right"\/>/g)).toHaveLength(4)
})

test('cells keep what only the file knows when their columns change', async () => {
  const bookmark = '<w:bookmarkStart w:id="7" w:name="rent" w:colFirst="0" w:colLast="0"/>'
  const filled = (width: number): string =>
    table(
      row(cell(control(p('a') + p('b'))), control(cell(p('c')))),
      row(cell(`<w:p w:x="1">${bookmark}${t('@')}</w:p>`), cell(`<w:p>${t('d')}<w:bookmarkEnd w:id="7"/></w:p>`)),
    ).replaceAll('w:w="100"', `w:w="${width}"`)
  const widen: Command = (state, dispatch) => {
    dispatch!(state.tr.setNodeAttribute(0, 'columns', [120, 120]))
    return true
  }
  expect(await edited(filled(100) + p('z'), widen)).toBe(filled(120) + p('z'))
})

test('columns and merged cells are written as the format wants them', async () => {
  const widths = (xml: string): string[] => Array.from(xml.matchAll(/<w:(?:gridCol|tcW) w:w="(\d+)"/g), ([, width]) => width!)
  const body = table(row(cell(p('@')), cell(p('b'))), row(cell(p('c')), cell(p('d'))))
  expect(widths(await edited(body, addTableColumn('after')))).toEqual(['67', '67', '67', '67', '67', '67', '67', '67', '67'])

  const mergeFirstColumn: Command = (state, dispatch) => {
    const [first, below] = ['@', 'c'].map(text => state.doc.resolve(placeOf(state, text)).before(-1))
    return mergeCells(state.apply(state.tr.setSelection(CellSelection.create(state.doc, first!, below))), dispatch)
  }
  const merged = await edited(body, mergeFirstColumn)
  const { blocks } = await parseDocx(await docxBytes(merged))
  const cells =
    blocks[0]!.type === 'table' ? blocks[0]!.table!.rows.map(cells_ => cells_.map(({ vMerge, paras }) => [vMerge, paras.join()])) : []
  expect(cells).toEqual([
    [
      ['restart', '@,c'],
      [undefined, 'b'],
    ],
    [
      ['continue', ''],
      [undefined, 'd'],
    ],
  ])
})

test('a content control stays around what is left of its paragraphs, and around what they are split into', async () => {
  const remove =
    (count: number): Command =>
    (state, dispatch) => {
      dispatch!(
        state.tr.delete(
          0,
          state.doc.children.slice(0, count).reduce((size, node) => size + node.nodeSize, 0),
        ),
      )
      return true
    }
  const body = control(p('a') + p('b') + p('c')) + p('@')
  expect(await edited(body, type('x'))).toBe(control(p('a') + p('b') + p('c')) + p('x@'))
  expect(await edited(body, remove(1))).toBe(control(p('b') + p('c')) + p('@'))
  expect(await edited(body, remove(3))).toBe(p('@'))
  for (const [before, after] of [
    [p('a@b'), p('a') + p('@b')],
    [p('a@b') + p('c'), p('a') + p('@b') + p('c')],
    [p('a') + p('b@c'), p('a') + p('b') + p('@c')],
    [p('a') + p('@'), p('a') + '<w:p></w:p>' + p('@')],
  ] as const) {
    expect(await edited(control(before), newParagraph)).toBe(control(after))
  }
})

test('other programs show the words that somebody has written into a bound content control, wherever it stands', async () => {
  const bound = (content: string, binding: string): string =>
    `<w:sdt>\n<w:sdtPr><w:tag w:val="x"/>${binding}<w:text/></w:sdtPr>\n<w:sdtContent>\n${content}</w:sdtContent></w:sdt>`
  const repeated = (content: string): string =>
    `<w:sdt><w:sdtPr><w15:dataBinding w:xpath="/r"/><w15:repeatingSection/></w:sdtPr><w:sdtContent>${content}</w:sdtContent></w:sdt>`
  const bodies = [
    (text: string, binding: string): string => bound(p(text), binding),
    (text: string, binding: string): string => repeated(table(repeated(row(cell(p('a')), bound(cell(p(text)), binding))))),
    (text: string, binding: string): string => table(row(cell(bound(p(text), binding) + p('')), cell(p('b')))),
  ]
  const BINDING = '<w:dataBinding w:xpath="/a"/>'
  for (const body of bodies) {
    expect(await edited(body('@', BINDING) + p('end'), type('x'))).toBe(body('x@', '') + p('end'))
    // In another look the words are still those of the data.
    expect(await edited(body('@', BINDING) + p('end'), setParagraphFormat({ align: 'center' }))).toContain(BINDING)
  }
})

test('a table that comes with margins of its own, as from another document, has them in the file', async () => {
  const withMargins: Command = ({ tr, doc }, dispatch) => {
    const model = { ...doc.firstChild!.attrs.model, cellMarTwips: { top: 60, left: 60 } }
    dispatch!(tr.setNodeMarkup(0, undefined, { ...doc.firstChild!.attrs, source: null, model }))
    return true
  }
  const margins = '<w:tblCellMar><w:top w:w="60" w:type="dxa"/><w:left w:w="60" w:type="dxa"/></w:tblCellMar>'
  expect(await edited(table(row(cell(p('@')), cell(p('b')))), withMargins)).toContain(margins)
})

test('a link in a table needs no relationship', async () => {
  const body = await edited(table(row(cell(p('@')), cell(p('b')))), setLink('https://a.example/'))
  const { blocks } = await parseDocx(await docxBytes(body))
  const [first] = blocks
  expect(first?.type === 'table' && first.table!.rows[0]![0]!.richParas![0]!.runs).toMatchObject([
    { text: 'https://a.example/', link: { href: 'https://a.example/' } },
    { text: '@' },
  ])
})

test('a comment over several cells lies on all of their words, and stays so when one of them changes', async () => {
  const [start, end] = ['<w:commentRangeStart w:id="0"/>', '<w:commentRangeEnd w:id="0"/><w:r><w:commentReference w:id="0"/></w:r>']
  const cells = [start + t('one'), t('two'), t('three') + end].map(content => cell(`<w:p>${content}</w:p>`))
  const file = await openFile(await docxBytes(table(row(...cells)) + p('End')))
  const commented = ({ state }: OpenedFile): string[] => {
    const words: string[] = []
    state.doc.descendants(node => {
      if (commentIdsOf(node).length > 0) words.push(node.text!)
    })
    return words
  }
  expect(commented(file)).toEqual(['one', 'two', 'three'])
  for (const word of ['one', 'three']) {
    file.run(({ doc, tr }, dispatch) => {
      doc.descendants((node, at) => {
        if (node.text === word) dispatch!(tr.insertText('!', at + 1))
      })
      return true
    })
  }
  expect(commented(await file.reopened())).toEqual(['o!ne', 'two', 't!hree'])
})

test('a comment goes on from its first paragraph to its last, whatever becomes of them', async () => {
  const start = '<w:commentRangeStart w:id="0"/>'
  const end = '<w:commentRangeEnd w:id="0"/><w:r><w:commentReference w:id="0"/></w:r>'
  const wide = `<w:p>${start}${t('a')}</w:p>${p('b @')}<w:p>${t('c')}${end}</w:p>`
  const selectAll: Command = (state, dispatch) => {
    dispatch!(state.tr.setSelection(TextSelection.create(state.doc, 1, state.doc.content.size - 1)))
    return true
  }
  const eraseParagraph =
    (index: number): Command =>
    ({ doc, tr }, dispatch) => {
      const at = doc.children.slice(0, index).reduce((size, node) => size + node.nodeSize, 0)
      dispatch!(tr.delete(at, at + doc.child(index).nodeSize))
      return true
    }
  const typeAtEnd: Command = ({ doc, tr }, dispatch) => {
    dispatch!(tr.insertText('y', doc.content.size - 1))
    return true
  }
  const eraseLetter: Command = ({ doc, tr }, dispatch) => {
    dispatch!(tr.delete(doc.content.size - 2, doc.content.size - 1))
    return true
  }
  const comments = { stored: [], author: () => ({ author: 'Ana' }) }
  const [rangeEnd, reference] = end.split(/(?<=\/>)(?=<w:r>)/) as [string, string]
  const outside = `<w:p>${t('a ')}${start}${t('b @')}</w:p>${rangeEnd}<w:p>${reference}</w:p>`
  const rows: [body: string, commands: Command[], expected: string][] = [
    [outside, [type('x')], 'a [b x@/]*/'],
    [outside, [typeAtEnd], 'a [b @/]*y/'],
    [outside.replace(/(?=<.w:p>$)/, t('z')), [eraseLetter], 'a [b @]*//'],
    [`<w:p>${t('a@ ')}${start}${t('b')}</w:p><w:p>${t('c')}${end}${t(' d')}</w:p>`, [type('x'), typeAtEnd], 'ax@ [b/c]* dy/'],
    [wide, [type('x')], '[a/b x@/c]*/'],
    [wide, [eraseParagraph(2)], '[a/b @]*/'],
    [wide, [eraseParagraph(0)], '[b @/c]*/'],
    [wide, [eraseParagraph(0), eraseParagraph(1)], '[b @]*/'],
    [`<w:p>${start}${t('a@b')}${end}</w:p>`, [newParagraph], '[a/@b]*/'],
    [p('a') + p('@'), [selectAll, addComment('why?', comments)], '[a/@]*/'],
    [p('a') + p('b @ c'), [addComment('why?', comments)], 'a/[b @ c]*/'],
    [wide, [deleteComment('0', comments)], 'a/b @/c/'],
  ]
  const shown = (xml: string): string =>
    xml
      .replaceAll(/<w:commentRangeStart[^>]*>/g, '[')
      .replaceAll(/<w:commentRangeEnd[^>]*>/g, ']')
      .replaceAll(/<w:commentReference[^>]*>/g, '*')
      .replaceAll('</w:p>', '/')
      .replaceAll(/<[^>]*>/g, '')
  for (const [body, commands, expected] of rows) expect(shown(await edited(body, ...commands))).toBe(expected)
  // What nobody touched stays as it is, and so do the places of the comment in it.
  expect(await edited(wide, type('x'))).toBe(wide.replace('@', 'x@'))
})

test('who deletes words deletes what was said of them, with the answers, until the words are there again', async () => {
  const comment = (id: string, text: string): string => `<w:comment w:id="${id}"><w:p w14:paraId="${id}">${t(text)}</w:p></w:comment>`
  const on = (id: string, text: string): string =>
    `<w:p><w:commentRangeStart w:id="${id}"/>${t(text)}<w:commentRangeEnd w:id="${id}"/><w:r><w:commentReference w:id="${id}"/></w:r></w:p>`
  const texts = ['on the rent', 'answered', 'on the term', 'on nothing that the file has']
  const file = await openFile(
    await docxBytes(on('0', 'rent') + on('2', 'term'), {
      'word/comments.xml': `<w:comments>${texts.map((text, id) => comment(String(id), text)).join('')}</w:comments>`,
      'word/commentsExtended.xml':
        '<w15:commentsEx><w15:commentEx w15:paraId="0"/><w15:commentEx w15:paraId="1" w15:paraIdParent="0"/></w15:commentsEx>',
    }),
    [history()],
  )
  const saved = async (): Promise<string[]> => (await parseDocx(await file.save())).comments.map(({ text }) => text)
  file.run(({ doc, tr }, dispatch) => {
    dispatch!(tr.delete(0, doc.firstChild!.nodeSize))
    return true
  })
  expect(await saved()).toEqual(texts.slice(2))
  file.run(undo)
  expect(await saved()).toEqual(texts)
})

function withoutIds(xml: string): string {
  return xml.replace(/(<w:(?:ins|del)\s[^>]*?)w:id="\d+"/g, '$1')
}

test('what is set of text, paragraphs, cells and drawings is in the file, and nothing else of them changes', async () => {
  const whole: Command = (state, dispatch) => {
    const at = placeOf(state, '@')
    dispatch!(state.tr.setSelection(TextSelection.create(state.doc, at, at + 1)))
    return true
  }
  const drawing: Command = (state, dispatch) => {
    state.doc.descendants((node, at) => {
      if (node.type.name === 'kept') dispatch!(state.tr.setSelection(NodeSelection.create(state.doc, at)))
    })
    return true
  }
  const cells = (tcPr: string, trPr = ''): string => table(`<w:tr>${trPr}${cell(p('@'), tcPr)}${cell(p('b'))}</w:tr>`)
  const none = ['top', 'left', 'bottom', 'right'].map(side => `<w:${side} w:val="nil" w:space="0" w:color="auto"/>`).join('')
  const letters = '<w:p><w:r><w:rPr><w:b/><w:lang/></w:rPr><w:t>@</w:t></w:r></w:p>'
  const capitals = `<w:p><w:r><w:rPr><w:b/><w:caps w:val="0"/><w:smallCaps/><w:spacing w:val="20"/><w:lang/></w:rPr>${'<w:t xml:space="preserve">@</w:t>'}</w:r></w:p>`
  const rows: [body: string, commands: Command[], expected: string][] = [
    ...[(text: string) => text, (text: string) => table(row(cell(text)))].map((place): [string, Command[], string] => [
      place(letters),
      [whole, setTextFormat({ caps: 'small', charSpacingTwips: 20 })],
      place(capitals),
    ]),
    // The style may say otherwise.
    [
      p('@', '<w:keepLines/>'),
      [setParagraphFormat({ spaceBefore: 0, keepNext: false, keepLines: undefined, widowControl: false, contextualSpacing: true })],
      p('@', '<w:keepNext w:val="0"/><w:widowControl w:val="0"/><w:spacing w:before="0"/><w:contextualSpacing/>'),
    ],
    [cells(''), [setCellPlace('center')], cells('<w:vAlign w:val="center"/>')],
    [
      cells('<w:tcBorders><w:tl2br/></w:tcBorders>'),
      [setCellLines('none', { style: 'single' })],
      cells(`<w:tcBorders>${none}<w:tl2br/></w:tcBorders>`),
    ],
    [cells(''), [setRows({ heightTwips: 500, cantSplit: true })], cells('', '<w:trPr><w:cantSplit/><w:trHeight w:val="500"/></w:trPr>')],
    // The same height, which text may exceed now.
    [
      cells('', '<w:trPr><w:trHeight w:val="500" w:hRule="exact"/></w:trPr>'),
      [setRows({ heightTwips: 500 })],
      cells('', '<w:trPr><w:trHeight w:val="500"/></w:trPr>'),
    ],
  ]
  for (const [body, commands, expected] of rows) expect(await edited(body, ...commands)).toBe(expected)

  const box = buildAnchoredTextboxParagraphXml({
    xEmu: 0,
    yEmu: 0,
    widthEmu: 952_500,
    heightEmu: 952_500,
    paragraphs: [{ runs: [{ text: 'box' }] }],
  })
  const saved = await edited(p('@') + box, drawing, setDrawing({ widthPx: 200, rotDeg: 90 }), setDrawing({ offsetXEmu: 9525 }))
  expect(saved).toContain('<wp:extent cx="1905000" cy="952500"/>')
  expect(saved).toMatch(/<a:xfrm rot="5400000">.*<a:ext cx="1905000" cy="952500"\/>/)
  expect(saved).toContain('<wp:positionH relativeFrom="column"><wp:posOffset>9525</wp:posOffset></wp:positionH>')
  expect(saved).toContain('box')
})

test('a document without a paragraph can be written in', async () => {
  const empty = await docxBytes('')
  const document = (await loadDocxZip(empty)).text('word/document.xml')
  const closed = await docxBytes('', { 'word/document.xml': (await document)!.replace('<w:body></w:body>', '<w:body/>') })
  for (const bytes of [empty, closed]) {
    const file = await openFile(bytes)
    file.run(type('The rent'))
    expect((await file.reopened()).xml).toContain(`<w:body>${p('The rent')}</w:body>`)
  }
})

test('of tables that are too deep in others, which show their text alone, nothing is edited, and all around them can be', async () => {
  const table = (content: string): string => `<w:tbl><w:tr><w:tc>${content}</w:tc></w:tr></w:tbl>`
  const nested = Array.from({ length: 12 }).reduce((inner: string, _, level) => table(inner + p(`level ${level}`)), p('inner'))
  const file = await openFile(await docxBytes(nested))
  const locked: string[] = []
  let at = 0
  file.state.doc.descendants((node, place) => {
    if (node.text === 'level 4') at = place
    if (node.attrs.isLocked) locked.push(node.textContent)
    return !node.attrs.isLocked
  })
  expect(locked).toEqual(['innerlevel 0level 1level 2level 3'])
  file.run((state, dispatch) => (dispatch!(state.tr.insertText('new ', at)), true))
  expect((await file.reopened()).xml).toContain(nested.replace('level 4', 'new level 4'))
})
