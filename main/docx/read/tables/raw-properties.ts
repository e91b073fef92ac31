// The exact properties of rows and cells, kept beside what was read of them, so that a table can be written back without loss.

import { TagCursor } from '../../../office-graphics/markup'
import type { TableCellModel } from '../../model'

interface RawRow {
  trPr: string | null
  /** The `w:tcPr` of each cell. */
  cells: (string | undefined)[]
}

/**
 * Gives each row's `w:trPr` and sets `rawTcPr` on the cells. Where elements and model do not match one to one, as with rows in
 * content controls or merged cells, nothing is kept: wrong properties would be worse than none.
 */
export function attachRawTablePr(tableXml: string, rows: readonly TableCellModel[][]): (string | null)[] {
  const rawRows = rawRowsOf(tableXml)
  if (rawRows.length !== rows.length) return rows.map(() => null)
  return rawRows.map((raw, row) => {
    const cells = rows[row]!.filter(cell => !cell.gridGap)
    if (raw.cells.length === cells.length) {
      raw.cells.forEach((tcPr, index) => {
        if (tcPr !== undefined) cells[index]!.rawTcPr = tcPr
      })
    }
    return raw.trPr
  })
}

/** One pass over the tags, since tables may be most of a document. */
function rawRowsOf(tableXml: string): RawRow[] {
  const rows: RawRow[] = []
  const tags = new TagCursor(tableXml)
  /** The elements that are open, the table first. What lies deeper than the properties of a cell only counts. */
  const open: { name: string; start: number }[] = []
  while (tags.next()) {
    if (tags.kind !== 'close') {
      const name = open.length < 4 ? tags.name : ''
      open.push({ name, start: tags.from })
      if (name === 'w:tr' && open.length === 2) rows.push({ trPr: null, cells: [] })
      if (name === 'w:tc' && open.length === 3 && open[1]!.name === 'w:tr') rows.at(-1)!.cells.push(undefined)
    }
    if (tags.kind === 'open') continue
    const closed = open.pop()
    if (closed?.name !== 'w:trPr' && closed?.name !== 'w:tcPr') continue
    const path = open.map(element => element.name).join(' ')
    const row = rows.at(-1)
    const xml = tableXml.slice(closed.start, tags.to)
    if (closed.name === 'w:trPr' && path === 'w:tbl w:tr') row!.trPr ??= xml
    if (closed.name === 'w:tcPr' && path === 'w:tbl w:tr w:tc') row!.cells[row!.cells.length - 1] ??= xml
  }
  return rows
}
