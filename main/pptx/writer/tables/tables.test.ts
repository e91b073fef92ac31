/*
 * Builds and edits tables in a small deck, then checks them in the model that the reader makes of
 * the XML, or in the XML itself. Each test starts from fresh decks, as the functions change the
 * deck and its archive in place. All tests but the last also save the deck and expect
 * `deckProblems` to find nothing. The last one works on archives alone, since copying styles
 * touches only the list and the slide parts.
 */
import { expect, test } from 'vitest'
import { deckProblems } from '../../../../test/fakes/deck-problems'
import { pptxBytes } from '../../../../test/fakes/pptx'
import type { OpenedDeck, TableElement } from '../../model'
import { openPptx } from '../../reader'
import { appendRawElements, materializeSlide } from '../materialize'
import { savePptx } from '../save-pptx'
import { addTable, buildTableGridXml, type TableGridOptions } from './new-tables'
import { DEFAULT_TABLE_STYLE_ID, bringTableStyles, ensureTableStyle, tableStylesOf } from './style-list'
import { TABLE_STYLE_PRESETS } from './table-presets'
import { editTableStyle, type TableStyleEdit } from './table-styles'

/**
 * Divides evenly in the first test: 400 over 4 columns and 200 over 2 rows both give 100.
 */
const OFFSET = { x: 10, y: 20, cx: 400, cy: 200 }

const deckOf = async (): Promise<OpenedDeck> => openPptx(await pptxBytes({ slides: [''] }))

/**
 * Looks the table up anew with each call, and counts on it being the first element of the first
 * slide.
 */
const tableOf = ({ deck }: OpenedDeck): TableElement => deck.slides[0]!.elements[0] as TableElement

test('a new table has equal cells and the look of the gallery', async () => {
  const opened = await deckOf()
  expect(addTable(opened, 0, { rows: 2.7, cols: 4, offset: OFFSET })!.elementId).toBe(tableOf(opened).id)
  expect(tableOf(opened)).toMatchObject({
    name: 'Table 2',
    colWidths: [100, 100, 100, 100],
    rowHeights: [100, 100],
    transform: { offset: OFFSET },
  })
  // The cells state no fill of their own, so a solid one can only come from the style that the
  // table names.
  expect(tableOf(opened).rows.map(row => row.map(({ fill }) => fill?.type))).toEqual(Array(2).fill(Array(4).fill('solid')))
  const saved = await savePptx(opened)
  expect(await deckProblems(saved)).toEqual([])
  // Without it some programs show no look at all.
  expect((await openPptx(saved)).archive.readText('ppt/tableStyles.xml')).toContain('<a:tblStyleLst')
  // The deck has a single slide, so index 1 is out of range.
  expect(addTable(opened, 1, { rows: 1, cols: 1, offset: OFFSET })).toBeNull()
})

test('a table is built with its spans, margins, lines and texts', async () => {
  // Two rows but one height, and a width with a fraction: they come back as heights 50 and 1 and
  // widths 100 and 300.
  const grid: TableGridOptions = {
    offset: OFFSET,
    colWidthsEmu: [100.4, 300],
    rowHeightsEmu: [50],
    cells: [
      [{ gridSpan: 2, anchor: 'ctr', marginsEmu: { l: 1, t: 2, r: 3, b: 4 } }, { hMerge: true }],
      [{ paragraphs: [{ runs: [{ text: 'a', bold: true }] }], fillColor: '#ff0000' }, {}],
    ],
  }
  // Edges by cell, row after row. With "columns" only the fourth cell has a line: the first and
  // third open their rows, and the second is covered from the left.
  for (const [scope, edges] of [
    [
      'all',
      [
        ['l', 'r', 't', 'b'],
        ['l', 'r', 't', 'b'],
        ['l', 'r', 't', 'b'],
        ['l', 'r', 't', 'b'],
      ],
    ],
    ['columns', [[], [], [], ['l']]],
  ] as const) {
    const opened = await deckOf()
    const border = { color: '#123456', widthEmu: 5, scope }
    appendRawElements(opened, 0, [buildTableGridXml(opened.deck.slides[0]!, { ...grid, border })])
    const { rows, colWidths, rowHeights } = tableOf(opened)
    expect([colWidths, rowHeights]).toEqual([
      [100, 300],
      [50, 1],
    ])
    expect(rows.flat().map(({ borders }) => Object.keys(borders ?? {}))).toEqual(edges)
    expect(rows).toMatchObject([
      [{ gridSpan: 2, text: { anchor: 'middle', insets: { l: 1, t: 2, r: 3, b: 4 } } }, { merged: true }],
      [{ fill: { color: '#FF0000' }, text: { paragraphs: [{ runs: [{ text: 'a', bold: true }] }] } }, {}],
    ])
    expect(await deckProblems(await savePptx(opened))).toEqual([])
  }
})

test('every look of the list can be chosen, and none takes another away', async () => {
  const opened = await deckOf()
  // The first table changes its look again and again, while the second stays as the witness that
  // no added style alters it.
  addTable(opened, 0, { rows: 2, cols: 1, offset: OFFSET })
  addTable(opened, 0, { rows: 2, cols: 1, offset: OFFSET })
  const untouched = (): unknown => (opened.deck.slides[0]!.elements[1] as TableElement).rows.map(row => row.map(({ fill }) => fill))
  const before = untouched()
  // Goes through the presets in the order of their declaration, which the expected header colours
  // below follow.
  const headers = Object.values(TABLE_STYLE_PRESETS).map(preset => {
    // Called twice to show that a style already in the list is not added again.
    ensureTableStyle(opened.archive, preset)
    ensureTableStyle(opened.archive, preset)
    editTableStyle(opened.deck.slides[0]!, tableOf(opened).id, { tblPrXml: preset.tblPrXml })
    // The edit changes only the XML of the table, so the slide has to be read again before the
    // model shows the new fills.
    materializeSlide(opened, 0)
    const { fill } = tableOf(opened).rows[0]![0]!
    return fill?.type === 'solid' ? fill.color : undefined
  })
  // The four presets without a header fill give undefined. `noBorder` is among them, as its band
  // does not reach the first row.
  expect(headers).toEqual([undefined, undefined, '#4472C4', '#595959', '#1F3864', '#ED7D31', undefined, undefined])
  expect(untouched()).toEqual(before)
  // The space in the pattern keeps the list element itself from counting. Five are the own styles,
  // so the default one is still not defined.
  expect(opened.archive.readText('ppt/tableStyles.xml')!.match(/<a:tblStyle /g)).toHaveLength(5)
  expect(await deckProblems(await savePptx(opened))).toEqual([])
})

test('flags, fills and lines of cells change where they are asked to', async () => {
  // The text spells out an escaped a:tcPr, which an edit must not take for the properties of the
  // cell.
  const cell = (look: string): string =>
    `<a:tc><a:txBody><a:bodyPr/><a:p><a:r><a:t>&lt;a:tcPr/&gt;</a:t></a:r></a:p></a:txBody>${look}</a:tc>`
  const line = (edge: string, color: string, width: number): string =>
    `<a:${edge} w="${width}"><a:solidFill><a:srgbClr val="${color}"/></a:solidFill></a:${edge}>`
  const none = ['lnL', 'lnR', 'lnT', 'lnB'].map(edge => `<a:${edge} w="0"><a:noFill/></a:${edge}>`).join('')
  const red = '<a:solidFill><a:srgbClr val="FF0000"/></a:solidFill>'
  const black = line('lnL', '000000', 1)
  // Has an anchor, a line and a gradient, to show that a new fill replaces one of another kind and
  // leaves the rest alone.
  const OLD = `<a:tcPr anchor="b">${black}<a:gradFill><a:gsLst/></a:gradFill></a:tcPr>`
  // An empty `tblPr` stands for unchanged properties. The looks are those expected of the two
  // cells. A place such as row 5, which the table does not have, is passed over.
  const cases: [edit: TableStyleEdit, tblPr: string, looks: [string, string]][] = [
    [{ firstRow: true, bandRow: false }, '<a:tblPr rtl="1" firstRow="1"/>', ['', OLD]],
    [{ tblPrXml: '<a:tblPr firstRow="1"/>' }, '<a:tblPr firstRow="1" rtl="1"/>', ['', OLD]],
    [{ shadingColor: '#ff0000' }, '', [`<a:tcPr>${red}</a:tcPr>`, `<a:tcPr anchor="b">${black}${red}</a:tcPr>`]],
    [
      {
        shadingColor: 'none',
        cells: [
          { row: 0, col: 0 },
          { row: 5, col: 0 },
        ],
      },
      '',
      ['<a:tcPr><a:noFill/></a:tcPr>', OLD],
    ],
    [{ borderPreset: 'none', shadingColor: '' }, '', [`<a:tcPr>${none}</a:tcPr>`, `<a:tcPr anchor="b">${none}</a:tcPr>`]],
    [
      { borderPreset: 'all', borderColor: '#00ff00', clearDirectFormatting: true, cells: [{ row: 0, col: 1 }] },
      '',
      ['', `<a:tcPr anchor="b">${['lnL', 'lnR', 'lnT', 'lnB'].map(edge => line(edge, '00FF00', 12_700)).join('')}</a:tcPr>`],
    ],
  ]
  for (const [edit, tblPr, [first, second]] of cases) {
    const opened = await deckOf()
    addTable(opened, 0, { rows: 1, cols: 2, offset: OFFSET })
    const table = tableOf(opened)
    const xmlOf = (properties: string, looks: string): string =>
      `<a:tbl>${properties}<a:tblGrid><a:gridCol w="1"/><a:gridCol w="1"/></a:tblGrid><a:tr h="1">${looks}</a:tr></a:tbl>`
    const before = xmlOf('<a:tblPr bandRow="1" rtl="1"/>', cell('') + cell(OLD))
    // The replacement is a function so that its result is inserted literally, with no special
    // meaning for dollar signs.
    table.anchor.originalXml = table.anchor.originalXml.replace(/<a:tbl>.*<\/a:tbl>/, () => before)
    expect(editTableStyle(opened.deck.slides[0]!, table.id, edit)).toBe(true)
    expect(table.anchor.originalXml).toContain(xmlOf(tblPr || '<a:tblPr bandRow="1" rtl="1"/>', cell(first) + cell(second)))
    expect(await deckProblems(await savePptx(opened))).toEqual([])
  }
})

test('copied tables bring their styles along, unless others would lose their look by that', async () => {
  const style = (id: string): string => `<a:tblStyle styleId="${id}" styleName=""/>`
  const table = (id: string): string => `<a:tableStyleId>${id}</a:tableStyleId>`
  const list = 'ppt/tableStyles.xml'
  const source = (await deckOf()).archive
  source.writeText(list, `<a:tblStyleLst>${style('{firm}')}${style('{other}')}${style(DEFAULT_TABLE_STYLE_ID)}</a:tblStyleLst>`)
  // Takes the named style and the default one, and leaves `{other}` behind.
  const copied = tableStylesOf(source, table('{firm}'))
  // What the slide uses, what the list defines, and the ids expected afterwards. In the first case
  // the copied styles include the default, so nothing loses its look. In the second `{gallery}`
  // would stay undefined, so nothing comes along. In the third the list already defines a foreign
  // style, so both are added.
  for (const [own, known, ids] of [
    ['', '', ['{firm}', DEFAULT_TABLE_STYLE_ID]],
    [table('{gallery}'), '', []],
    [table('{gallery}'), style('{known}'), ['{known}', '{firm}', DEFAULT_TABLE_STYLE_ID]],
  ] as const) {
    const { archive } = await deckOf()
    archive.writeText(list, `<a:tblStyleLst>${known}</a:tblStyleLst>`)
    // Written into the archive, because `bringTableStyles` looks for styles in use in the slide
    // parts there and not in the model.
    archive.writeText('ppt/slides/slide1.xml', archive.readText('ppt/slides/slide1.xml')!.replace('</p:spTree>', `${own}</p:spTree>`))
    bringTableStyles(archive, table('{firm}'), copied)
    expect(Array.from(archive.readText(list)!.matchAll(/styleId="([^"]*)"/g), ([, id]) => id)).toEqual(ids)
  }
})
