import { expect, test } from 'vitest'
import { docxBytes } from '../../../test/fakes/docx'
import { openFile } from '../../../test/fakes/docs-file'
import { pageCounts, type PageFrame } from './next-frame'
import { runningHead } from './running-heads'

test('a header says the heading that begins on its page, or else the one that goes on there', async () => {
  const paragraph = (text: string, style = ''): string =>
    `<w:p>${style && `<w:pPr><w:pStyle w:val="${style}"/></w:pPr>`}<w:r><w:t>${text}</w:t></w:r></w:p>`
  const style = (id: string, name: string): string => `<w:style w:type="paragraph" w:styleId="${id}"><w:name w:val="${name}"/></w:style>`
  const body = [
    paragraph('Rent', 'Ttulo1'),
    paragraph('a'),
    paragraph('b'),
    paragraph('Term', 'Ttulo1'),
    paragraph('End', 'Ttulo1'),
    paragraph('A1', 'Annex'),
  ]
  const { state, editor } = await openFile(
    await docxBytes(body.join(''), {
      'word/styles.xml': `<w:styles xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main">${style('Ttulo1', 'heading 1')}${style('Annex', 'Annex')}</w:styles>`,
    }),
  )
  const placeOf = (index: number): number => state.doc.children.slice(0, index).reduce((sum, { nodeSize }) => sum + nodeSize, 0)
  for (const [instruction, first, end, expected] of [
    ['STYLEREF "Heading 1"', 0, 2, 'Rent'],
    ['STYLEREF "Heading 1"', 2, 3, 'Rent'],
    ['STYLEREF "Título 1" \\* MERGEFORMAT', 2, 6, 'Term'],
    ['STYLEREF 1 \\l', 2, 6, 'End'],
    ['STYLEREF Annex', 0, 2, 'A1'],
    ['STYLEREF 1 \\n', 0, 2, undefined],
    ['STYLEREF "Clause"', 0, 2, undefined],
  ] as const) {
    const found = runningHead(state.doc, editor.shown.styles, instruction, { from: placeOf(first), to: placeOf(end) })
    expect([instruction, found]).toEqual([instruction, expected])
  }
})

test('pages are counted by sections, and columns beside each other are one', () => {
  const frame = (index: number, sheet: number, isNewPage = true) => ({ isNewPage, sheet, first: { part: { index } } }) as PageFrame
  const frames = [frame(0, 1), frame(1, 2), frame(1, 2, false), frame(1, 3)]
  expect([frames[0]!, frames[3]!].map(one => pageCounts(frames, one))).toEqual([
    { all: 3, ofSection: 1 },
    { all: 3, ofSection: 2 },
  ])
})
