// Pivot tables that the page has filled again. They take up other cells, and may have another layout.

import { editFirst, firstTag, firstTagAttr, readAttr, setAttrs, wholeAttr } from '../../../office-graphics/markup'
import { relationshipKind, type PackageEditor } from '../../../office-graphics/package'
import type { CellArea } from '../../contract'
import { WORKBOOK_PATH, parseA1Area, readCellValues, toRef, RefusedError, type PivotRefreshUpdate } from '../../package'
import { dataOf, type PivotData } from './cache'
import { refuseFaultyLayout } from './check-layout'
import { readLayout, type PivotLayout, type PivotRecord } from './layout'
import { withNativeGroups } from './native-groups'
import { addPivotCache, pivotTablePaths, relatedParts, usesCache, writePivotCache } from './pivot-parts'
import { setPivotRefreshOnLoad } from './refresh'
import { pivotTableXml } from './table-part'

/** Refuses a change of a pivot table. Nothing of the save is written. */
export class PivotExpandError extends RefusedError {}

type PlacedUpdate = Omit<PivotRefreshUpdate, 'sheetName'> & { worksheetPath: string }

/** The sheets must still be as the file has them: this looks whether the cells that a table grows into are free. */
export async function applyPivotLayoutExpansions(
  editor: PackageEditor,
  updates: readonly PlacedUpdate[],
  shortDate?: string,
): Promise<void> {
  for (const { cachePath, worksheetPath, newOutputRef, relayout } of updates) {
    const area = areaOf(newOutputRef)
    const path = await findTable(editor, worksheetPath, cachePath, area)
    const old = path === undefined ? undefined : locationOf(await editor.readText(path))
    // Tables that are gone need no other place.
    if (path === undefined || !old) continue
    if (!startsLike(area, old)) throw new PivotExpandError(`Pivot "${newOutputRef}" cannot change its top-left cell during refresh.`)
    await refuseTakenCells(editor, worksheetPath, addedAreas(area, old))
    if (relayout) await layOut(editor, path, cachePath, { ...relayout, location: area }, shortDate)
    else if (toRef(area) !== toRef(old)) {
      editor.write(
        path,
        editFirst(await editor.readText(path), 'location', location => setAttrs(location, { ref: toRef(area) })),
      )
    }
  }
}

/** Tables made from one source share a cache, so the sheet tells which is meant; and where it has several, their first cell. */
async function findTable(editor: PackageEditor, worksheetPath: string, cachePath: string, area: CellArea): Promise<string | undefined> {
  const found: string[] = []
  for (const { path } of await relatedParts(editor, worksheetPath, 'pivotTable')) {
    if (!editor.has(path) || !(await usesCache(editor, path, cachePath))) continue
    const old = locationOf(await editor.readText(path))
    if (old && startsLike(area, old)) return path
    found.push(path)
  }
  return found[0]
}

async function refuseTakenCells(editor: PackageEditor, worksheetPath: string, areas: readonly CellArea[]): Promise<void> {
  for (const area of areas) {
    const rows = await readCellValues(editor, worksheetPath, area)
    if (rows.every(row => row.every(value => value === null))) continue
    const conflict = `Pivot expansion into ${toRef(area)} conflicts with existing worksheet content.`
    throw new PivotExpandError(`${conflict} Clear the area first or move the pivot.`, { code: 'pivot-room' })
  }
}

/** What an area has beside another with the same first cell: a band below, and one to the right of what both share. */
function addedAreas(area: CellArea, old: CellArea): CellArea[] {
  const { startRow, startColumn, endRow, endColumn } = area
  const below = { startRow: old.endRow + 1, startColumn, endRow, endColumn }
  const right = { startRow, startColumn: old.endColumn + 1, endRow: Math.min(endRow, old.endRow), endColumn }
  return [...(endRow > old.endRow ? [below] : []), ...(endColumn > old.endColumn ? [right] : [])]
}

/**
 * Writes the table anew under its old name, with an empty cache that is filled when the file is next opened. Where other tables
 * use the old cache, this one gets its own: the items of the others are numbers into it.
 */
async function layOut(editor: PackageEditor, path: string, cachePath: string, record: PivotRecord, shortDate?: string): Promise<void> {
  const root = firstTag(await editor.readText(path), 'pivotTableDefinition')
  const name = readAttr(root, 'name')
  const cacheId = wholeAttr(root, 'cacheId')
  if (!name || cacheId === undefined) throw new PivotExpandError('The pivot table definition is missing its name or cacheId.')
  // The source is told as the file has it: columns that come into it or go do so after this.
  const { startColumn } = record.sourceArea
  const sourceArea = { ...record.sourceArea, endColumn: startColumn + record.fieldNames.length - 1 }
  refuseFaultyLayout({ ...record, name, sourceArea })
  const layout = withNativeGroups(readLayout({ ...record, name }), [])
  const data = dataOf(layout, [])
  let cache = { id: cacheId, path: cachePath }
  if (await isShared(editor, cachePath)) cache = await giveOwnCache(editor, path, layout, data)
  else await writePivotCache(editor, cachePath, layout, data)
  editor.write(cache.path, setPivotRefreshOnLoad(await editor.readText(cache.path)))
  editor.write(path, pivotTableXml(layout, cache.id, data.members, shortDate))
}

async function isShared(editor: PackageEditor, cachePath: string): Promise<boolean> {
  let users = 0
  for (const path of pivotTablePaths(editor)) if (await usesCache(editor, path, cachePath)) users++
  return users > 1
}

async function giveOwnCache(
  editor: PackageEditor,
  tablePath: string,
  layout: PivotLayout,
  data: PivotData,
): Promise<{ id: number; path: string }> {
  const { workbookXml, id, path } = await addPivotCache(editor, layout, data, await editor.readText(WORKBOOK_PATH))
  editor.write(WORKBOOK_PATH, workbookXml)
  await editor.removeRelationships(tablePath, ({ type }) => relationshipKind(type) === 'pivotCacheDefinition')
  await editor.relate(tablePath, 'pivotCacheDefinition', path)
  return { id, path }
}

function areaOf(reference: string): CellArea {
  const area = parseA1Area(reference.trim().toUpperCase())
  if (!area) throw new PivotExpandError(`Cannot parse area ref "${reference}".`)
  return area
}

function locationOf(tableXml: string): CellArea | undefined {
  const reference = firstTagAttr(tableXml, 'location', 'ref')
  return reference ? areaOf(reference) : undefined
}

function startsLike(a: CellArea, b: CellArea): boolean {
  return a.startRow === b.startRow && a.startColumn === b.startColumn
}
