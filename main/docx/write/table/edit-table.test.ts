import { expect, test } from 'vitest'
import { editCell, tablePartsOf, withTableParts } from './edit-table'

const p = (text: string): string => `<w:p><w:r><w:t>${text}</w:t></w:r></w:p>`
const CELL = `<w:tc><w:tcPr><w:tcW w:w="5"/></w:tcPr>${p('a')}<!-- kept --><w:sdt><w:sdtContent>${p('b')}</w:sdtContent></w:sdt>${p('c')}</w:tc>`

test('parts of a table change, come and go, and what stands around them stays', () => {
  const [a, b, c] = tablePartsOf(CELL).map(part => CELL.slice(part.from, part.to)) as [string, string, string]
  expect([a, b, c]).toEqual([p('a'), p('b'), p('c')])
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
        .replace(b, '')
        .replace(c, c + p('9')),
    ],
    [
      [
        { place: 2, xml: c },
        { place: 0, xml: a },
      ],
      CELL.replace(a, '')
        .replace(b, '')
        .replace(c, c + a),
    ],
  ]
  for (const [wanted, expected] of rows) expect(withTableParts(CELL, wanted)).toBe(expected)
  for (const empty of ['<w:tc></w:tc>', '<w:tc/>']) expect(withTableParts(empty, [{ xml: a }])).toBe(`<w:tc>${a}</w:tc>`)
})

test('a cell keeps the properties that an edit does not know', () => {
  const cell = (tcPr: string): string => `<w:tc><w:tcPr>${tcPr}</w:tcPr>${p('a')}</w:tc>`
  const kept = '<w:tcW w:w="5"/><w:tcBorders/><w:vAlign w:val="top"/>'
  expect(editCell(cell(kept), {})).toBe(cell(kept))
  expect(editCell(cell(kept), { colSpan: 2, vMerge: 'continue', widthTwips: 9 })).toBe(
    cell('<w:tcW w:w="9" w:type="dxa"/><w:gridSpan w:val="2"/><w:vMerge/><w:tcBorders/><w:vAlign w:val="top"/>'),
  )
  expect(editCell(`<w:tc>${p('a')}</w:tc>`, { vMerge: 'restart' })).toBe(cell('<w:vMerge w:val="restart"/>'))
})
