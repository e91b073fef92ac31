// Adds, removes, renames, hides and reorders the sheets of a package. What cannot be done safely is refused first.

import { CONTENT_TYPES_PATH } from '../../../office-graphics/package'
import { formulaPartOf } from '../dependents/formula-texts'
import { isPivotCacheDefinition } from '../dependents/pivots'
import { WORKSHEET_CONTENT_TYPE, addPartOverride, removePartOverrides } from '../parts/content-types'
import type { PackageEditor } from '../parts/editor'
import { WORKBOOK_RELS_PATH, WORKSHEET_REL_TYPE, addRelationship, removeRelationships } from '../parts/relationships'
import { SheetMap, type SheetRenames } from '../references/sheet-names'
import { SheetEditError } from './errors'
import { partsOfRemovedSheets, refuseIfStillRead, type RemovedSheet } from './removed-sheets'
import { parseSheetElements, resolveWorksheetPath } from './sheet-elements'
import { renameSheetInPivotCacheSource, renameSheetReferences, searchableName } from './sheet-mentions'
import { renamesOf, standInsOf, validateSheetPlan, type AddedSheet, type SheetPlan } from './sheet-plan'
import { applySheetPlanToWorkbookXml } from './workbook-sheets'

/** Answers the new workbook part, which the save goes on changing. */
export async function applySheetPlanToPackage(
  editor: PackageEditor,
  plan: SheetPlan,
  added: readonly AddedSheet[],
  workbookXml: string,
): Promise<string> {
  validateSheetPlan(workbookXml, plan)
  const removedSheets: RemovedSheet[] = []
  for (const name of new Set(plan.removals)) removedSheets.push({ name, path: await resolveWorksheetPath(editor, name) })
  const removedParts = removedSheets.length > 0 ? await partsOfRemovedSheets(editor, removedSheets) : new Set<string>()
  if (removedSheets.length > 0) await refuseIfStillRead(editor, workbookXml, removedSheets, removedParts)
  for (const path of removedParts) editor.remove(path)

  const fromStandIns = standInsOf(plan).map(([name, standIn]) => [standIn, name] as const)
  const renames = new SheetMap([...renamesOf(plan), ...fromStandIns])
  await renameInParts(editor, renames)
  await listParts(editor, workbookXml, removedSheets, removedParts, added)
  return applySheetPlanToWorkbookXml(renameSheetReferences(workbookXml, 'workbook', renames), plan, added)
}

async function renameInParts(editor: PackageEditor, renames: SheetRenames): Promise<void> {
  if (renames.names.length === 0) return
  const paths = (await editor.paths()).filter(path => formulaPartOf(path) !== undefined || isPivotCacheDefinition(path))
  for (const path of paths) {
    if (await editor.canPatch(path)) continue
    for (const name of renames.names) {
      if (!(await editor.containsText(path, searchableName(name)))) continue
      throw new SheetEditError(`${path} references "${name}" but is too large to rewrite — renaming this sheet cannot be saved.`)
    }
  }
  for (const path of paths) {
    if (!(await editor.canPatch(path))) continue
    const part = formulaPartOf(path)
    const old = await editor.readText(path)
    editor.releaseSourceText(path)
    const renamed = part ? renameSheetReferences(old, part, renames) : renameSheetInPivotCacheSource(old, renames)
    if (renamed !== old) editor.write(path, renamed)
  }
}

/** The lists of parts: the workbook's relationships and the content types. */
async function listParts(
  editor: PackageEditor,
  workbookXml: string,
  removedSheets: readonly RemovedSheet[],
  removedParts: ReadonlySet<string>,
  added: readonly AddedSheet[],
): Promise<void> {
  if (removedSheets.length === 0 && added.length === 0) return
  const removedNames = new Set(removedSheets.map(({ name }) => name))
  const removedIds = new Set(
    parseSheetElements(workbookXml).flatMap(({ name, relationshipId }) => (removedNames.has(name) ? [relationshipId] : [])),
  )
  let rels = removeRelationships(await editor.readText(WORKBOOK_RELS_PATH), ({ id }) => removedIds.has(id))
  let types = removePartOverrides(await editor.readText(CONTENT_TYPES_PATH), removedParts)
  for (const { path, relationshipId } of added) {
    rels = addRelationship(rels, relationshipId, WORKSHEET_REL_TYPE, path.replace(/^xl\//, ''))
    types = addPartOverride(types, path, WORKSHEET_CONTENT_TYPE)
  }
  editor.write(WORKBOOK_RELS_PATH, rels)
  editor.write(CONTENT_TYPES_PATH, types)
}
