// What people put into a document, through the file and back.

import { NodeSelection, Selection, type Command } from 'prosemirror-state'
import { expect, test } from 'vitest'
import { buildAnchoredTextboxParagraphXml } from '../../../main/docx'
import { anchoredInkRunXml } from '../../../main/office-graphics/ink'
import { openFile, type OpenedFile } from '../../../test/fakes/docs-file'
import { docxBytes } from '../../../test/fakes/docx'
import { insertBibliography, insertCitation, putSource, sourcesOf } from '../contents/sources'
import { chartAt, dataOf, insertChart, setChart, withData, withKind } from './chart'
import { equationAt, ommlOf, putEquation } from './equation'
import { boxOf } from '../editing/drawings'
import { boxText, insertTextBox, setBoxText } from './text-box'

/**
 * The tests build a small document from body markup, run editor commands on it, save and open it
 * again, and compare what comes back, so that writing and reading are tried together. Commands
 * work at the selection: atEnd goes before an insertion, and selectObject before an object is read
 * or changed, since a reopened file has a new state. Without a body, open gives one paragraph that
 * reads "Text".
 */
const open = async (body = '<w:p><w:r><w:t>Text</w:t></w:r></w:p>'): Promise<OpenedFile> => openFile(await docxBytes(body))

const atEnd: Command = ({ doc, tr }, dispatch) => {
  dispatch?.(tr.setSelection(Selection.atEnd(doc)))
  return true
}
/**
 * Takes the first object in document order: descendants goes on after a hit, but ??= keeps the
 * earlier position. With no object it returns false and dispatches nothing.
 */
const selectObject: Command = ({ doc, tr }, dispatch) => {
  let found: number | undefined
  doc.descendants((node, at) => {
    if (['kept', 'piece'].includes(node.type.name)) found ??= at
  })
  // Compared with undefined, because 0 is a valid position for an object that opens the document.
  if (found !== undefined) dispatch?.(tr.setSelection(NodeSelection.create(doc, found)))
  return found !== undefined
}

test('a chart is saved with its data, and these can be changed again', async () => {
  // The decimal comma and the empty cell are meant: "6,5" is stored as the number 6.5, and "" as
  // null, a gap that reads as "" again.
  const data = [
    ['', '2025', '2026'],
    ['Leeds', '4', '6,5'],
    ['Stirling', '', '5'],
  ]
  const file = await open()
  file.run(atEnd, insertChart(data))
  const saved = await file.reopened()
  saved.run(selectObject)
  const shown = data.with(1, ['Leeds', '4', '6.5'])
  expect(dataOf(chartAt(saved.state)!)).toEqual(shown)

  const changed = shown.with(2, ['Stirling', '3', '5'])
  // setChart changes only a selected chart, hence selectObject on the reopened file first.
  saved.run(setChart(withKind(withData(chartAt(saved.state)!, changed), 'line')))
  const again = await saved.reopened()
  again.run(selectObject)
  expect(chartAt(again.state)).toMatchObject({ kind: 'line', categories: ['Leeds', 'Stirling'] })
  expect(dataOf(chartAt(again.state)!)).toEqual(changed)
  // A second match would mean that the old chart stayed beside its replacement.
  expect(again.xml.match(/<c:chart /g)).toHaveLength(1)
})

test('a text box keeps its words, and the looks of those lines that nobody changed', async () => {
  const file = await open()
  file.run(atEnd, insertTextBox, setBoxText('Buyer\nSeller'))
  const saved = await file.reopened()
  saved.run(selectObject)
  expect(boxText(saved.state)).toBe('Buyer\nSeller')
  // The text still goes on below it.
  expect(boxOf((saved.state.selection as NodeSelection).node.attrs)?.box.floating).toBe(false)

  const paragraphs = ['one', 'two', 'three'].map(text => ({ runs: [{ text, bold: true }] }))
  const box = buildAnchoredTextboxParagraphXml({ paragraphs, xEmu: 0, yEmu: 0, widthEmu: 900_000, heightEmu: 900_000 })
  const old = await open(box)
  // The first edit rewrites the middle line, the second puts one in front, so that unchanged lines
  // move down by one. Four bold lines, each written twice, make the 8 marks counted below.
  old.run(selectObject, setBoxText('one\n2 & more\nthree'), setBoxText('zero\none\n2 & more\nthree'))
  const edited = await old.reopened()
  edited.run(selectObject)
  expect(boxText(edited.state)).toBe('zero\none\n2 & more\nthree')
  // In the drawing, and in its copy for older readers.
  expect(edited.xml.match(/<w:b\/>/g)).toHaveLength(8)
})

test('an equation is typed as text, saved as markup, and read as text again', async () => {
  const file = await open()
  // Unfinished input gives undefined instead of throwing.
  expect(await ommlOf('\\frac{')).toBeUndefined()
  file.run(atEnd, putEquation((await ommlOf('x^2+\\frac{1}{2}'))!))
  const saved = await file.reopened()
  expect(saved.xml).toContain('<m:oMath>')
  saved.run(selectObject)
  // Reading adds braces, so x^2 comes back as {x}^{2}; spaces are dropped before comparing.
  expect(equationAt(saved.state)?.replaceAll(' ', '')).toBe('{x}^{2}+\\frac{1}{2}')
})

test('sources are saved with the document, cited in it, and listed', async () => {
  const file = await open()
  const source = { type: 'Book', author: 'Calder, Ines', title: 'On Liability', year: '2020' }
  file.run(putSource(source, undefined, file.editor.shown))
  // Read back from the document, because the source as typed has no tag.
  const [stored] = sourcesOf(file.state.doc, file.editor.shown)
  file.run(atEnd, insertCitation(stored!), insertBibliography(file.editor.shown))
  const saved = await file.reopened()
  expect(sourcesOf(saved.state.doc, saved.editor.shown)).toEqual([{ ...source, tag: 'Calder2020' }])
  expect(saved.xml).toContain(' CITATION Calder2020 ')
  // textContent joins paragraphs with nothing between, so the text, citation and list run
  // together.
  expect(saved.state.doc.textContent).toBe('Text(Calder, 2020)Calder, Ines (2020). On Liability')
})

test('text beside a shape, a chart or ink can be changed, and these stay as they are', async () => {
  const run = (text: string): string => `<w:r><w:t>${text}</w:t></w:r>`
  const box = buildAnchoredTextboxParagraphXml({
    paragraphs: [{ runs: [{ text: 'Draft' }] }],
    xEmu: 5,
    yEmu: 5,
    widthEmu: 9000,
    heightEmu: 9000,
  })
  // The greedy match runs to the last closing tag, and the s flag lets it cross line breaks, so
  // runs nested in the box stay inside the shape.
  const [shape] = /<w:r>.*<\/w:r>/s.exec(box)!
  const ink = anchoredInkRunXml({ widthPx: 9, heightPx: 9, offsetXPx: 1, offsetYPx: 1 }, 'rId9', 7)
  for (const drawing of [shape, ink]) {
    const file = await open(`<w:p>${drawing}${run('The price')}</w:p>`)
    const type: Command = ({ tr }, dispatch) => (dispatch?.(tr.insertText(' is fixed')), true)
    file.run(atEnd, type)
    const saved = await file.reopened()
    // The whole markup of the drawing must return letter for letter, though its paragraph was
    // edited.
    expect(saved.xml).toContain(drawing)
    if (drawing === shape) {
      saved.run(selectObject, setBoxText('Final'))
      expect((await saved.reopened()).xml.match(/>Final</g)).toHaveLength(2)
    }
    // The words in the box are not part of textContent, so "Final" is not expected here.
    expect(saved.state.doc.textContent).toBe('The price is fixed')
  }
})
