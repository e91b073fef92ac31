// New pivot tables. Each gets a part for its layout, and a cache that is computed from the cells of its source.

import { firstTagAttr } from '../../../office-graphics/markup'
import type { PackageEditor } from '../../../office-graphics/package'
import type { CellScalar } from '../../contract'
import { WORKBOOK_PATH, countsFrom1904, parseSheetElements, readCellValues, resolveWorksheetPath, type PivotAddition } from '../../package'
import { dataOf } from './cache'
import { PivotAddError, refuseFaultyLayout } from './check-layout'
import { readLayout, type PivotLayout } from './layout'
import { withNativeGroups } from './native-groups'
import { PIVOT_CONTENT, addPivotCache, pivotTablePaths } from './pivot-parts'
import { pivotTableXml } from './table-part'

type PlacedPivot = Omit<PivotAddition, 'sheetName'> & { worksheetPath: string }

/** Answers the workbook part with the new caches in its list. */
export async function applyPivotAdditions(
  editor: PackageEditor,
  additions: readonly PlacedPivot[],
  workbookXml: string,
  shortDate?: string,
): Promise<string> {
  // Holds the existing names in lower case and gains each new one, so two additions of the same
  // save cannot share a name either, even if they differ in case.
  const taken = await namesInUse(editor)
  const date1904 = countsFrom1904(workbookXml)
  // Carried from one addition to the next, since each cache enters its entry into this text.
  // Starting again from the argument would lose the earlier entries.
  let workbook = workbookXml
  for (const addition of additions) {
    // Comes first, so that a faulty layout throws before any part of this pivot table is added.
    refuseFaultyLayout(addition)
    const key = addition.name.toLowerCase()
    if (taken.has(key))
      throw new PivotAddError(`Pivot name "${addition.name}" is already taken in this workbook.`, {
        code: 'name-taken',
        about: addition.name,
      })
    taken.add(key)
    const plain = readLayout(addition)
    // The rows are read before the layout is final, because the groups are worked out from the
    // values in them.
    const rows = await readSource(editor, plain)
    const layout = withNativeGroups(plain, rows, date1904)
    const data = dataOf(layout, rows, date1904)
    const cache = await addPivotCache(editor, layout, data, workbook)
    workbook = cache.workbookXml
    const path = editor.allocatePartPath('xl/pivotTables/pivotTable', '.xml')
    // The table gets the same members as the cache. Both refer to members by position, so the two
    // lists must not differ in order.
    editor.add(path, pivotTableXml(layout, cache.id, data.members, shortDate))
    await editor.addContentTypes({ [path]: `${PIVOT_CONTENT}.pivotTable+xml` })
    // The table points to its cache, and the worksheet points to the table. The path has to be
    // allocated before either link can be made.
    await editor.relate(path, 'pivotCacheDefinition', cache.path)
    await editor.relate(addition.worksheetPath, 'pivotTable', path)
  }
  return workbook
}

async function namesInUse(editor: PackageEditor): Promise<Set<string>> {
  const names = new Set<string>()
  for (const path of pivotTablePaths(editor)) {
    names.add((firstTagAttr(await editor.readText(path), 'pivotTableDefinition', 'name') ?? '').toLowerCase())
  }
  return names
}

/** The rows below the header. Where the sheet is missing the cache stays empty, until somebody refreshes the table. */
async function readSource(editor: PackageEditor, { sourceSheet, sourceArea }: PivotLayout): Promise<CellScalar[][]> {
  const sheets = parseSheetElements(await editor.readText(WORKBOOK_PATH))
  if (!sheets.some(({ name }) => name === sourceSheet)) return []
  const path = await resolveWorksheetPath(editor, sourceSheet)
  // The area includes the header, so reading starts one row further down; the other bounds stay.
  return readCellValues(editor, path, { ...sourceArea, startRow: sourceArea.startRow + 1 })
}
