/*
 * Runs edits of a table through `editDeck` and checks what comes out, both in the slide's markup
 * and in the records read from it. `tableXml` and `cell` build a small frame, a test hands it over
 * with one or more ops, and `rowsOf` and `sizeOf` take the result apart. A deck that has been
 * edited can be passed to `editDeck` again through its `opened`, so that an edit and its reversal
 * can be tested in turn. Refused edits are told by the text in `refusal`.
 */
import { expect, test } from 'vitest'
import { editDeck, type EditedDeck } from '../../../../test/fakes/edited-deck'
import type { TableElement } from '../../model'

/**
 * This is the body that `withoutText` leaves in a cell, so covered cells can be compared with it
 * letter by letter.
 */
const EMPTY = '<a:txBody><a:bodyPr/><a:lstStyle/><a:p/></a:txBody>'
const target = { slide: 0, el: 'e_2' }

/**
 * The bold run and the left margin are there to be found again: the first shows whether the look
 * of the text was carried over, the second whether the properties of the cell were left alone.
 */
const cell = (text = '', attributes = ''): string => {
  const body = text ? `<a:txBody><a:bodyPr/><a:lstStyle/><a:p><a:r><a:rPr b="1"/><a:t>${text}</a:t></a:r></a:p></a:txBody>` : EMPTY
  return `<a:tc${attributes}>${body}<a:tcPr marL="5"/></a:tc>`
}

/** Columns are 100 wide and rows 50 high. */
function tableXml(rows: readonly string[], { columns = 2, tblPr = '<a:tblPr/>' } = {}): string {
  const grid = `<a:tblGrid>${'<a:gridCol w="100"/>'.repeat(columns)}</a:tblGrid>`
  return (
    '<p:graphicFrame><p:nvGraphicFramePr><p:cNvPr id="2" name=""/><p:cNvGraphicFramePr/><p:nvPr/></p:nvGraphicFramePr>' +
    `<p:xfrm><a:off x="1000" y="1000"/><a:ext cx="${columns * 100}" cy="${rows.length * 50}"/></p:xfrm>` +
    '<a:graphic><a:graphicData uri="http://schemas.openxmlformats.org/drawingml/2006/table">' +
    `<a:tbl>${tblPr}${grid}${rows.map(row => `<a:tr h="50">${row}</a:tr>`).join('')}</a:tbl></a:graphicData></a:graphic></p:graphicFrame>`
  )
}

/**
 * Matches rows whose start tag has a height and nothing else, and gives what is inside of them. A
 * row with a further attribute would be missing from the list.
 */
const rowsOf = ({ shapes }: EditedDeck): string[] => Array.from(shapes().matchAll(/<a:tr h="\d+">(.*?)<\/a:tr>/g), ([, row]) => row!)

/**
 * Reads the records instead of the markup, so a size that was written but not read anew would show
 * here. The offset is spread out beside the widths and heights to let one object check them
 * together.
 */
const sizeOf = ({ opened }: EditedDeck): unknown => {
  const { colWidths, rowHeights, transform } = opened.deck.slides[0]!.elements[0] as TableElement
  return { colWidths, rowHeights, ...transform.offset }
}

test('rows and columns come beside others and look like them, and only those that are meant go', async () => {
  const slides = [tableXml([cell('a') + cell('b'), cell('c') + cell('d')])]
  // The copied cells have a run but no `a:endParaRPr`, so `withoutWords` turns the properties of
  // the run into those of the paragraph's end. That keeps the bold without the word.
  const fresh = cell().replace('<a:p/>', '<a:p><a:endParaRPr b="1"/></a:p>')
  // Each case starts from the same two by two table. Without `before` the new line comes after the
  // one at `index`, and the frame follows: three rows of 50 give a `cy` of 150.
  for (const [fields, rows, size] of [
    [{ kind: 'insert-row', index: 0 }, [cell('a') + cell('b'), fresh + fresh, cell('c') + cell('d')], { cx: 200, cy: 150 }],
    [{ kind: 'insert-col', index: 0, before: true }, [fresh + cell('a') + cell('b'), fresh + cell('c') + cell('d')], { cx: 300, cy: 100 }],
    [{ kind: 'delete-row', index: 1 }, [cell('a') + cell('b')], { cx: 200, cy: 50 }],
    [{ kind: 'delete-col', index: 0 }, [cell('b'), cell('d')], { cx: 100, cy: 100 }],
  ] as const) {
    const edited = await editDeck({ slides }, { op: 'tableStructure', target, ...fields })
    expect(rowsOf(edited)).toEqual(rows)
    expect(sizeOf(edited)).toMatchObject(size)
    expect(edited.records[0]!.after).toEqual({ elementId: edited.opened.deck.slides[0]!.elements[0]!.id })
  }
  // One span anywhere in the table is enough to refuse, even for a new row that would not cut
  // through the merged cells.
  const merged = [tableXml([cell('a', ' gridSpan="2"') + cell('', ' hMerge="1"')])]
  for (const [deck, fields, refusal] of [
    [slides, { kind: 'insert-column', index: 0 }, 'op "tableStructure" needs "kind" and "index".'],
    [slides, { kind: 'delete-row', index: 2 }, 'op "tableStructure": delete-row at index 2 failed (merges crossing the boundary?).'],
    [merged, { kind: 'insert-row', index: 0 }, 'op "tableStructure": insert-row at index 0 failed (merges crossing the boundary?).'],
  ] as const)
    expect((await editDeck({ slides: deck }, { op: 'tableStructure', target, ...fields })).refusal).toBe(refusal)
})

test('a new column stays on the slide', async () => {
  const wide = tableXml([cell('a') + cell('b')]).replaceAll('w="100"', 'w="6000000"')
  const edited = await editDeck({ slides: [wide] }, { op: 'tableStructure', target, kind: 'insert-col', index: 1 })
  // Three columns of 6,000,000 would need 18,000,000, while the old two took 12,000,000 and still
  // fitted. Each is therefore scaled by 12/18, which gives 4,000,000 and leaves the table as wide
  // as before.
  expect(sizeOf(edited)).toMatchObject({ colWidths: [4e6, 4e6, 4e6], cx: 12e6 })
})

test('a new row is written in like the one beside it, but leads nowhere', async () => {
  const look = '<a:solidFill><a:srgbClr val="123456"/></a:solidFill>'
  const amount = `<a:r><a:rPr sz="1200">${look}<a:hlinkClick r:id=""/></a:rPr><a:t>5</a:t></a:r>`
  const withText = (content: string) => cell().replace('<a:p/>', `<a:p><a:pPr algn="r"/>${content}</a:p>`)
  const slides = [tableXml([withText(amount) + withText('<a:endParaRPr sz="900"/>')])]
  const edited = await editDeck({ slides }, { op: 'tableStructure', target, kind: 'insert-row', index: 0 })
  // The first cell gets its look from the run, with the fill inside but without the link; both the
  // start and the end tag have to be renamed for that. The second has no run, so its
  // `a:endParaRPr` is taken as it is. The alignment stays in both.
  expect(rowsOf(edited)[1]).toBe(withText(`<a:endParaRPr sz="1200">${look}</a:endParaRPr>`) + withText('<a:endParaRPr sz="900"/>'))
  // Tables of a deck that has got another size have their letters here.
  const sized = cell().replace('<a:lstStyle/>', '<a:lstStyle><a:lvl1pPr><a:defRPr sz="1350"/></a:lvl1pPr></a:lstStyle>')
  const grown = await editDeck({ slides: [tableXml([sized + sized])] }, { op: 'tableStructure', target, kind: 'insert-row', index: 0 })
  expect(rowsOf(grown)).toEqual([sized + sized, sized + sized])
})

test('cells merge into rectangles with all their text, and come apart again', async () => {
  const slides = [tableXml([cell('a') + cell('b') + cell(), cell('c') + cell() + cell()], { columns: 3 })]
  const merge = (kind: string, row = 0, col = 0) => ({ op: 'tableMerge', target, kind, row, col })
  const [a, b] = ['a', 'b'].map(text => `<a:p><a:r><a:rPr b="1"/><a:t>${text}</a:t></a:r></a:p>`)
  // The end of a merged cell from its text on. The start tag is left out because it differs: it
  // has a span after merging and none after the split.
  const both = `<a:txBody><a:bodyPr/><a:lstStyle/>${a}${b}</a:txBody><a:tcPr marL="5"/></a:tc>`
  // The second merge starts from a cell that already spans two columns, so it takes the one at
  // column 2 and writes a span of 3. That cell has no words and adds no paragraph.
  const wide = await editDeck({ slides }, merge('merge-right'), merge('merge-right'))
  expect(rowsOf(wide)[0]).toBe(`<a:tc gridSpan="3">${both}${cell('', ' hMerge="1"').repeat(2)}`)
  // Without `toRow` and `toCol` the first cell keeps the whole text. The words of "b" do not go
  // back to where they came from, as the covered cell was emptied when it was merged.
  expect(rowsOf(await editDeck(wide.opened, merge('split')))[0]).toBe(`<a:tc>${both}${cell()}${cell()}`)
  // Merging down from a cell two columns wide would not leave a rectangle. The other two fail
  // because there is no column 3, and because a cell that spans nothing has nothing to split.
  for (const [script, refusal] of [
    [[merge('merge-right'), merge('merge-down')], 'merge-down is not possible at (0, 0) — check merge boundaries.'],
    [[merge('merge-right', 0, 2)], 'merge-right is not possible at (0, 2) — check merge boundaries.'],
    [[merge('split')], 'split is not possible at (0, 0) — check merge boundaries.'],
  ] as const)
    expect((await editDeck({ slides }, ...script)).refusal).toBe(`op "tableMerge": ${refusal}`)
  expect((await editDeck({ slides }, merge('join'))).refusal).toBe('op "tableMerge" needs "kind", "row" and "col".')
})

test('a whole block of cells becomes one, and takes in those that were merged inside of it', async () => {
  const [a, b] = ['a', 'b'].map(text => `<a:p><a:r><a:rPr b="1"/><a:t>${text}</a:t></a:r></a:p>`)
  const rows = [cell() + cell('a') + cell(), cell('b', ' gridSpan="2"') + cell('', ' hMerge="1"') + cell()]
  const slides = [tableXml(rows, { columns: 3 })]
  const merge = (kind: string, to = {}, row = 0, col = 0) => ({ op: 'tableMerge', target, kind, row, col, ...to })
  const whole = await editDeck({ slides }, merge('merge-block', { toRow: 1, toCol: 1 }))
  const text = (content: string) => `<a:txBody><a:bodyPr/><a:lstStyle/>${content}</a:txBody><a:tcPr marL="5"/></a:tc>`
  // The text is gathered row by row, so "a" comes before "b", and the empty paragraph of the first
  // cell does not stay above them. Cells along the top edge carry the height and those along the
  // left edge the width, each beside its own mark as covered; the span that "b" had is replaced by
  // these.
  expect(rowsOf(whole)).toEqual([
    `<a:tc gridSpan="2" rowSpan="2">${text(a! + b!)}${cell('', ' rowSpan="2" hMerge="1"')}${cell()}`,
    `${cell('', ' gridSpan="2" vMerge="1"')}${cell('', ' hMerge="1" vMerge="1"')}${cell()}`,
  ])
  expect(rowsOf(await editDeck(whole.opened, merge('split')))[1]).toBe(cell().repeat(3))
  // In turn: the span of "b" reaches out to the right, a covered cell on the left edge belongs to
  // a block that begins outside, the third row does not exist, and a single cell is no block.
  for (const [to, row, col] of [
    [{ toRow: 1, toCol: 0 }, 0, 0],
    [{ toRow: 1, toCol: 2 }, 0, 1],
    [{ toRow: 2, toCol: 1 }, 0, 0],
    [{ toRow: 0, toCol: 0 }, 0, 0],
  ] as const) {
    const { refusal } = await editDeck({ slides }, merge('merge-block', to, row, col))
    expect(refusal).toBe(`op "tableMerge": merge-block is not possible at (${row}, ${col}) — check merge boundaries.`)
  }
})

test('the frame of a table is as large as its columns and rows', async () => {
  const table = (tblPr?: string): string => tableXml([cell() + cell(), cell() + cell()], { ...(tblPr && { tblPr }) })
  // Growing column 0 by 150 moves a table from right to left from 1000 to 850. For a width of 301
  // each column gets 150.5, rounded to 151, and the last gives back the one too many. A height of
  // 1 becomes 2, since neither row may go below 1.
  for (const [xml, op, fields, size] of [
    [table(), 'setTableColWidth', { col: 0, wEmu: 250 }, { colWidths: [250, 100], cx: 350, x: 1000 }],
    [table('<a:tblPr rtl="1"/>'), 'setTableColWidth', { col: 0, wEmu: 250 }, { colWidths: [250, 100], cx: 350, x: 850 }],
    [table(), 'setTableRowHeight', { row: 1, hEmu: 0 }, { rowHeights: [50, 1], cy: 51 }],
    [
      table(),
      'setTransform',
      { box: { x: 5, y: 5, cx: 301, cy: 1 }, resizeTableGrid: true },
      { colWidths: [151, 150], rowHeights: [1, 1], x: 5, y: 5, cx: 301, cy: 2 },
    ],
    [table(), 'setSlideSize', { cx: 6_096_000, cy: 6_858_000 }, { colWidths: [50, 50], x: 500, cx: 100, cy: 100 }],
  ] as const)
    expect(sizeOf(await editDeck({ slides: [xml] }, { op, target, ...fields }))).toMatchObject(size)
})

test('the new text of a cell goes on with the look of the old one', async () => {
  const slides = [tableXml([cell('a') + cell('b', ' gridSpan="2"') + cell('', ' hMerge="1"')], { columns: 3 })]
  const write = (col: number, paragraphs: unknown) => ({ op: 'setTableCell', target, row: 0, col, paragraphs })
  const edited = await editDeck(
    { slides },
    write(0, [{ runs: [{ text: 'x' }] }]),
    write(1, [{ srcPara: 0, runs: [{ text: 'y' }] }]),
    { op: 'setTableCellAnchor', target, row: 0, col: 0, anchor: 'middle' },
    { op: 'setFont', target, font: { italic: true } },
  )
  // The covered cell has no italics, because `cellTexts` passes it over. The anchor is added
  // beside the margin that was there.
  expect(rowsOf(edited)[0]).toBe(
    '<a:tc><a:txBody><a:bodyPr/><a:lstStyle/><a:p><a:r><a:rPr b="1" i="1"/><a:t>x</a:t></a:r></a:p></a:txBody><a:tcPr marL="5" anchor="ctr"/></a:tc>' +
      '<a:tc gridSpan="2"><a:txBody><a:bodyPr/><a:lstStyle/><a:p><a:r><a:rPr b="1" i="1"/><a:t>y</a:t></a:r></a:p></a:txBody>' +
      `<a:tcPr marL="5"/></a:tc>${cell('', ' hMerge="1"')}`,
  )
  const { opened } = await editDeck({ slides }, write(0, [{ runs: [{ text: 'terms', link: { kind: 'url', url: 'https://a.example' } }] }]))
  const rels = opened.archive.readRels(opened.deck.slides[0]!.path)
  // A link in the markup names a relationship of the slide, so the address has to be looked for
  // there and not in the cell.
  expect(Array.from(rels.values(), ({ target: address }) => address)).toContain('https://a.example')
  // A covered cell is refused like one that is not there: text written into it would be hidden by
  // the merged one.
  expect((await editDeck({ slides }, write(2, []))).refusal).toMatch(/^op "setTableCell": cell \(0, 2\) does not exist on table "tbl_/)
})

test('a whole table is filled in one go, or not at all', async () => {
  const slides = [tableXml([cell('a') + cell('b'), cell('c') + cell('d')])]
  const write = (...places: [row: number, col: number, text: string][]) => ({
    op: 'setTableCell',
    target,
    cells: places.map(([row, col, text]) => ({ row, col, paragraphs: [{ runs: [{ text }] }] })),
  })
  // The places are given out of order on purpose, as the result must not depend on it.
  expect(rowsOf(await editDeck({ slides }, write([1, 0, 'z'], [0, 1, 'x'])))).toEqual([cell('a') + cell('x'), cell('z') + cell('d')])
  // The cell at (0, 0) exists, but the missing row 2 refuses the whole op, and the message lists
  // both places.
  expect((await editDeck({ slides }, write([0, 0, 'x'], [2, 0, 'y']))).refusal).toMatch('cell (0, 0), (2, 0) does not exist')
})

test('the look of a table is read anew, with the style that the edit brings', async () => {
  const styleId = '{00000000-0000-0000-0000-000000000001}'
  const styleDefXml = `<a:tblStyle styleId="${styleId}" styleName="Own"><a:wholeTbl><a:tcStyle><a:fill><a:solidFill><a:srgbClr val="00FF00"/></a:solidFill></a:fill></a:tcStyle></a:wholeTbl></a:tblStyle>`
  const edit = { tblPrXml: `<a:tblPr><a:tableStyleId>${styleId}</a:tableStyleId></a:tblPr>` }
  const style = { op: 'setTableStyle', target, edit, stylePart: { styleId, styleDefXml } }
  const { opened } = await editDeck({ slides: [tableXml([cell()], { columns: 1 })] }, style)
  // The cell has no fill of its own, so this color can come from the added style alone.
  expect((opened.deck.slides[0]!.elements[0] as TableElement).rows[0]![0]!.fill).toEqual({ type: 'solid', color: '#00FF00' })
  // The end tag does not match the start tag; put into the frame, it would close the table too
  // early.
  const broken = { ...style, edit: { tblPrXml: '<a:tblPr></a:tbl>' } }
  expect((await editDeck(opened, broken)).refusal).toBe('op "setTableStyle": "edit.tblPrXml" must be a table-properties element.')
})
