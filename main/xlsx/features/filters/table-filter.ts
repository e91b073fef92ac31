// The filter of a table, which stands in the table's own part. The rows that it hides are told in the worksheet.

import { editChild, firstTag, readAttr } from '../../../office-graphics/markup'
import type { PackageEditor } from '../../../office-graphics/package'
import type { WorkbookFilterState } from '../../contract'
import { tablePaths } from '../tables'
import { FilterEditError, serializeAutoFilter } from './filter-state'

const TABLE_ORDER = ['autoFilter', 'sortState', 'tableColumns', 'tableStyleInfo', 'extLst']

export async function applyTableFilter(editor: PackageEditor, tableName: string, filter: WorkbookFilterState['filter']): Promise<void> {
  for (const path of tablePaths(editor)) {
    const xml = await editor.readText(path)
    const tag = firstTag(xml, 'table')
    const name = readAttr(tag, 'displayName') ?? readAttr(tag, 'name')
    if (name?.toLowerCase() !== tableName.toLowerCase()) continue
    return editor.write(
      path,
      editChild(xml, TABLE_ORDER, 'autoFilter', () => (filter ? serializeAutoFilter(filter) : undefined)),
    )
  }
  throw new FilterEditError(`The workbook has no table "${tableName}" to filter.`)
}
