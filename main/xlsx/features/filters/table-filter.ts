// The filter of a table, which stands in the table's own part. The rows that it hides are told in the worksheet.

import { editChild } from '../../../office-graphics/markup'
import type { PackageEditor } from '../../../office-graphics/package'
import type { WorkbookFilterState } from '../../contract'
import { pathOfTable } from '../tables'
import { FilterEditError, serializeAutoFilter } from './filter-state'

const TABLE_ORDER = ['autoFilter', 'sortState', 'tableColumns', 'tableStyleInfo', 'extLst']

export async function applyTableFilter(editor: PackageEditor, tableName: string, filter: WorkbookFilterState['filter']): Promise<void> {
  const path = await pathOfTable(editor, tableName)
  if (path === undefined) throw new FilterEditError(`The workbook has no table "${tableName}" to filter.`)
  await editor.change(path, xml =>
    editChild(xml, TABLE_ORDER, 'autoFilter', old => (filter ? serializeAutoFilter(filter, old) : undefined)),
  )
}
