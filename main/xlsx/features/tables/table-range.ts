// Tables that take in more rows, or are moved.

import { editFirst, findElements, firstTag, indexAttr, readAttr, setAttrs } from '../../../office-graphics/markup'
import type { PackageEditor } from '../../../office-graphics/package'
import { applySplices } from '../../../office-graphics/xml'
import type { CellArea, WorkbookTableRange } from '../../contract'
import { parseA1Area, toRef } from '../../package'
import { TableAddError } from './errors'
import { pathOfTable } from './table-paths'

export async function applyTableRange(editor: PackageEditor, { name, area }: WorkbookTableRange): Promise<void> {
  const path = await pathOfTable(editor, name)
  if (path === undefined) throw new TableAddError(`The workbook has no table "${name}".`)
  await editor.change(path, xml => {
    const tag = firstTag(xml, 'table') ?? ''
    const old = parseA1Area(readAttr(tag, 'ref') ?? '') ?? area
    const [rows, columns] = [area.startRow - old.startRow, area.startColumn - old.startColumn]
    const withRef = (ref: CellArea) => (element: string) => setAttrs(element, { ref: toRef(ref) })
    // Totals are neither filtered nor sorted.
    const filtered = { ...area, endRow: area.endRow - (indexAttr(tag, 'totalsRowCount') ?? 0) }
    const ranged = editFirst(editFirst(xml, 'table', withRef(area)), 'autoFilter', withRef(filtered))
    if (rows === 0 && columns === 0) return ranged
    const sorted = ['sortState', 'sortCondition'].flatMap(part => findElements(ranged, part))
    return applySplices(
      ranged,
      sorted.flatMap(({ from, contentFrom }) => {
        const element = ranged.slice(from, contentFrom)
        const range = parseA1Area(readAttr(element, 'ref') ?? '')
        return range ? [{ from, to: contentFrom, insert: withRef(movedBy(range, rows, columns))(element) }] : []
      }),
    )
  })
}

function movedBy({ startRow, startColumn, endRow, endColumn }: CellArea, rows: number, columns: number): CellArea {
  return { startRow: startRow + rows, startColumn: startColumn + columns, endRow: endRow + rows, endColumn: endColumn + columns }
}
