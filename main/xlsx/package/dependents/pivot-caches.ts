// What pivot tables remember of their sources. That is a part of the workbook, which several tables may share: it goes with the last of them.

import { findUnusedParts, partPathForRels, relationshipIdOf, relationshipKind, type PackageEditor } from '../../../office-graphics/package'
import { element, findElements, rawAttr, startTags } from '../../../office-graphics/markup'
import { editWorkbookChild } from '../markup/part-children'
import { moveRefRange } from '../references/formula-references'
import type { SheetShifts } from '../references/shifts'
import { RefusedError } from '../refused-error'
import { WORKBOOK_PATH } from '../workbook-parts'

/**
 * Takes pivot tables out of a package, along with the caches that nothing else uses. One entry
 * point picks the tables whose cells are all removed, the other a single table given by its path,
 * and both end in withoutPivots, which clears caches, relationships and unused parts in that
 * order. The editor is changed in place, but the workbook text is only passed through and
 * answered, so the caller must keep the result.
 */
const PIVOT_FILTERS = /^xl\/(?:slicer|timeline)Caches\//

/** Buttons that filter pivot tables, which they name in a way of their own. */
export function hasPivotFilters(editor: PackageEditor): boolean {
  return editor.paths().some(path => PIVOT_FILTERS.test(path))
}

export async function pivotTablesOf(editor: PackageEditor, worksheetPath: string): Promise<string[]> {
  const relationships = await editor.relationshipsOf(worksheetPath)
  return relationships.flatMap(({ type, target, external }) =>
    relationshipKind(type) === 'pivotTable' && !external ? editor.partAt(worksheetPath, target) : [],
  )
}

/** Removes the pivot tables whose cells all go. Answers the new workbook part. */
export async function withoutRemovedPivots(
  editor: PackageEditor,
  worksheetPath: string,
  shifts: SheetShifts,
  workbookXml: string,
): Promise<string> {
  const gone = new Set<string>()
  for (const table of await pivotTablesOf(editor, worksheetPath)) {
    // A table that is absent or can't be patched yields no location, and so it is kept.
    const [location] = editor.has(table) && editor.canPatch(table) ? startTags(await editor.readText(table), 'location') : []
    if (location !== undefined && moveRefRange(rawAttr(location, 'ref') ?? '', shifts) === null) gone.add(table)
  }
  // With filters in the workbook, even tables whose cells all go are kept, without an error.
  // withoutDeletedPivot refuses in the same case.
  return hasPivotFilters(editor) ? workbookXml : withoutPivots(editor, worksheetPath, gone, workbookXml)
}

/** Removes pivot tables that the user has deleted. Answers the new workbook part. */
export async function withoutDeletedPivot(
  editor: PackageEditor,
  worksheetPath: string,
  path: string,
  workbookXml: string,
): Promise<string> {
  if (!(await pivotTablesOf(editor, worksheetPath)).includes(path)) return workbookXml
  if (hasPivotFilters(editor)) throw new RefusedError(`Filters of the workbook may name ${path}.`, { code: 'pivot-cells' })
  return withoutPivots(editor, worksheetPath, new Set([path]), workbookXml)
}

async function withoutPivots(
  editor: PackageEditor,
  worksheetPath: string,
  gone: ReadonlySet<string>,
  workbookXml: string,
): Promise<string> {
  if (gone.size === 0) return workbookXml
  // Caches come first, because isReadBy still needs the relationships of the tables that go.
  // Unused parts are looked for last, once the sheet no longer leads to these tables.
  const left = await withoutPivotCaches(editor, gone, workbookXml)
  await editor.removeRelationships(worksheetPath, ({ target, external }) => !external && gone.has(editor.partAt(worksheetPath, target)))
  await editor.removeParts(await findUnusedParts(editor, gone))
  return left
}

/** The workbook no longer leads to what only these tables need. Answers its new part. */
export async function withoutPivotCaches(editor: PackageEditor, tables: ReadonlySet<string>, workbookXml: string): Promise<string> {
  if (tables.size === 0) return workbookXml
  const used = new Set<string>()
  for (const path of editor.paths()) {
    const owner = path.endsWith('.rels') ? partPathForRels(path) : undefined
    // The workbook links to the caches itself and the given tables are going, so neither counts as
    // a user. If two tables share a cache and only the first goes, the second still puts the cache
    // into the used set, and it stays.
    if (owner === undefined || owner === WORKBOOK_PATH || tables.has(owner)) continue
    for (const target of await editor.targetsOf(owner)) used.add(target)
  }
  const lost = new Set<string>()
  for (const { id, type, target } of await editor.relationshipsOf(WORKBOOK_PATH)) {
    const cache = relationshipKind(type) === 'pivotCacheDefinition' ? editor.partAt(WORKBOOK_PATH, target) : undefined
    // A cache without any user that none of these tables read is left alone.
    if (id !== undefined && cache !== undefined && !used.has(cache) && (await isReadBy(editor, cache, tables))) lost.add(id)
  }
  if (lost.size === 0) return workbookXml
  await editor.removeRelationships(WORKBOOK_PATH, ({ id }) => id !== undefined && lost.has(id))
  return editWorkbookChild(workbookXml, 'pivotCaches', (caches = '') => {
    const all = findElements(caches, 'pivotCache').map(({ from, to }) => caches.slice(from, to))
    const left = all.filter(cache => !lost.has(relationshipIdOf(cache) ?? ''))
    // An emptied list answers undefined instead of an element without entries.
    return left.length > 0 ? element('pivotCaches', {}, left.join('')) : undefined
  })
}

async function isReadBy(editor: PackageEditor, cache: string, tables: ReadonlySet<string>): Promise<boolean> {
  for (const table of tables) if ((await editor.targetsOf(table)).includes(cache)) return true
  return false
}
