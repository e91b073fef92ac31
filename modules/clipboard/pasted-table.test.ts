// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import { cellsOf, pastedRows, textOfCell } from '.'

test('texts and tables that come together stand in rows below each other, and no cell is torn at its lines', () => {
  // The rowspan of 9 begins in the last row and is cut to 1, so it takes no row from what follows.
  const fees = '<table><tr><td><p>Rua A</p><p>Lisboa</p></td><td>10</td></tr><tr><td rowspan="9">Porto</td><td>20</td></tr></table>'
  const rows = [
    ['Rua A\nLisboa', '10'],
    ['Porto', '20'],
  ]
  // The paragraph with nothing but a hard space gives no row, and neither does the style element.
  // In the last case a table of one cell counts as layout, which leaves only texts and so no table
  // at all.
  for (const [html, expected] of [
    [
      `<h1>Fees</h1><p>of <b>2026</b><br>in euro</p>${fees}<p>&nbsp;</p>Regards`,
      [['Fees'], ['of 2026'], ['in euro'], ...rows, ['Regards']],
    ],
    [`<div>${fees}</div><style>p { }</style>${fees}`, [...rows, ...rows]],
    // A letter that is laid out by tables.
    [`<table><tr><td><table><tr><td>Dear Ana,</td></tr></table>${fees}</td></tr></table>`, [['Dear Ana,'], ...rows]],
    ['<p>Words</p><table><tr><td>alone</td></tr></table>', undefined],
  ] as const) {
    const table = pastedRows(html)
    const found = table && cellsOf(table).map(cells => cells.map(cell => cell && textOfCell(cell)))
    expect(found).toEqual(expected)
  }
})
