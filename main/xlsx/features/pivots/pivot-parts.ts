// The parts of pivot tables: a table's layout belongs to a sheet, its cache to the workbook, and several tables may share a cache.

import { appendChildren, element, indexAttr, startTags } from '../../../office-graphics/markup'
import { R_NS, relationshipKind, resolveRelTarget, type PackageEditor } from '../../../office-graphics/package'
import { WORKBOOK_PATH, editWorkbookChild } from '../../package'
import { cacheDefinitionXml, cacheRecordsXml, type PivotData } from './cache'
import type { PivotLayout } from './layout'

export const PIVOT_CONTENT = 'application/vnd.openxmlformats-officedocument.spreadsheetml'

export function pivotTablePaths(editor: PackageEditor): string[] {
  return editor.paths().filter(path => /^xl\/pivotTables\/[^/]+\.xml$/.test(path))
}

/** The parts of that kind which `owner` is related to, such as "pivotTable". */
export async function relatedParts(editor: PackageEditor, owner: string, kind: string): Promise<{ id?: string; path: string }[]> {
  const relationships = await editor.relationshipsOf(owner)
  return relationships.flatMap(({ id, type, target }) =>
    relationshipKind(type) === kind ? [{ id, path: resolveRelTarget(owner, target) }] : [],
  )
}

export async function usesCache(editor: PackageEditor, tablePath: string, cachePath: string): Promise<boolean> {
  return (await relatedParts(editor, tablePath, 'pivotCacheDefinition')).some(({ path }) => path === cachePath)
}

/** Writes the definition and the records of a cache. Some programs leave the records out; then they are added. */
export async function writePivotCache(editor: PackageEditor, path: string, layout: PivotLayout, data: PivotData): Promise<void> {
  const [old] = await relatedParts(editor, path, 'pivotCacheRecords')
  const recordsPath = old?.path ?? editor.allocatePartPath('xl/pivotCache/pivotCacheRecords', '.xml')
  editor.write(recordsPath, cacheRecordsXml(layout, data))
  const recordsId = old?.id ?? (await editor.relate(path, 'pivotCacheRecords', recordsPath))
  editor.write(path, cacheDefinitionXml(layout, data, recordsId))
  await editor.addContentTypes({
    [recordsPath]: `${PIVOT_CONTENT}.pivotCacheRecords+xml`,
    [path]: `${PIVOT_CONTENT}.pivotCacheDefinition+xml`,
  })
}

/** Pivot tables know their cache by the number that the workbook part gives it. */
export async function addPivotCache(
  editor: PackageEditor,
  layout: PivotLayout,
  data: PivotData,
  workbookXml: string,
): Promise<{ id: number; path: string; workbookXml: string }> {
  const path = editor.allocatePartPath('xl/pivotCache/pivotCacheDefinition', '.xml')
  await writePivotCache(editor, path, layout, data)
  const id = startTags(workbookXml, 'pivotCache').reduce((max, tag) => Math.max(max, indexAttr(tag, 'cacheId') ?? 0), 0) + 1
  const relationshipId = await editor.relate(WORKBOOK_PATH, 'pivotCacheDefinition', path)
  const entry = element('pivotCache', { cacheId: id, 'xmlns:r': R_NS, 'r:id': relationshipId })
  const listed = editWorkbookChild(workbookXml, 'pivotCaches', (caches = '<pivotCaches/>') => appendChildren(caches, entry))
  return { id, path, workbookXml: listed }
}
