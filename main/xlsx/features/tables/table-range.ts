// Tables that take in more rows.

import { editFirst, setAttrs } from '../../../office-graphics/markup'
import type { PackageEditor } from '../../../office-graphics/package'
import type { WorkbookTableRange } from '../../contract'
import { toRef } from '../../package'
import { TableAddError } from './errors'
import { pathOfTable } from './table-paths'

/** Of one without totals, whose filter holds for the whole of it. */
export async function applyTableRange(editor: PackageEditor, { name, area }: WorkbookTableRange): Promise<void> {
  const path = await pathOfTable(editor, name)
  if (path === undefined) throw new TableAddError(`The workbook has no table "${name}".`)
  const withRef = (element: string): string => setAttrs(element, { ref: toRef(area) })
  await editor.change(path, xml => editFirst(editFirst(xml, 'table', withRef), 'autoFilter', withRef))
}
