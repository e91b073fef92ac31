// @vitest-environment happy-dom

import { expect, test } from 'vitest'
import { renderedSlide } from '../../../test/fakes/rendered-slide'
import { copiedLines, htmlOf, lettersHtml } from './copied-html'
import { readPasted } from '../text/pasted-html'

/**
 * Too long for one line of a shape about 315 pixels wide, so the copy has to join the pieces
 * again.
 */
const WORDS = 'delivers what both have agreed upon before the day of closing'

// Renders slide XML and reads the written HTML back with the reader for pasted content, so both
// sides have to agree on lists, levels, numbers and alignment.
test('copied elements bring their paragraphs, lists and tables to other programs', async () => {
  const shape = (id: number, paragraphs: string): string =>
    `<p:sp><p:nvSpPr><p:cNvPr id="${id}" name="a"/><p:cNvSpPr/><p:nvPr/></p:nvSpPr><p:spPr><a:xfrm><a:off x="0" y="0"/>
    <a:ext cx="3000000" cy="900000"/></a:xfrm><a:prstGeom prst="rect"/></p:spPr><p:txBody><a:bodyPr/>${paragraphs}</p:txBody></p:sp>`
  const item = (text: string, level = 0): string =>
    `<a:p><a:pPr lvl="${level}"><a:buChar char="•"/></a:pPr><a:r><a:t>${text}</a:t></a:r></a:p>`
  // Begins at 3, so a start that got lost would show as a 1.
  const clause = (text: string, level: number, type: string): string =>
    `<a:p><a:pPr lvl="${level}"><a:buAutoNum type="${type}" startAt="3"/></a:pPr><a:r><a:t>${text}</a:t></a:r></a:p>`
  const row = (...texts: string[]): string => {
    // Cells after the first are aligned to the right; the first has no alignment of its own.
    const cells = texts.map(
      (text, at) =>
        `<a:tc><a:txBody><a:bodyPr/><a:p>${at ? '<a:pPr algn="r"/>' : ''}<a:r><a:t>${text}</a:t></a:r></a:p></a:txBody><a:tcPr/></a:tc>`,
    )
    return `<a:tr h="400000">${cells.join('')}</a:tr>`
  }
  const table = `<p:graphicFrame><p:nvGraphicFramePr><p:cNvPr id="3" name="t"/><p:cNvGraphicFramePr/><p:nvPr/></p:nvGraphicFramePr>
    <p:xfrm><a:off x="0" y="0"/><a:ext cx="2000000" cy="800000"/></p:xfrm><a:graphic>
    <a:graphicData uri="http://schemas.openxmlformats.org/drawingml/2006/table"><a:tbl><a:tblGrid><a:gridCol w="1000000"/>
    <a:gridCol w="1000000"/></a:tblGrid>${row('Fee', '5 &lt; 6')}${row('Tax', '1')}</a:tbl></a:graphicData></a:graphic></p:graphicFrame>`
  const paragraph = `<a:p><a:r><a:t>The seller </a:t></a:r><a:r><a:rPr b="1"/><a:t>${WORDS}</a:t></a:r></a:p>`
  const { nodes } = await renderedSlide(shape(2, paragraph) + shape(4, item('One') + item('Two', 1) + item('Three')) + table)

  // The wrapped paragraph is one line again, and the escaped sign comes out as plain text.
  expect(copiedLines(nodes)).toBe(`The seller ${WORDS}\nOne\nTwo\nThree\nFee\t5 < 6\nTax\t1`)
  const { paragraphs, tables } = readPasted(htmlOf(nodes))
  expect(paragraphs.map(({ runs, bullet, level }) => [bullet, level, runs.map(({ text }) => text).join('')])).toEqual([
    [undefined, undefined, `The seller ${WORDS}`],
    ['char', 0, 'One'],
    ['char', 1, 'Two'],
    ['char', 0, 'Three'],
  ])
  // Only the first two runs are compared: the blank at the end of a wrapped line is written
  // outside of the bold tags, so more runs can follow.
  expect(paragraphs[0]!.runs.map(({ bold }) => bold).slice(0, 2)).toEqual([undefined, true])
  expect(tables[0]!.rows.map(cells => cells.map(([first]) => [first!.runs[0]!.text, first!.align]))).toEqual([
    [
      ['Fee', undefined],
      ['5 < 6', 'right'],
    ],
    [
      ['Tax', undefined],
      ['1', 'right'],
    ],
  ])
  // Two shapes, because each text decides for itself whether its numbers can be those of HTML
  // lists. A letter with a full stop on the second level fits the way HTML counts (1, a, i); "c)"
  // on the first does not, so it becomes part of the words and the paragraph is no list item.
  const lists = [clause('Term', 0, 'arabicPeriod') + clause('Notice', 1, 'alphaLcPeriod'), clause('Rent', 0, 'alphaLcParenR')]
  const { nodes: counted } = await renderedSlide(lists.map((list, at) => shape(at + 2, list)).join(''))
  expect(
    readPasted(htmlOf(counted)).paragraphs.map(({ bullet, startAt, numType, runs }) => [bullet, startAt, numType, runs[0]!.text]),
  ).toEqual([
    ['number', 3, undefined, 'Term'],
    ['number', 3, 'alphaLcPeriod', 'Notice'],
    ['none', undefined, undefined, 'c) '],
  ])
})

// Needs no rendering, as the letters come from the edited paragraphs. The levels go up and down
// again, and a numbered list follows one with bullets, so lists have to be closed and opened in
// the right order.
test('selected letters bring their emphasis, and the lists that they stand in', () => {
  const item = (text: string, level = 0) => ({ runs: [{ text }], bullet: { type: 'char' as const, char: '•' }, level })
  // The line break inside the last run travels as a `br` and has to come back as a line break, not
  // as a new paragraph.
  const paragraphs = [
    { runs: [{ text: 'Either < ' }, { text: 'settle', bold: true }, { text: '\nnow' }] },
    item('Claim'),
    item('Contract', 1),
    item('Letters', 1),
    item('Costs'),
    { runs: [{ text: 'First' }], bullet: { type: 'number' as const } },
  ]
  const read = readPasted(lettersHtml(paragraphs as Parameters<typeof lettersHtml>[0])).paragraphs
  // Asterisks mark bold runs, so words and emphasis are compared in one string. "First" has no
  // level and comes back with 0, as it stands in a list.
  expect(
    read.map(({ runs, bullet, level }) => [runs.map(({ text, bold }) => (bold ? `*${text}*` : text)).join(''), bullet, level]),
  ).toEqual([
    ['Either < *settle*\nnow', undefined, undefined],
    ['Claim', 'char', 0],
    ['Contract', 'char', 1],
    ['Letters', 'char', 1],
    ['Costs', 'char', 0],
    ['First', 'number', 0],
  ])
})
