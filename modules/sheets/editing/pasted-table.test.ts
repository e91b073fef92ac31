// @vitest-environment happy-dom

import { expect, test } from 'vitest'
import { readHtmlTable } from './pasted-table'

test('a cell looks like all of its text does, whatever element says so', () => {
  // In the third case the `<b>` holds "due" and the cell "Fee due". `wholeOf` enters only a child
  // whose trimmed text equals that of the cell, so a format of part of the text is left out.
  for (const [cell, style] of [
    ['<td><p style="font-weight:bold;text-align:center">Fee</p></td>', { bold: true, horizontalAlignment: 'center' }],
    ['<th align="right"><i>Fee</i></th>', { bold: true, italic: true, horizontalAlignment: 'right' }],
    ['<td>Fee <b>due</b></td>', undefined],
    // Where texts begin at the left, amounts don't in a workbook.
    ['<td><p style="text-align:left">5</p></td>', undefined],
  ] as const)
    expect(readHtmlTable(`<table><tr>${cell}</tr></table>`)![0]![0]!.style, cell).toEqual(style)
})
