// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import { trimSpans } from '.'

test('cells reach over the columns and rows that a table has, and no further', () => {
  // In the second table the lower row has cells beginning in columns 1 and 2, so there are three
  // columns, and a colspan of 1000 that begins in column 1 shrinks to 2.
  for (const [rows, spans] of [
    ['<tr><td><td><td></tr><tr><td colspan="100"></tr>', ['1×1 1×1 1×1', '3×1']],
    ['<tr><td rowspan="65534"><td colspan="1000"></tr><tr><td><td></tr>', ['1×2 2×1', '1×1 1×1']],
    ['<tr><td colspan="2"><td></tr><tr><td rowspan="9"><td colspan="2"></tr><tr><td></tr>', ['2×1 1×1', '1×2 2×1', '1×1']],
  ] as const) {
    const page = new DOMParser().parseFromString(`<table>${rows.replaceAll(/(<td[^>]*>)/g, '$1</td>')}</table>`, 'text/html')
    trimSpans(page)
    // Columns are written before rows, so "1×2" is a cell two rows high.
    const found = [...page.querySelectorAll('tr')].map(({ cells }) => [...cells].map(cell => `${cell.colSpan}×${cell.rowSpan}`).join(' '))
    expect(found).toEqual(spans)
  }
})
