// @vitest-environment happy-dom

import { expect, test } from 'vitest'
import { tableSource } from './pasted-table'

// The last row decides how a column is aligned, so "1 200" on the right gives "---:" under a
// heading without a style. Places that a joined cell covers stay empty, which keeps each row at
// the full width.
test('tables that are pasted alone become tables of the note', () => {
  // Bold is dropped in the first row, as "a\*" shows, while "~~b~~" there and "**c**" below keep
  // their marks. One column, or words beside the table, gives undefined.
  for (const [html, source] of [
    [
      '<style>td {}</style><table><tr><th>Who</th><th>Fee | tax</th></tr><tr><td><p>Ana</p><p>Lisboa</p></td><td style="text-align:right">1 200</td></tr></table>',
      '| Who | Fee \\| tax |\n| --- | ---: |\n| Ana<br>Lisboa | 1 200 |',
    ],
    [
      '<table><tr><td rowspan="2">a</td><td colspan="2">b</td></tr><tr><td>c</td><td>d</td></tr></table>',
      '| a | b |  |\n| --- | --- | --- |\n|  | c | d |',
    ],
    [
      '<table><tr><td><p style="text-align:center">a</p></td><td><p style="text-align:right">1</p></td></tr></table>',
      '| a | 1 |\n| :---: | ---: |',
    ],
    [
      '<table><tr><td>[a]</td><td><img src="data:image/png;base64,AA=="></td></tr></table>',
      '| \\[a\\] | ![](data:image/png;base64,AA==) |\n| --- | --- |',
    ],
    [
      '<table><tr><td><b>a*</b></td><td><s>b</s></td></tr><tr><td><b>c</b></td><td>d</td></tr></table>',
      '| a\\* | ~~b~~ |\n| --- | --- |\n| **c** | d |',
    ],
    ['<table><tr><td>a</td></tr><tr><td>b</td></tr></table>', undefined],
    ['<p>Fees:</p><table><tr><td>a</td><td>b</td></tr></table>', undefined],
    ['<b>a</b>', undefined],
  ] as const)
    expect(tableSource(html), html).toBe(source)
})
