// Tables that take in more rows or columns.

import type { PackageEditor } from '../../../office-graphics/package'
import type { WorkbookTableRange } from '../../contract'
import { arrangeTableColumns, withTableRange } from '../../package'
import { TableAddError } from './errors'
import { pathOfTable } from './table-paths'

/**
 * Finds the table by name without regard to case, and rejects when there is none.
 */
export async function applyTableRange(editor: PackageEditor, { name, area }: WorkbookTableRange): Promise<void> {
  const path = await pathOfTable(editor, name)
  if (path === undefined) throw new TableAddError(`The workbook has no table "${name}".`)
  // The new range goes in first and the columns are arranged on that result. `at => at` maps each
  // position to itself, so columns keep their order.
  await editor.change(path, xml => arrangeTableColumns(withTableRange(xml, area), at => at))
}
