// Forms filled in, saved and opened again.

import { deleteSelection } from 'prosemirror-commands'
import { history, undo } from 'prosemirror-history'
import type { Node } from 'prosemirror-model'
import { TextSelection, type Command } from 'prosemirror-state'
import { expect, test } from 'vitest'
import { docxBytes } from '../../../../test/fakes/docx'
import { openFile, type OpenedFile } from '../../../../test/fakes/docs-file'
import { writeBound } from './bound-controls'
import { answerField, formFieldOf } from './form-fields'
import { toNextField } from './form-steps'
import { controlAt, dateFormatOf, formControls, itemsOf, otherSign, setControl, type ControlHere } from './controls'
import { isAllowed } from '../permissions'
import { writtenDate } from '../../popovers/written-date'

const run = (text: string, properties = ''): string => `<w:r><w:rPr>${properties}</w:rPr><w:t>${text}</w:t></w:r>`
const control = (properties: string, content: string): string =>
  `<w:sdt><w:sdtPr>${properties}</w:sdtPr><w:sdtContent>${content}</w:sdtContent></w:sdt>`
/**
 * `asks` needs both the placeholder tag and the text as it was read. The grey is there to show
 * that an answer does not keep the look of the question.
 */
const question = (properties: string): string => control(`<w:showingPlcHdr/>${properties}`, run('Choose.', '<w:color w:val="808080"/>'))
/**
 * Names no signs of its own, so `otherSign` falls back to the usual two and answers ☒ for this ☐.
 */
const BOX = control('<w14:checkbox><w14:checked w14:val="0"/></w14:checkbox>', run('☐'))
/**
 * The first entry has only a value, which is then what is offered; the second offers its display
 * text, not the 2.
 */
const LIST = '<w:dropDownList><w:listItem w:value="Tax"/><w:listItem w:displayText="Court" w:value="2"/></w:dropDownList>'
const DATE = '<w:date w:fullDate="2020-01-01T00:00:00Z"><w:dateFormat w:val="d MMMM yyyy"/><w:lid w:val="pt-PT"/></w:date>'

/** The one around or beside the first of these words. */
function controlOf({ state }: OpenedFile, words: string): ControlHere {
  // `descendants` goes on after a match, so `??=` keeps the first place. Words that are nowhere
  // leave it undefined, and the lookup below throws.
  let place: number | undefined
  state.doc.descendants((node, at) => {
    if (node.text?.includes(words)) place ??= at
  })
  return controlAt(state.doc, place!)!
}

test('lists, dates and boxes are filled in, in a line, as a paragraph of their own, in a cell and around it', async () => {
  const questions = [question(LIST), question(DATE), BOX].map((content, index) =>
    content.replace('<w:sdtPr>', `<w:sdtPr><w:id w:val="${index + 5}"/>`),
  )
  // Puts tags around the run inside each control, so that the control holds a whole paragraph or
  // cell instead of a part of a line.
  const around = (start: string, end: string): string[] => questions.map(one => one.replace(/<w:r>.*<\/w:r>/, text => start + text + end))
  const table = (cells: readonly string[]): string[] => [`<w:tbl><w:tblPr/><w:tblGrid/><w:tr>${cells.join('')}</w:tr></w:tbl><w:p/>`]
  // Four layouts of the same three controls: within a line, around a paragraph, around a paragraph
  // in a cell, and around the cell itself.
  for (const paragraphs of [
    questions.map(content => `<w:p>${run('To: ')}${content}</w:p>`),
    around('<w:p>', '</w:p>'),
    table(around('<w:p>', '</w:p>').map(content => `<w:tc><w:tcPr/>${content}</w:tc>`)),
    table(around('<w:tc><w:tcPr/><w:p>', '</w:p></w:tc>')),
  ]) {
    const file = await openFile(await docxBytes(paragraphs.join('')))
    const list = controlOf(file, 'Choose.')
    expect(itemsOf(list)).toEqual(['Tax', 'Court'])
    file.run(setControl(list, 'Court'))
    // The same words find the date now, since the answer has taken the place of the list's
    // question. The list must therefore be filled in first.
    const date = controlOf(file, 'Choose.')
    const { format, language } = dateFormatOf(date)!
    file.run(setControl(date, writtenDate('2026-05-04', format, language)))
    const box = controlOf(file, '☐')
    file.run(setControl(box, otherSign(box)!))
    const { xml } = await file.reopened()
    // The runs have no properties: `setControl` drops the format mark of a question, and the grey
    // with it.
    for (const text of ['Court', '4 maio 2026', '☒']) expect(xml).toContain(`<w:r><w:t xml:space="preserve">${text}</w:t></w:r>`)
    expect(xml).toContain('<w14:checked w14:val="1"/>')
    // A placeholder tag that stayed would mark the answer as a question still, and the old full
    // date would contradict the new text.
    expect(xml).not.toMatch(/showingPlcHdr|fullDate/)
    expect(xml.match(/<w:sdt>/g)).toHaveLength(3)
  }
})

test('a box with a sign that no font can have is ticked and saved, too', async () => {
  // `String.fromCharCode` keeps the low 16 bits, so FFFFFFFF becomes U+FFFF, a character that XML
  // 1.0 does not allow. The saved state must be right nonetheless.
  const box = control('<w14:checkbox><w14:checked w14:val="0"/><w14:checkedState w14:val="FFFFFFFF"/></w14:checkbox>', run('☐'))
  const file = await openFile(await docxBytes(`<w:p>${run('Paid: ')}${box}</w:p>`))
  const here = controlOf(file, '☐')
  file.run(setControl(here, otherSign(here)!))
  expect((await file.reopened()).xml).toContain('<w14:checked w14:val="1"/>')
})

test('fields of older forms are filled in, also where nothing else may be changed', async () => {
  // There is no separating mark unless `result` brings it, as fields without a result lack one.
  const field = (data: string, kind: string, result: string): string =>
    `<w:r><w:fldChar w:fldCharType="begin"><w:ffData><w:name w:val="${kind}"/>${data}</w:ffData></w:fldChar></w:r>` +
    `<w:r><w:instrText> FORM${kind} </w:instrText></w:r>${result}<w:r><w:fldChar w:fldCharType="end"/></w:r>`
  const separate = '<w:r><w:fldChar w:fldCharType="separate"/></w:r>'
  const list = '<w:ddList><w:result w:val="1"/><w:listEntry w:val="Tax"/><w:listEntry w:val="Court"/></w:ddList>'
  // Each entry has the field, the answer and what the saved file must contain. The text keeps its
  // bold, an empty field gains the separating mark, the list goes from entry 1 to entry 0, and the
  // box gets a checked tag.
  const fields = [
    [
      field('<w:textInput/>', 'TEXT', separate + run('\u2002\u2002', '<w:b/>')),
      'Ana & Co',
      `<w:b/></w:rPr><w:t xml:space="preserve">Ana &amp; Co</w:t>`,
    ],
    [field('<w:textInput/>', 'TEXT', ''), 'Ana', `${separate}<w:r><w:t xml:space="preserve">Ana</w:t></w:r>`],
    [field(list, 'DROPDOWN', ''), 'Tax', '<w:ddList><w:result w:val="0"/><w:listEntry w:val="Tax"/>'],
    [field('<w:checkBox/>', 'CHECKBOX', ''), '\u2612', '<w:checkBox><w:checked w:val="1"/></w:checkBox>'],
  ] as const
  const file = await openFile(await docxBytes(fields.map(([xml]) => `<w:p>${run('To: ')}${xml}</w:p>`).join('')))
  const shown = (): string[] => file.state.doc.children.flatMap(({ children }) => children.flatMap(node => formFieldOf(node)?.text ?? []))
  expect(shown()).toEqual(['\u2002\u2002', '', 'Court', '\u2610'])
  // Gathered once and used after earlier answers, so the loop relies on an answer not shifting the
  // fields behind it.
  const places: number[] = []
  file.state.doc.descendants((node, at) => {
    if (formFieldOf(node)) places.push(at)
  })
  for (const [index, [, answer]] of fields.entries()) {
    const at = places[index]!
    let isTaken = false
    // This dispatch applies nothing: it only asks whether the edit would be allowed where just
    // forms can be filled in. The real edit follows below.
    answerField(at, answer)(file.state, tr => (isTaken = isAllowed(tr, 'forms', () => false)))
    expect(isTaken, answer).toBe(true)
    file.run(answerField(at, answer))
  }
  expect(shown()).toEqual(fields.map(([, answer]) => answer))
  const { xml } = await file.reopened()
  for (const [, , written] of fields) expect(xml).toContain(written)
  expect(xml.match(/<w:ffData>/g)).toHaveLength(fields.length)
})

test('the tab key goes from field to field, and on to the first one after the last', async () => {
  const old =
    '<w:r><w:fldChar w:fldCharType="begin"><w:ffData><w:checkBox/></w:ffData></w:fldChar></w:r><w:r><w:fldChar w:fldCharType="end"/></w:r>'
  const body = `<w:p>${run('To: ')}${question(LIST)}${BOX}</w:p><w:p>${run('Paid: ')}${old}</w:p>${control('<w:text/>', `<w:p>${run('Ana')}</w:p>`)}`
  const file = await openFile(await docxBytes(body))
  const isForm = (block: Node): boolean => block.textContent === 'Ana'
  // Each step starts from the selection the last one left. There are four fields, so the fifth
  // step forward is back at the first, and the next one backward goes round to the last.
  const way = ([1, 1, 1, 1, 1, -1, -1] as const).map(direction => {
    file.run(toNextField(direction, isForm))
    const { from, to } = file.state.selection
    // The older field is a leaf without text; the last argument makes it show up as an asterisk.
    return file.state.doc.textBetween(from, to, '', '*')
  })
  expect(way).toEqual(['Choose.', '☐', '*', 'Ana', 'Choose.', 'Ana', '*'])
  // Where all may be changed, the next tab would write over the text of a control.
  file.run(toNextField(1))
  // Only a node selection has `node`, which tells a field that is a single node from the selected
  // text of a control.
  expect(file.state.selection).toMatchObject({ node: { type: { name: 'piece' } } })
})

test('a control that has lost its text can be filled in again where nothing else can', async () => {
  const file = await openFile(await docxBytes(`<w:p>${run('To:')}${control('<w:text/>', run('Ana'))}</w:p>`), [formControls(() => true)])
  const { from, to } = controlOf(file, 'Ana')
  // Deleting would take the control's mark away with its last letter. The plugin puts selected
  // blanks with the old marks there, and the next command writes over them.
  file.run(
    ({ doc, tr }, dispatch) => {
      dispatch?.(tr.setSelection(TextSelection.create(doc, from, to)))
      return true
    },
    deleteSelection,
    (state, dispatch) => {
      dispatch?.(state.tr.insertText('Rui'))
      return true
    },
  )
  expect((await file.reopened()).xml).toMatch(/<w:sdtContent><w:r><w:t xml:space="preserve">Rui<\/w:t><\/w:r><\/w:sdtContent>/)
})

test('what is written in a control is in all that are bound to the same data, and is undone in all', async () => {
  const bound = (path: string, text: string): string =>
    `<w:p>${control(`<w:dataBinding w:xpath="/c/${path}" w:storeItemID="{1}"/><w:text/>`, run(text))}</w:p>`
  // The second control holds the same text but has another path, so it must stay as it is: the
  // data binds, not the words.
  const file = await openFile(await docxBytes(bound('client', 'Ana') + bound('court', 'Ana') + bound('client', 'Ana')), [history()])
  const texts = (): string[] => file.state.doc.children.map(({ textContent }) => textContent)
  const type =
    (text: string, from: number, to = from): Command =>
    (state, dispatch) => {
      // `writeBound` looks for the control at the selection before the edit, so the cursor has to
      // be there in the state that it gets.
      const here = state.apply(state.tr.setSelection(TextSelection.create(state.doc, from, to)))
      const tr = here.tr.insertText(text)
      writeBound(tr, here)
      dispatch?.(tr)
      return true
    }
  // 'R' replaces Ana, from 1 to 4, and 'ui' follows at 2, behind the R.
  file.run(type('R', 1, 4), type('ui', 2))
  expect(texts()).toEqual(['Rui', 'Ana', 'Rui'])
  // One undo takes back both edits in both places, because `writeBound` gives them the same
  // composition mark, by which the history joins them.
  file.run(undo)
  expect(texts()).toEqual(['Ana', 'Ana', 'Ana'])
})
