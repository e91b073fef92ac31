/*
 * Checks that the links in a worksheet and the relationships behind them change together. Each
 * case hands over both texts and compares both answers, because a link without its relationship,
 * or one left over, would show in only one of them. A target that starts with "#" stays in the
 * worksheet, and any other needs a relationship.
 */
import { expect, test } from 'vitest'
import { relationshipsXml } from '../../../../test/fakes/xlsx'
import { applyHyperlinkEdits } from '.'

const R = 'xmlns:r="http://schemas.openxmlformats.org/officeDocument/2006/relationships"'
const sheet = (after: string): string => `<worksheet ${R}><sheetData/>${after}</worksheet>`
const links = (...all: string[]): string => `<hyperlinks>${all.join('')}</hyperlinks>`
const outside = (ref: string, id: string): string => `<hyperlink ref="${ref}" r:id="${id}"/>`
const rels = (...targets: [id: string, target: string][]): string =>
  relationshipsXml(...targets.map(([id, target]) => [id, 'hyperlink', target] as const))
const edit = (row: number, target: string | null, column = 0) => ({ row, column, target })

test('links are set, changed and cleared with their relationships', () => {
  const [a, b, c] = ['https://a.example/?x&y', 'https://b.example', 'https://c.example']
  // Each case has sheet and relationships before, the edits, and both after. New ids go one above
  // the highest in use, so rId4 is followed by rId5. Kept links come first and new ones after
  // them. Relationships that no link of the sheet used before are left alone, as rId2 is when A1
  // is cleared.
  for (const [before, edits, after] of [
    [['<pageMargins/>', null], [edit(1, '#Summary!B2')], [`${links('<hyperlink ref="A2" location="Summary!B2"/>')}<pageMargins/>`, null]],
    [['', null], [edit(0, null)], ['', null]],
    // The later edit of a cell counts.
    [
      ['', rels(['rId4', b])],
      [edit(0, b), edit(0, a)],
      [links(outside('A1', 'rId5')), rels(['rId4', b], ['rId5', a])],
    ],
    [[links(outside('A1', 'rId1')), rels(['rId1', a], ['rId2', b])], [edit(0, null)], ['', rels(['rId2', b])]],
    // Another cell still needs the old relationship.
    [
      [links(outside('A1', 'rId1'), outside('A2', 'rId1')), rels(['rId1', a])],
      [edit(0, c)],
      [links(outside('A2', 'rId1'), outside('A1', 'rId2')), rels(['rId1', a], ['rId2', c])],
    ],
  ] as [[string, string | null], ReturnType<typeof edit>[], [string, string | null]][]) {
    const result = applyHyperlinkEdits(sheet(before[0]), before[1], edits)
    expect(result).toEqual({ worksheetXml: sheet(after[0]), relsXml: after[1] })
  }
  expect(applyHyperlinkEdits(sheet(''), null, [edit(0, a)]).relsXml).toContain(`Id="rId1"`)
})

test('a link over several cells leaves the edited one, and a merged area as a whole', () => {
  const merged = '<mergeCells><mergeCell ref="A1:C1"/></mergeCells>'
  const place = (ref: string): string => `<hyperlink ref="${ref}" location="Top"/>`
  const clear = (xml: string, row: number, column: number): string => applyHyperlinkEdits(xml, null, [edit(row, null, column)]).worksheetXml
  // An edit of A1 counts for the whole merged area A1:C1, so nothing of the link is left.
  expect(clear(sheet(merged + links(place('A1:C1'))), 0, 0)).toBe(sheet(merged))
  // Taking B2 out of A1:C3 leaves four pieces: the row above, the cells to its left and right, and
  // the row below. Each keeps the location.
  expect(clear(sheet(links(place('A1:C3'))), 1, 1)).toBe(sheet(links(place('A1:C1'), place('A2'), place('C2'), place('A3:C3'))))
})
