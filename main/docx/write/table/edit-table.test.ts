/*
 * Checks that tables are edited by splicing their text, with results compared character for
 * character. `tablePartsOf` gives the places that `withTableParts` takes back as `place`, so the
 * wanted lists refer to the old parts by their index. The other tests cover content controls
 * around cells and the cell properties that an edit leaves alone.
 */
import { expect, test } from 'vitest'
import { editCell, emptyCopy, tablePartsOf, withTableParts, type TablePart } from './edit-table'

const p = (text: string): string => `<w:p><w:r><w:t>${text}</w:t></w:r></w:p>`
const control = (content: string): string => `<w:sdt><w:sdtPr><w:id w:val="7"/></w:sdtPr><w:sdtContent>${content}</w:sdtContent></w:sdt>`
/**
 * The comment and the control stand between the parts and are no parts themselves, so they show
 * what a splice leaves in place.
 */
const CELL = `<w:tc><w:tcPr><w:tcW w:w="5"/></w:tcPr>${p('a')}<!-- kept -->${control(p('b'))}${p('c')}</w:tc>`

test('parts of a table change, come and go, and what stands around them stays', () => {
  const [a, b, c] = tablePartsOf(CELL).map(part => CELL.slice(part.from, part.to)) as [string, string, string]
  expect([a, b, c]).toEqual([p('a'), p('b'), p('c')])
  // A control goes once its only paragraph is not wanted. In the last row place 2 comes first, so
  // place 0 then lies behind and is inserted anew after it.
  const rows: [wanted: { place?: number; xml: string }[], expected: string][] = [
    [[a, b, c].map((xml, place) => ({ place, xml })), CELL],
    [
      [
        { place: 0, xml: a },
        { place: 1, xml: p('B') },
        { place: 2, xml: c },
      ],
      CELL.replace(b, p('B')),
    ],
    [
      [{ xml: p('0') }, { place: 0, xml: a }, { place: 2, xml: c }, { xml: p('9') }],
      CELL.replace(a, p('0') + a)
        .replace(control(b), '')
        .replace(c, c + p('9')),
    ],
    [
      [
        { place: 2, xml: c },
        { place: 0, xml: a },
      ],
      CELL.replace(a, '')
        .replace(control(b), '')
        .replace(c, c + a),
    ],
  ]
  for (const [wanted, expected] of rows) expect(withTableParts(CELL, wanted)).toBe(expected)
  for (const empty of ['<w:tc></w:tc>', '<w:tc/>']) expect(withTableParts(empty, [{ xml: a }])).toBe(`<w:tc>${a}</w:tc>`)
})

test('a control around a cell goes with it, and takes in no other', () => {
  const cell = (text: string): string => `<w:tc>${p(text)}</w:tc>`
  const row = (...cells: readonly string[]): string => `<w:tr w14:paraId="1A"><w:trPr/>${cells.join('')}</w:tr>`
  const bookmarkEnd = '<w:bookmarkEnd w:id="1"/>'
  // The bookmark end shares a control with the second cell. When that cell goes, the wrapper goes
  // too, but the bookmark end stays for its other half.
  const old = row(control(cell('a')), control(cell('b') + bookmarkEnd))
  const [a, b] = [cell('a'), cell('b')].map((xml, place) => ({ place, xml })) as [TablePart, TablePart]
  const added = { xml: cell('new') }
  expect(withTableParts(old, [a])).toBe(row(control(cell('a')), bookmarkEnd))
  // New cells land outside the controls, even before the first cell, because a control in a row
  // belongs to its cell.
  expect(withTableParts(old, [added, a, added, b, added])).toBe(
    row(cell('new'), control(cell('a')), cell('new'), control(cell('b') + bookmarkEnd), cell('new')),
  )
  expect(emptyCopy(old)).toBe('<w:tr><w:trPr/></w:tr>')
})

test('a cell keeps the properties that an edit does not know', () => {
  const cell = (tcPr: string): string => `<w:tc><w:tcPr>${tcPr}</w:tcPr>${p('a')}</w:tc>`
  const kept = '<w:tcW w:w="5"/><w:tcBorders/><w:vAlign w:val="top"/>'
  expect(editCell(cell(kept), {})).toBe(cell(kept))
  // The new elements go between the width and the borders, as the schema orders them.
  expect(editCell(cell(kept), { colSpan: 2, vMerge: 'continue', widthTwips: 9 })).toBe(
    cell('<w:tcW w:w="9" w:type="dxa"/><w:gridSpan w:val="2"/><w:vMerge/><w:tcBorders/><w:vAlign w:val="top"/>'),
  )
  expect(editCell(`<w:tc>${p('a')}</w:tc>`, { vMerge: 'restart' })).toBe(cell('<w:vMerge w:val="restart"/>'))
})
