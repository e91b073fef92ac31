import { expect, test } from 'vitest'
import { applySparklineAdditions, removeSparklines } from '.'

const sheet = (after: string): string => `<worksheet><sheetData/>${after}</worksheet>`
const X14 = 'xmlns:x14="http://schemas.microsoft.com/office/spreadsheetml/2009/9/main"'
const XM = 'xmlns:xm="http://schemas.microsoft.com/office/excel/2006/main"'
const URI = '{05C60535-1F16-4fd2-B633-F4F36F0B64E0}'
const ext = (groups: string): string => `<ext uri="${URI}" ${X14}><x14:sparklineGroups ${XM}>${groups}</x14:sparklineGroups></ext>`
const group = (cell: string, color: string, type = ''): string =>
  `<x14:sparklineGroup displayEmptyCellsAs="gap"${type}><x14:colorSeries rgb="${color}"/><x14:colorNegative rgb="FFD00000"/>` +
  `<x14:sparklines><x14:sparkline><xm:f>'R &amp; D'!A1:D1</xm:f><xm:sqref>${cell}</xm:sqref></x14:sparkline></x14:sparklines></x14:sparklineGroup>`
const cells = (cell: string) => [{ cell, sourceRef: "'R & D'!A1:D1" }]

test('new groups join those of the sheet, or get an extension of their own', () => {
  const old = group('B2', 'FF000000')
  const bar = `<ext uri="x"><x14:conditionalFormatting ${XM}><xm:sqref>E2</xm:sqref></x14:conditionalFormatting></ext>`
  const rule = '<conditionalFormatting><cfRule><extLst><ext/></extLst></cfRule></conditionalFormatting>'
  const added = group('E2', 'FFC00000', ' type="column"')
  for (const [before, after] of [
    ['', `<extLst>${ext(added)}</extLst>`],
    [`${rule}<extLst>${bar}</extLst>`, `${rule}<extLst>${bar}${ext(added)}</extLst>`],
    [`<extLst>${ext(old)}${bar}</extLst>`, `<extLst>${ext(old + added)}${bar}</extLst>`],
    [`<extLst><ext uri="${URI.toLowerCase()}"/></extLst>`, `<extLst>${ext(added).replace(URI, URI.toLowerCase())}</extLst>`],
  ] as const) {
    expect(applySparklineAdditions(sheet(before), [{ type: 'column', color: '#c00000', cells: cells('E2') }])).toBe(sheet(after))
  }
  expect(applySparklineAdditions(sheet(''), [{ type: 'line', cells: cells('E2') }])).toBe(
    sheet(`<extLst>${ext(group('E2', 'FF376092'))}</extLst>`),
  )
})

test('a group goes with the last of its cells, and leaves nothing empty behind', () => {
  const [first, second] = [group('B2', 'FF000000'), group('B3', 'FF000000')]
  const both = sheet(`<extLst>${ext(first + second)}</extLst>`)
  expect(removeSparklines(both, ['B2'])).toBe(sheet(`<extLst>${ext(second)}</extLst>`))
  expect(removeSparklines(both, ['B2', 'B3'])).toBe(sheet(''))
})

test('a cell takes one sparkline', () => {
  const taken = sheet(`<extLst>${ext(group('B2', 'FF000000'))}</extLst>`)
  const line = (cell: string) => ({ type: 'line' as const, cells: cells(cell) })
  expect(() => applySparklineAdditions(taken, [line('B2')])).toThrow('B2 already has a sparkline.')
  expect(() => applySparklineAdditions(taken, [line('B3'), line('B3')])).toThrow('B3 already has a sparkline.')
})
