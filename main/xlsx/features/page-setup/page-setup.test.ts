/*
 * Checks edits of worksheet and workbook XML as whole strings. Each table row holds the markup
 * before, the settings and the markup after, so attribute order and untouched neighbours count as
 * much as the change itself. Three tests run applyPageSetupState through one helper, and the last
 * one runs applyPrintAreas. Small builders put the same surroundings around both sides of a
 * comparison, so a change that lands in the wrong place fails as well.
 */
import { expect, test } from 'vitest'
import type { WorkbookPageSetupState } from '../../contract'
import { applyPageSetupState, applyPrintAreas } from '.'

/**
 * These elements share their names with those under test but belong to a custom view, and they
 * stand before the sheet's own. An edit that took the first match by name anywhere in the text
 * would change them and fail.
 */
const VIEWS = '<customSheetViews><customSheetView><pageMargins/><pageSetup scale="50"/><rowBreaks/></customSheetView></customSheetViews>'
const set = (xml: string, state: Omit<WorkbookPageSetupState, 'sheetId'>): string => applyPageSetupState(xml, state)

test('each setting changes its own element, among the own children of the sheet', () => {
  const sheet = (after: string, before = ''): string => `<worksheet>${before}<sheetData/>${VIEWS}${after}</worksheet>`
  // Both limits count from zero: 16383 is the last of 16384 columns, 1048575 the last of 1048576
  // rows.
  const brk = (id: number, max: number): string => `<brk id="${id}" max="${max}" man="1"/>`
  // Defaults on a bare sheet must create nothing. A new page setup names paper 9 even if only the
  // orientation was set. Zero for the height is no default, so it is written, while a scale of 100
  // removes the old 90. A list of breaks replaces the old one: 7 goes, and 10, 3, 10 become 3 and
  // 10.
  for (const [before, state, after] of [
    ['', { scale: 100, fitToWidth: 1, printHeadings: false, rowBreaks: [], header: null }, ''],
    ['<drawing/>', { orientation: 'landscape', paperSize: 9 }, '<pageSetup orientation="landscape" paperSize="9"/><drawing/>'],
    ['', { orientation: 'landscape' }, '<pageSetup orientation="landscape" paperSize="9"/>'],
    ['<pageSetup scale="90" copies="2"/>', { scale: 100, fitToHeight: 0 }, '<pageSetup copies="2" fitToHeight="0"/>'],
    [
      '<pageMargins left="9" right="9"/>',
      { margins: 'narrow' },
      '<pageMargins left="0.25" right="0.25" top="0.75" bottom="0.75" header="0.3" footer="0.3"/>',
    ],
    ['<printOptions headings="1"/>', { printGridlines: true, printHeadings: false }, '<printOptions gridLines="1"/>'],
    [
      '<rowBreaks count="1"><brk id="7"/></rowBreaks>',
      { rowBreaks: [10, 3, 10], colBreaks: [2] },
      `<rowBreaks count="2" manualBreakCount="2">${brk(3, 16383)}${brk(10, 16383)}</rowBreaks>` +
        `<colBreaks count="1" manualBreakCount="1">${brk(2, 1048575)}</colBreaks>`,
    ],
  ] as const) {
    // The cast turns off type checks for the settings, so a misspelt key in the table shows only
    // as a failed comparison.
    expect(set(sheet(before), state as never)).toBe(sheet(after))
  }
  // This setting lives in the sheet properties ahead of the cells. Switching it off takes away one
  // attribute and leaves the foreign x where it was.
  for (const [before, fitToPage, after] of [
    ['', true, '<sheetPr><pageSetUpPr fitToPage="1"/></sheetPr>'],
    ['<sheetPr><tabColor/></sheetPr>', true, '<sheetPr><tabColor/><pageSetUpPr fitToPage="1"/></sheetPr>'],
    ['<sheetPr><pageSetUpPr fitToPage="1" x="1"/></sheetPr>', false, '<sheetPr><pageSetUpPr x="1"/></sheetPr>'],
    ['', false, ''],
  ] as const) {
    expect(set(sheet('', before), { fitToPage })).toBe(sheet('', after))
  }
})

test('panes are frozen from the top of the sheet, wherever it was scrolled to', () => {
  const sheet = (views: string): string => `<worksheet>${views}<sheetFormatPr/><sheetData/></worksheet>`
  // Without content the view closes itself, since the comparison is by text and an empty pair of
  // tags would differ.
  const view = (content: string, attributes = ''): string =>
    `<sheetViews><sheetView workbookViewId="0"${attributes}${content ? `>${content}</sheetView>` : '/>'}</sheetViews>`
  const pane = (attributes: string): string => `<pane ${attributes} state="frozen"/>`
  const rows = pane('ySplit="1" topLeftCell="A2" activePane="bottomLeft"')
  // With three columns and two rows frozen, the first cell that still scrolls is D3.
  const both = pane('xSplit="3" ySplit="2" topLeftCell="D3" activePane="bottomRight"')
  const selected = '<selection activeCell="C3"/>'
  // A selection that names a pane goes with the old pane, one without stays. Zero rows and columns
  // take the pane away, and on a sheet without views they create none.
  for (const [before, state, after] of [
    ['', { frozenRows: 1, frozenColumns: 0 }, view(rows)],
    [view(selected, ' topLeftCell="A50"'), { frozenRows: 1 }, view(rows + selected)],
    [view(`${rows}<selection pane="bottomLeft"/>${selected}`), { frozenRows: 2, frozenColumns: 3 }, view(both + selected)],
    [view(`${rows}${selected}`), { frozenRows: 0, frozenColumns: 0 }, view(selected)],
    ['', { frozenRows: 0, frozenColumns: 0, showGridlines: true }, ''],
    ['', { showGridlines: false, showFormulas: true }, view('', ' showGridLines="0" showFormulas="1"')],
    [view(selected, ' showGridLines="0"'), { showGridlines: true, showHeadings: false }, view(selected, ' showRowColHeaders="0"')],
  ] as const) {
    expect(set(sheet(before), state)).toBe(sheet(after))
  }
})

test('a header changes alone, and those of first and even pages stay', () => {
  const sheet = (texts: string): string => `<worksheet><sheetData/>${VIEWS}${texts}</worksheet>`
  const first = '<firstHeader>Cover</firstHeader>'
  const memo = '<oddHeader>&amp;LMemo&amp;RPage &amp;P</oddHeader>'
  const header = { left: 'Memo', right: 'Page &P' }
  // In the footer, the lone signs before a space and at the end are doubled, while the pair and
  // the code for the page number stay as typed. Null and an object without texts both remove an
  // element. When no text is left the whole element goes, even if it still had an attribute.
  for (const [before, state, after] of [
    ['', { header }, `<headerFooter>${memo}</headerFooter>`],
    // Only a sign that begins a code may stand alone.
    [
      '',
      { footer: { center: 'Silva & Costa &&&P &' } },
      '<headerFooter><oddFooter>&amp;CSilva &amp;&amp; Costa &amp;&amp;&amp;P &amp;&amp;</oddFooter></headerFooter>',
    ],
    [
      `<headerFooter differentFirst="1"><oddHeader>x</oddHeader><oddFooter>y</oddFooter>${first}</headerFooter>`,
      { header },
      `<headerFooter differentFirst="1">${memo}<oddFooter>y</oddFooter>${first}</headerFooter>`,
    ],
    [`<headerFooter>${memo}${first}</headerFooter>`, { header: null, footer: {} }, `<headerFooter>${first}</headerFooter>`],
    [`<headerFooter alignWithMargins="0">${memo}</headerFooter>`, { header: null }, ''],
  ] as const) {
    expect(set(sheet(before), state)).toBe(sheet(after))
  }
  // Neither part is too long alone, but 200 and 60 characters make 260 together, so the limit is
  // on the joined text.
  expect(() => set(sheet(''), { footer: { left: 'x'.repeat(200), right: 'x'.repeat(60) } })).toThrow('The footer is longer than 255')
})

test('print areas and titles are names of their sheet', () => {
  // O'Neil is the second sheet, hence the local sheet id 1 below. Its apostrophe must be doubled
  // inside a quoted sheet name.
  const book = (names: string): string => `<workbook><sheets><sheet name="A"/><sheet name="O'Neil"/></sheets>${names}</workbook>`
  const name = (kind: string, formula: string): string =>
    `<definedName name="_xlnm.Print_${kind}" localSheetId="1">${formula}</definedName>`
  const names = (...all: string[]): string => `<definedNames>${all.join('')}</definedNames>`
  // The same built-in name for the first sheet. It must outlive an edit of the second.
  const other = '<definedName name="_xlnm.Print_Area" localSheetId="0">A!$A$1</definedName>'
  // Ranges come out absolute and in capitals however they were typed: a:$C becomes $A:$C. Null
  // removes the name, and the list with it when it was the last.
  for (const [before, area, after] of [
    ['', { printArea: 'A1:D20', printTitles: '1:2' }, names(name('Area', "'O''Neil'!$A$1:$D$20"), name('Titles', "'O''Neil'!$1:$2"))],
    [names(other, name('Area', 'x')), { printArea: 'a:$C' }, names(other, name('Area', "'O''Neil'!$A:$C"))],
    [names(name('Area', 'x')), { printArea: null }, ''],
    // The page shows repeated rows only. Columns that the file repeats as well stay.
    [
      names(name('Titles', "'O''Neil'!$A:$B,'O''Neil'!$2:$3")),
      { printTitles: '1:1' },
      names(name('Titles', "'O''Neil'!$A:$B,'O''Neil'!$1:$1")),
    ],
  ] as const) {
    expect(applyPrintAreas(book(before), [{ sheetName: "O'Neil", ...area }])).toBe(book(after))
  }
  // A list of two areas, a span that runs backwards and an unknown sheet are each refused with a
  // message that quotes the input.
  for (const [area, message] of [
    [{ sheetName: 'A', printArea: 'A1,B2' }, 'Invalid print area "A1,B2".'],
    [{ sheetName: 'A', printTitles: '3:1' }, 'Invalid print titles "3:1".'],
    [{ sheetName: 'B', printArea: 'A1' }, 'Sheet "B" was not found in the workbook.'],
  ] as const) {
    expect(() => applyPrintAreas(book(''), [area])).toThrow(message)
  }
})
