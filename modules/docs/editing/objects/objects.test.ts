// What people put into a document, through the file and back.

import { history, redo, undo } from 'prosemirror-history'
import { NodeSelection, Selection, type Command, type Plugin } from 'prosemirror-state'
import { expect, test } from 'vitest'
import { coloursWithout } from '../../../../main/charts/edit'
import { buildChartWorkbook } from '../../../../main/charts/workbook'
import { buildChartSpaceXml } from '../../../../main/charts/write'
import { buildAnchoredTextboxParagraphXml } from '../../../../main/docx'
import { loadDocxZip } from '../../../../main/docx/package'
import { anchoredInkRunXml } from '../../../../main/office-graphics/ink'
import { openFile, type OpenedFile } from '../../../../test/fakes/docs-file'
import { docxBytes } from '../../../../test/fakes/docx'
import { numbersFrom } from '../../../../test/fakes/random-numbers'
import { insertBibliography, insertCitation, putSource, sourcesOf } from '../contents/sources'
import { chartAt, dataOf, insertChart, kindOf, setChart, withData, withKind } from './chart'
import { equationAt, ommlOf, putEquation } from './equation'
import { liveBoxes, placeOfBox, withStoriesOfBoxes } from '../../layout/live-boxes'
import { boxesOf, holdsChanges } from '../../model/boxes'
import { bodyOf, storyAt, withoutBoxes } from '../../model/stories'
import { boxOf } from '../drawings'
import { newParagraph } from '../input/keys'
import { changesOf } from '../review/changes'
import { settleChanges } from '../tracking/settle-changes'
import { enterBox, enterSelectedBox, insertTextBox } from './text-box'

/**
 * Tries the commands for charts, text boxes, equations and sources on small files built in memory.
 * Most tests go the same way: open bytes, run commands one after another on the same state, save
 * and open again, then look at the document or at the XML. A reopened file has a new state, so its
 * object has to be selected again before anything is read from the selection. The tests that write
 * in boxes also turn on the `liveBoxes` plugin, which keeps a box and its story alike.
 */
const open = async (body = '<w:p><w:r><w:t>Text</w:t></w:r></w:p>'): Promise<OpenedFile> => openFile(await docxBytes(body))

const atEnd: Command = ({ doc, tr }, dispatch) => {
  dispatch?.(tr.setSelection(Selection.atEnd(doc)))
  return true
}
const selectObject: Command = ({ doc, tr }, dispatch) => {
  let found: number | undefined
  doc.descendants((node, at) => {
    // `??=` keeps the first hit, even one at position 0, though the walk goes on through the rest.
    if (['kept', 'piece'].includes(node.type.name)) found ??= at
  })
  if (found !== undefined) dispatch?.(tr.setSelection(NodeSelection.create(doc, found)))
  return found !== undefined
}

/**
 * Reads the selection, so `selectObject` has to run before it.
 */
const chartIn = ({ state, editor }: OpenedFile): string => chartAt(state, editor.shown)!

test('a chart is saved with its data, and these can be changed again', async () => {
  const data = {
    categories: ['Leeds', 'Stirling'],
    series: [
      { name: '2025', values: [4, 2] },
      { name: '2026', values: [6.5, 5] },
    ],
  }
  const file = await open()
  file.run(atEnd, insertChart(data))
  const saved = await file.reopened()
  saved.run(selectObject)
  expect(dataOf(chartIn(saved))).toMatchObject(data)

  const changed = { ...data, series: data.series.with(0, { name: '2025', values: [4, 3] }) }
  // Data and kind are both changed in the text first, and the chart is then set once. The result
  // must hold both.
  saved.run(setChart(withKind(withData(chartIn(saved), changed), 'line')))
  const again = await saved.reopened()
  again.run(selectObject)
  expect(kindOf(chartIn(again))).toBe('line')
  expect(dataOf(chartIn(again))).toMatchObject(changed)
  // The change has to replace the chart that is there and not put another beside it.
  expect(again.xml.match(/<c:chart /g)).toHaveLength(1)
})

test('the colours of single columns go with their row', () => {
  const chart = withData(
    buildChartSpaceXml({ kind: 'bar', categories: ['Fees', 'Tax', 'Costs'], series: [{ name: '2026', values: [3, 1, 2] }] }, 'rId1'),
    { categories: ['Fees', 'Tax', 'Costs'], series: [{ name: '2026', values: [3, 1, 2] }], pointColors: { 0: { 2: '#C00000' } } },
  )
  const data = dataOf(chart)!
  const fewer = { categories: ['Fees', 'Costs'], series: [{ name: '2026', values: [3, 2] }] }
  // Row 1, Tax, goes, so the colour of point 2 has to move to point 1, where Costs now is. A
  // colour left at its old index would belong to no column.
  const left = dataOf(withData(chart, { ...fewer, pointColors: coloursWithout(data, { row: 1 }) }))!
  expect(left).toMatchObject(fewer)
  expect(left.pointColors).toEqual([[null, '#C00000']])
})

test('one number that is changed in a chart of the file is all that changes in it, and in its workbook', async () => {
  const fees = { name: 'Fees', values: [1000, 1500] }
  // A second plot is put into the chart by hand. Its series has its number written in place, and
  // only one for two categories, so it is read as 7 and null.
  const part = buildChartSpaceXml({ kind: 'bar', categories: ['Q1', 'Q2'], series: [fees] }, 'rId1').replace(
    '</c:barChart>',
    '</c:barChart><c:lineChart><c:ser><c:tx><c:v>Hours</c:v></c:tx><c:val><c:numLit><c:pt idx="0"><c:v>7</c:v></c:pt></c:numLit></c:val></c:ser></c:lineChart>',
  )
  const relationship = (type: string, target: string): string =>
    `<Relationships><Relationship Id="rId1" Type="http://schemas.openxmlformats.org/officeDocument/2006/relationships/${type}" Target="${target}"/></Relationships>`
  const chart = '<w:p><w:r><w:drawing><wp:inline><wp:extent cx="9525" cy="9525"/><c:chart r:id="rId1"/></wp:inline></w:drawing></w:r></w:p>'
  const bytes = await docxBytes(chart, {
    'word/_rels/document.xml.rels': relationship('chart', 'charts/chart7.xml'),
    'word/charts/chart7.xml': part,
    'word/charts/_rels/chart7.xml.rels': relationship('package', '../embeddings/book.xlsx'),
    'word/embeddings/book.xlsx': buildChartWorkbook({ categories: ['Q1', 'Q2'], series: [fees] }),
  })
  const file = await openFile(bytes)
  file.run(selectObject)
  const data = dataOf(chartIn(file))!
  expect(data).toMatchObject({ categories: ['Q1', 'Q2'], series: [fees, { name: 'Hours', values: [7, null] }] })
  // The empty `pointColors` keeps `withData` from writing colours as well, so that the number is
  // the only edit.
  const changed = { ...data, pointColors: {}, series: data.series.with(0, { ...fees, values: [1100, 1500] }) }
  file.run(setChart(withData(chartIn(file), changed)))
  const saved = await loadDocxZip(await file.save())
  // The whole part is compared, so anything else written differently would fail here. `replace`
  // with a string changes only the first 1000, which is the value of Q1.
  expect(await saved.text('word/charts/chart7.xml')).toBe(part.replace('1000', '1100'))
  // The workbook inside the file is a zip package itself, so the same loader opens it.
  const book = await loadDocxZip((await saved.bytes('word/embeddings/book.xlsx'))!)
  expect(await book.text('xl/worksheets/sheet1.xml')).toContain('<v>1100</v>')

  // A copy of it in the same document gets a part of its own once the two differ.
  const copy: Command = ({ doc, tr }, dispatch) => (dispatch?.(tr.insert(doc.content.size, doc.firstChild!)), true)
  const both = await openFile(bytes)
  // The copy goes to the end and `selectObject` takes the first object, so the original gets 1100
  // while the copy has to stay at 1000.
  both.run(copy, selectObject, setChart(withData(part, changed)))
  const again = await both.reopened()
  const shown = Array.from(again.editor.shown.charts!.values(), xml => dataOf(xml)!.series[0]!.values[0])
  // Compared as sets, because the order of the parts does not matter.
  expect(new Set(shown)).toEqual(new Set([1000, 1100]))
})

const type =
  (text: string): Command =>
  ({ tr }, dispatch) => (dispatch?.(tr.insertText(text)), true)

/** Of all boxes, by their paragraphs. */
function textsOf({ state }: OpenedFile): string[][] {
  // Reads what the boxes themselves say in their attributes, not the stories they are written in.
  const found: string[][] = []
  state.doc.descendants(({ attrs }) => {
    for (const { paras } of boxesOf(attrs)) found.push(paras.map(({ runs }) => runs.map(({ text }) => text).join('')))
  })
  return found
}

test('a text box is written in as a story, and file, undo and older readers follow', async () => {
  // A function, so that each opened file gets plugins of its own.
  const plugins = (): Plugin[] => [history(), liveBoxes({ ofStyle: () => undefined })]
  const file = await openFile(await docxBytes('<w:p><w:r><w:t>Text</w:t></w:r></w:p>'), plugins())
  // The order counts: `enterSelectedBox` needs the selection that inserting leaves, and the typing
  // then goes into the box.
  file.run(atEnd, insertTextBox, enterSelectedBox, type('Buyer'), newParagraph, type('Seller'))
  const saved = await file.reopened()
  expect(textsOf(saved)).toEqual([['Buyer', 'Seller']])
  // It grows with its text at once, as it will when the file is opened.
  const [before, after] = [file, saved].map(({ state }) => boxesOf(state.doc.child(1).attrs)[0]!)
  expect([before!.widthPx, before!.heightPx, before!.minHeightPx]).toEqual([after!.widthPx, after!.heightPx, after!.minHeightPx])
  saved.run(selectObject)
  // The text still goes on below it.
  expect(boxOf((saved.state.selection as NodeSelection).node.attrs)?.box.floating).toBe(false)

  // Two boxes in one paragraph, of which the second is written in: what stays is as the file has it.
  const boxXml = (text: string): string => {
    const paragraphs = [{ runs: [{ text, bold: true }] }, { runs: [{ text: 'end' }], format: { align: 'center' as const } }]
    return buildAnchoredTextboxParagraphXml({ paragraphs, xEmu: 0, yEmu: 0, widthEmu: 900_000, heightEmu: 900_000 })
  }
  // The match is greedy, from the first run's opening to the last one's end, so it takes the whole
  // drawing with the runs inside its box. Put before the closing tag of the other paragraph, it
  // makes two boxes in one.
  const [run] = /<w:r>.*<\/w:r>/s.exec(boxXml('two'))!
  const old = await openFile(await docxBytes(boxXml('one').replace(/<\/w:p>$/, `${run}</w:p>`)), plugins())
  expect(textsOf(old)).toEqual([
    ['one', 'end'],
    ['two', 'end'],
  ])
  const textBefore = old.state.doc
  old.run(enterBox({ at: 2, index: 0 }))
  // Entering a box only adds its story. With the stories taken out, the document has to equal the
  // one before.
  expect(withoutBoxes(old.state.doc).eq(textBefore)).toBe(true)
  old.run(newParagraph, type('& more'))
  const edited = await old.reopened()
  expect(textsOf(edited)).toEqual([
    ['one', 'end'],
    ['two', 'end', '& more'],
  ])
  // Four contents for two boxes, as each box is written twice. The first has one centred paragraph
  // in both; in the second the new paragraph takes over the centring of "end", which makes two.
  expect(edited.xml.match(/<w:txbxContent>.*?<\/w:txbxContent>/gs)!.map(text => text.match(/<w:jc w:val="center"\/>/g)!.length)).toEqual([
    1, 1, 2, 2,
  ])
  expect(edited.xml.match(/<w:b\/>/g)).toHaveLength(4)
  // One undo has to take back both the new paragraph and its text, after which the saved XML is
  // again that of the opened file.
  old.run(undo)
  expect(old.state.doc.lastChild!.textContent).toBe('twoend')
  expect((await old.reopened()).xml).toBe(old.xml)
})

test('whatever is written, undone, copied and deleted, each box says what its story does, and the file too', async () => {
  const boxXml = (text: string): string =>
    buildAnchoredTextboxParagraphXml({ paragraphs: [{ runs: [{ text }] }], xEmu: 0, yEmu: 0, widthEmu: 900_000, heightEmu: 900_000 })
  const bytes = await docxBytes(`<w:p/>${['a', 'b', 'c'].map(boxXml).join('<w:p/>')}<w:p/>`)
  // Each seed stands for one series of random edits, and it is named in the messages so that a
  // failing series can be found again.
  for (let seed = 1; seed <= 40; seed++) {
    const random = numbersFrom(seed)
    const file = await openFile(bytes, [history(), liveBoxes({ ofStyle: () => undefined })])
    const boxAt = (): number => {
      const places: number[] = []
      file.state.doc.forEach((node, at) => {
        if (node.type.name === 'kept') places.push(at)
      })
      // With no box left the list is empty and the result is -1, which ends the series.
      return places[random(places.length)] ?? -1
    }
    const edits: ((at: number) => Command)[] = [
      at => enterBox({ at, index: 0 }),
      () => (state, dispatch) => storyAt(state.selection.$head) !== undefined && type(String(seed))(state, dispatch),
      () => (state, dispatch) => storyAt(state.selection.$head) !== undefined && newParagraph(state, dispatch),
      () => undo,
      () => redo,
      at =>
        ({ tr, doc }, dispatch) => (dispatch?.(tr.insert(bodyOf(doc).content.size, doc.nodeAt(at)!)), true),
      at =>
        ({ tr }, dispatch) => (dispatch?.(tr.delete(at, at + 1)), true),
    ]
    // Holds the indexes into `edits`, in the order they were run. A message of `3: 0 1 3` means
    // that with seed 3 a box was entered, typed in, and the typing undone.
    const steps: number[] = []
    for (let count = 0; count < 40; count++) {
      const at = boxAt()
      if (at < 0) break
      const edit = random(edits.length)
      const command = edits[edit]!(at)
      // Called without `dispatch`, a command only says whether it can run. One that cannot still
      // uses up a turn.
      if (!command(file.state)) continue
      steps.push(edit)
      file.run(command)
      const story = storyAt(file.state.selection.$head)
      const place = story && placeOfBox(file.state, story.key)
      // With the cursor outside a story, or its box deleted, there is nothing to compare after
      // this step.
      if (!place) continue
      const [shown] = boxesOf(file.state.doc.nodeAt(place.at)!.attrs)
      const said = story.node.children.map(({ textContent }) => textContent)
      expect(
        shown!.paras.map(({ runs }) => runs.map(({ text }) => text).join('')),
        `${seed}: ${steps.join(' ')}`,
      ).toEqual(said)
    }
    // Steps outside a story are not compared above, so at the end all boxes are, against those of
    // the saved file.
    expect(textsOf(await file.reopened()), String(seed)).toEqual(textsOf(file))
  }
})

test('tracked changes in a text box are decided on like all others', async () => {
  const change = { author: 'Ines', date: '2026-05-01T10:00:00Z' }
  const runs = [{ text: 'thirty', del: change }, { text: 'sixty', ins: change }, { text: ' days' }]
  const box = buildAnchoredTextboxParagraphXml({ paragraphs: [{ runs }], xEmu: 0, yEmu: 0, widthEmu: 900_000, heightEmu: 900_000 })
  const file = await openFile(await docxBytes(`<w:p/>${box}`), [liveBoxes({ ofStyle: () => undefined })])
  // Puts the boxes that hold changes into the document as stories, so that `changesOf` and
  // `settleChanges` meet their text there.
  const openBoxes: Command = (state, dispatch) => (dispatch?.(withStoriesOfBoxes(state, holdsChanges)!), true)
  file.run(openBoxes)
  expect(changesOf(file.state.doc)).toMatchObject([{ kind: 'replaced', deleted: 'thirty', added: 'sixty' }])
  file.run(settleChanges(true, true))
  const { xml } = await file.reopened()
  // The pattern would also catch any opening of `w:ins` or `w:del` that was left, so two plain
  // matches prove that none is. There are two because the box is written twice.
  expect(xml.match(/<w:(?:ins|del) |>sixty days</g)).toEqual(['>sixty days<', '>sixty days<'])
})

test('an equation is typed as text, saved as markup, and read as text again', async () => {
  const file = await open()
  // An unfinished fraction makes the reader throw, which `ommlOf` turns into undefined.
  expect(await ommlOf('\\frac{')).toBeUndefined()
  file.run(atEnd, putEquation((await ommlOf('x^2+\\frac{1}{2}'))!))
  const saved = await file.reopened()
  expect(saved.xml).toContain('<m:oMath>')
  saved.run(selectObject)
  // Spaces are taken out before comparing, and the braces round x are what the way back from
  // markup adds.
  expect(equationAt(saved.state)?.replaceAll(' ', '')).toBe('{x}^{2}+\\frac{1}{2}')
})

test('a changed equation stays in its paragraph, and as it stood there', async () => {
  // Ends inside the open `m:oMathPara`; the next line puts in the equation and closes it.
  const before = '<w:pPr><w:pStyle w:val="Clause"/></w:pPr><w:r><w:t>As follows:</w:t><w:br/></w:r><m:oMathPara><m:oMathParaPr/>'
  const file = await open(`<w:p>${before}<m:oMath><m:r><m:t>a</m:t></m:r></m:oMath></m:oMathPara></w:p>`)
  // Only the `m:oMath` is exchanged, so the `m:oMathPara` around it and its properties have to
  // come through.
  file.run(selectObject, putEquation('<m:oMath><m:r><m:t>b</m:t></m:r></m:oMath>'))
  const { xml, state } = await file.reopened()
  expect(xml).toContain('<m:oMathPara><m:oMathParaPr/><m:oMath><m:r><m:t>b</m:t></m:r></m:oMath></m:oMathPara></w:p>')
  expect(xml).toContain('<w:pStyle w:val="Clause"/>')
  expect(state.doc.textContent).toBe('As follows:\nb')
})

test('paragraphs in custom XML are lines of their own, and stay in it when they are changed', async () => {
  const paragraph = (text: string): string => `<w:p><w:r><w:t xml:space="preserve">${text}</w:t></w:r></w:p>`
  const file = await open(`<w:customXml w:element="lease">${paragraph('One')}${paragraph('Two')}</w:customXml><w:p/>`)
  // Two paragraphs from the custom XML and the empty one behind it.
  expect(file.state.doc.childCount).toBe(3)
  // Position 1 is the start of the text in the first paragraph, just past its opening.
  file.run(({ tr }, dispatch) => (dispatch!(tr.insertText('New ', 1)), true))
  expect((await file.reopened()).xml).toContain(`<w:customXml w:element="lease">${paragraph('New One')}${paragraph('Two')}</w:customXml>`)
})

test('sources are saved with the document, cited in it, and listed', async () => {
  const file = await open()
  const source = { type: 'Book', author: 'Calder, Ines', title: 'On Liability', year: '2020' }
  file.run(putSource(source, undefined, file.editor.shown))
  // Read back from the document, because the stored source has the tag that the citation names,
  // which `source` itself lacks.
  const [stored] = sourcesOf(file.state.doc, file.editor.shown)
  file.run(atEnd, insertCitation(stored!), insertBibliography(file.editor.shown))
  const saved = await file.reopened()
  expect(sourcesOf(saved.state.doc, saved.editor.shown)).toEqual([{ ...source, tag: 'Calder2020' }])
  expect(saved.xml).toContain(' CITATION Calder2020 ')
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
  // Only the run with the drawing is wanted, so that it can stand in one paragraph with ordinary
  // text.
  const [shape] = /<w:r>.*<\/w:r>/s.exec(box)!
  const ink = anchoredInkRunXml({ widthPx: 9, heightPx: 9, offsetXPx: 1, offsetYPx: 1 }, 'rId9', 7)
  for (const drawing of [shape, ink]) {
    const file = await open(`<w:p>${drawing}${run('The price')}</w:p>`)
    const type: Command = ({ tr }, dispatch) => (dispatch?.(tr.insertText(' is fixed')), true)
    file.run(atEnd, type)
    const saved = await file.reopened()
    // The drawing has to be found again character for character, although the text beside it
    // changed.
    expect(saved.xml).toContain(drawing)
    if (drawing === shape) {
      const boxed = await openFile(await file.save(), [liveBoxes({ ofStyle: () => undefined })])
      boxed.run(selectObject, enterSelectedBox, type)
      // Twice, since the text of the box is written in two places, and both have to follow.
      expect((await boxed.reopened()).xml.match(/>Draft is fixed</g)).toHaveLength(2)
    }
    expect(saved.state.doc.textContent).toBe('The price is fixed')
  }
})
