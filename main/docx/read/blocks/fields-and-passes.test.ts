/*
 * Checks how lines of a table of contents are read, and what the passes over finished blocks do to
 * numbers, layers, page breaks and character spacing. The contents lines are tested from XML that
 * small helpers put together, and the result is compared. The passes are given blocks built by
 * hand and change them in place, so those tests look at the same objects again after the call. The
 * helpers keep no state, and each test builds its own blocks, so the tests can run in any order.
 */
import { expect, test } from 'vitest'
import type { DocBlock, DocRun, NumberingDefinition, StyleInfo } from '../../model'
import { applyBalancedDbcsSpacing, blockRunGroups } from './balanced-spacing'
import { contentsLineOf, tocLevelOf } from './contents-line'
import { applyProtectedLeadingBreaks, normalizeImageZOrders } from './image-blocks'
import { applyTocEntryNumbers } from './toc-numbers'

/**
 * A size of 0 leaves out the run properties altogether. The text goes in unescaped, so a case with
 * `&` has to write the entity itself.
 */
const run = (text: string, size = 0): string => `<w:r>${size ? `<w:rPr><w:sz w:val="${size}"/></w:rPr>` : ''}<w:t>${text}</w:t></w:r>`
const tab = '<w:r><w:tab/></w:r>'
const paragraph = (content: string, pPr = ''): string => `<w:p><w:pPr>${pPr}</w:pPr>${content}</w:p>`

test('lines of a table of contents', () => {
  // No styles are passed, so the level 3 can come from the id `TOC3` alone.
  const toc = (content: string): object =>
    contentsLineOf(paragraph(content, '<w:pStyle w:val="TOC3"/><w:spacing w:line="360"/>'), undefined)!
  // Shared by all cases below: 360 / 240 gives the spacing 1.5, and `auto` stands in for the rule
  // that the XML leaves out.
  const line = { kind: 'tocLine', level: 3, lineRule: 'auto', lineRawTwips: 360, lineSpacing: 1.5 }
  // The cases differ in how tabs split the entry. The first part `sixteen-letters!` has 16
  // characters, one too many for a number, so it is expected in the title. `toEqual` takes a
  // missing field and an undefined one as equal.
  for (const [content, expected] of [
    [run('1.2') + tab + run('Scope', 24) + tab + run('7'), { num: '1.2', left: 'Scope', right: '7', szHalfPoints: 24 }],
    [run('Introduction') + tab + run('3'), { left: 'Introduction', right: '3' }],
    [run('A &amp; B'), { left: 'A & B', right: '' }],
    [run('sixteen-letters!') + tab + run('x') + tab + run('3'), { left: 'sixteen-letters! x', right: '3' }],
    [`<w:hyperlink w:anchor="_Toc1">${run('x')}</w:hyperlink>`, { left: 'x', right: '', anchor: '_Toc1' }],
  ] as const) {
    expect(toc(content)).toEqual({ ...line, ...expected })
  }
  const stops =
    '<w:pStyle w:val="TOC2"/><w:tabs><w:tab w:val="left" w:pos="880"/><w:tab w:val="right" w:pos="9000"/></w:tabs><w:ind w:left="220"/>'
  // The right-hand stop at 9000 belongs to the page and must not be taken for the start of the
  // words.
  expect(contentsLineOf(paragraph(run('x'), stops), undefined)).toMatchObject({ indentLeft: 220, wordsAt: 880 })
  // The id `X` gives no level, which forces the look at the name; `tocsin` begins like a contents
  // style but is none.
  const named = (name: string): Map<string, StyleInfo> => new Map([['X', { styleId: 'X', name, type: 'paragraph' }]])
  expect([named('toc 1'), named('Table of Figures'), named('tocsin')].map(styles => tocLevelOf('X', styles))).toEqual([1, 1, undefined])
})

test('numbered lines of a table of contents count with the lists of the document', () => {
  const levels = new Map([
    [0, { numFmt: 'decimal', lvlText: '%1.', start: 1 }],
    [1, { numFmt: 'bullet', lvlText: '•', start: 1 }],
  ])
  const numbering = new Map<string, NumberingDefinition>([['1', { numId: '1', abstractNumId: '0', levels, startOverrides: new Map() }]])
  const base = { id: '', docxIndex: 0, originalXml: '' }
  const item: DocBlock = { ...base, type: 'listItem', list: { kind: 'ordered', numId: '1', ilvl: 0 }, runs: [] }
  // The number `read` stands for what was found in the text, so it shows afterwards whether the
  // pass replaced it.
  const line = (ilvl: number): DocBlock => ({
    ...base,
    type: 'passthrough',
    originalXml: `<w:numPr><w:ilvl w:val="${ilvl}"/><w:numId w:val="1"/></w:numPr>`,
    fieldDisplay: { kind: 'tocLine', left: '', right: '', level: 1, num: 'read' },
  })
  // The list item comes first and uses up `1.`, so the line at level 0, in the same list, must get
  // `2.`. The line at the bullet level keeps the number it was read with.
  const blocks = [item, line(0), line(1)]
  applyTocEntryNumbers(blocks, numbering)
  expect(blocks.slice(1)).toMatchObject([{ fieldDisplay: { num: '2.' } }, { fieldDisplay: { num: 'read' } }])
})

test('layers are numbered anew only when they lie far apart, page breaks before pictures survive', () => {
  const image = (fields: object, originalXml = ''): DocBlock => ({
    id: '',
    docxIndex: 0,
    originalXml,
    type: 'image',
    imageDataUrl: '',
    ...fields,
  })
  const layersOf = (...orders: number[]): unknown[] => {
    const blocks = orders.map(imageZOrder => image({ imageZOrder }))
    normalizeImageZOrders(blocks)
    // The lowest layer loses its property, so `in` yields `false` for it; that is what `false`
    // means in the expected lists.
    return blocks.map(block => 'imageZOrder' in block && block.imageZOrder)
  }
  // 16384 lies beyond the limit of 10000, so all three are numbered in the order -3, 5, 16384:
  // none, 1 and 2. With 9000 as the highest nothing is touched.
  expect(layersOf(5, 16_384, -3)).toEqual([1, 2, false])
  expect(layersOf(5, 9000, -3)).toEqual([5, 9000, -3])

  // An ordinary line break stands before the page break, so the search has to go on past the first
  // `w:br`.
  const pageBreak = '<w:r><w:br/><w:br w:type="page"/></w:r>'
  // In turn: a break before the picture, text before the break, a break after the picture, and a
  // setting already made, which must stay even though it is `false`.
  for (const [xml, format, expected] of [
    [`${pageBreak}<w:drawing/>`, undefined, { pageBreakBefore: true }],
    [`${run('Fig.')}${pageBreak}<w:drawing/>`, undefined, undefined],
    [`<w:drawing/>${pageBreak}`, undefined, undefined],
    [`${pageBreak}<w:drawing/>`, { pageBreakBefore: false }, { pageBreakBefore: false }],
  ] as const) {
    const block = image({ format }, xml)
    applyProtectedLeadingBreaks([block])
    expect(block).toHaveProperty('format', expected)
  }
})

test('spacing grows with wide glyphs, once for each run wherever it stands', () => {
  // The same run objects stand in a table cell, in a box of a nested table and in a paragraph. If
  // they were counted at each place, the first would grow beyond 30. The second has no wide glyphs
  // and keeps 20, and the third has no spacing that could grow.
  const runs: DocRun[] = [{ text: '日本ab', charSpacingTwips: 20 }, { text: 'abc', charSpacingTwips: 20 }, { text: '日' }]
  const base = { id: '', docxIndex: 0, originalXml: '' }
  const table: DocBlock = {
    ...base,
    type: 'table',
    table: {
      rows: [[{ paras: [], richParas: [{ runs }], nestedTables: [{ rows: [[{ paras: [], anchoredBoxes: [{ paras: [{ runs }] }] }]] }] }]],
    },
  }
  applyBalancedDbcsSpacing(blockRunGroups([table, { ...base, type: 'paragraph', runs }]))
  expect(runs.map(({ charSpacingTwips }) => charSpacingTwips)).toEqual([30, 20, undefined])
})
