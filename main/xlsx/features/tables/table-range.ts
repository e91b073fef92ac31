// Tables that take in more rows or columns, or are moved.

import { appendChildren, editFirst, element, findElements, firstTag, indexAttr, readAttr, setAttrs } from '../../../office-graphics/markup'
import type { PackageEditor } from '../../../office-graphics/package'
import { applySplices } from '../../../office-graphics/xml'
import type { CellArea, WorkbookTableRange } from '../../contract'
import { cellTextInAttribute, columnNamesFor, decodeCellText, parseA1Area, toRef } from '../../package'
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
    const ranged = withMoreColumns(editFirst(editFirst(xml, 'table', withRef(area)), 'autoFilter', withRef(filtered)), area)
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

/** Their headers name them when all else is written. */
function withMoreColumns(xml: string, { startColumn, endColumn }: CellArea): string {
  const columns = findElements(xml, 'tableColumn').map(({ from, contentFrom }) => xml.slice(from, contentFrom))
  const missing = endColumn - startColumn + 1 - columns.length
  if (missing <= 0) return xml
  const old = columns.map(tag => decodeCellText(readAttr(tag, 'name') ?? ''))
  const names = columnNamesFor([...old, ...Array<string>(missing).fill('')], old)
  const lastId = Math.max(0, ...columns.map(tag => indexAttr(tag, 'id') ?? 0))
  const added = names.slice(old.length).map((name, at) => element('tableColumn', { id: lastId + at + 1, name: cellTextInAttribute(name) }))
  return editFirst(xml, 'tableColumns', list => setAttrs(appendChildren(list, added.join('')), { count: names.length }))
}

function movedBy({ startRow, startColumn, endRow, endColumn }: CellArea, rows: number, columns: number): CellArea {
  return { startRow: startRow + rows, startColumn: startColumn + columns, endRow: endRow + rows, endColumn: endColumn + columns }
}
