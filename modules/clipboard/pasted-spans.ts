const MOST_COLUMNS = 16_384

/**
 * Many pages have cells that reach over more columns and rows than there are, "100%" for one. They end with their table here, as browsers
 * show them. Answers the column in which each cell begins.
 */
export function trimSpans(page: Document): Map<HTMLTableCellElement, number> {
  const starts = new Map<HTMLTableCellElement, number>()
  for (const table of page.querySelectorAll('table')) {
    const rows = [...table.rows]
    /** The first row in which the column is free again. */
    const freeFrom: number[] = []
    let last = 0
    for (const [at, row] of rows.entries()) {
      let column = 0
      for (const cell of row.cells) {
        while (freeFrom[column]! > at) column++
        const down = cell.rowSpan === 0 ? Infinity : cell.rowSpan
        if (at + down > rows.length) cell.rowSpan = rows.length - at
        starts.set(cell, column)
        last = Math.max(last, column)
        const end = Math.min(column + cell.colSpan, MOST_COLUMNS)
        for (; column < end; column++) freeFrom[column] = at + cell.rowSpan
      }
    }
    for (const { cells } of rows) {
      for (const cell of cells) cell.colSpan = Math.min(cell.colSpan, last + 1 - starts.get(cell)!)
    }
  }
  return starts
}
