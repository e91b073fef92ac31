// Adds, removes, renames, hides and reorders the sheets of a package. What cannot be done safely is refused first.

import { RELATIONSHIPS_TYPE, relativeTarget, type PackageEditor } from '../../../office-graphics/package'
import { formulaPartOf } from '../dependents/formula-texts'
import { isPivotCacheDefinition } from '../dependents/pivots'
import { WORKBOOK_PATH, WORKSHEET_CONTENT_TYPE } from '../workbook-parts'
import { SheetMap, type SheetRenames } from '../references/sheet-names'
import { SheetEditError } from './errors'
import { markRemovedSheets, partsOfRemovedSheets, refuseIfStillRead, withoutTheirPivotCaches, type RemovedSheet } from './removed-sheets'
import { parseSheetElements, resolveWorksheetPath } from './sheet-elements'
import { renameSheetInPivotCacheSource, renameSheetReferences, searchableName } from './sheet-mentions'
import { renamesOf, standInsOf, validateSheetPlan, type AddedSheet, type SheetPlan } from './sheet-plan'
import { applySheetPlanToWorkbookXml } from './workbook-sheets'

/** Answers the new workbook part, which the save goes on changing. */
export async function applySheetPlanToPackage(
  editor: PackageEditor,
  plan: SheetPlan,
  added: readonly AddedSheet[],
  oldWorkbookXml: string,
): Promise<string> {
  // The plan is checked against the old workbook text before any part is touched.
  validateSheetPlan(oldWorkbookXml, plan)
  const removedSheets: RemovedSheet[] = []
  // Paths are resolved now, while the workbook still has its relationships to these sheets;
  // `listSheets` drops them later. The set keeps a sheet that is named twice from being removed
  // twice.
  for (const name of new Set(plan.removals)) removedSheets.push({ name, path: await resolveWorksheetPath(editor, name) })
  let workbookXml = oldWorkbookXml
  if (removedSheets.length > 0) {
    // The order matters. The pivot caches of the removed sheets go first, and charts, rules and
    // names are marked, so that `refuseIfStillRead` meets only the readers that remain. The parts
    // are removed last, because that check still reads the tables among them.
    workbookXml = await withoutTheirPivotCaches(editor, removedSheets, workbookXml)
    const removedParts = await partsOfRemovedSheets(editor, removedSheets)
    workbookXml = await markRemovedSheets(editor, workbookXml, removedSheets, removedParts)
    await refuseIfStillRead(editor, workbookXml, removedSheets, removedParts)
    await editor.removeParts(removedParts)
  }

  const fromStandIns = standInsOf(plan).map(([name, standIn]) => [standIn, name] as const)
  // What a copied sheet shows of itself, in its charts and names.
  const copied = added.flatMap(({ copies, sheetName, name }) => (copies ? [[sheetName, name] as const] : []))
  // One map holds all renames, so `renameInParts` reads and writes each part once, however many
  // sheets get another name.
  const renames = new SheetMap([...renamesOf(plan), ...fromStandIns, ...copied])
  await renameInParts(editor, renames)
  // `listSheets` looks up the removed sheets by their old names, so it takes the text from before
  // the renames and the plan are applied to it.
  await listSheets(editor, workbookXml, removedSheets, added)
  return applySheetPlanToWorkbookXml(renameSheetReferences(workbookXml, 'workbook', renames), plan, added)
}

/**
 * Works in two passes over the same paths. The first only looks for parts that cannot be rewritten
 * and throws; the second writes. A refusal therefore comes before any part is renamed.
 */
async function renameInParts(editor: PackageEditor, renames: SheetRenames): Promise<void> {
  if (renames.names.length === 0) return
  const paths = editor.paths().filter(path => formulaPartOf(path) !== undefined || isPivotCacheDefinition(path))
  for (const path of paths) {
    if (editor.canPatch(path)) continue
    for (const name of renames.names) {
      // Such a part is only searched as text, so any mention of an old name in it is enough to
      // refuse. Without a mention it can stay as it is.
      if (!(await editor.containsText(path, searchableName(name)))) continue
      throw new SheetEditError(`${path} references "${name}" but is too large to rewrite — renaming this sheet cannot be saved.`, {
        code: 'too-large',
      })
    }
  }
  for (const path of paths) {
    if (!editor.canPatch(path)) continue
    const part = formulaPartOf(path)
    const old = await editor.readText(path)
    // The filter above lets through only formula parts and pivot cache definitions, so a path
    // without a formula part is a cache here.
    const renamed = part ? renameSheetReferences(old, part, renames) : renameSheetInPivotCacheSource(old, renames)
    if (renamed !== old) editor.write(path, renamed)
  }
}

/** Tells the package which worksheets it has. */
async function listSheets(
  editor: PackageEditor,
  workbookXml: string,
  removedSheets: readonly RemovedSheet[],
  added: readonly AddedSheet[],
): Promise<void> {
  if (removedSheets.length > 0) {
    const removedNames = new Set(removedSheets.map(({ name }) => name))
    // The relationships know no sheet names, so names lead to ids first: if "Data" is removed and
    // its element has rId4, the relationship rId4 goes.
    const removedIds = new Set(
      parseSheetElements(workbookXml).flatMap(({ name, relationshipId }) => (removedNames.has(name) ? [relationshipId] : [])),
    )
    await editor.removeRelationships(WORKBOOK_PATH, ({ id }) => removedIds.has(id))
  }
  // The parts of added sheets are in the package already, from `seedAddedSheets`. What they lack
  // is a relationship, under the id that `allocateAddedSheets` reserved, and a content type.
  if (added.length === 0) return
  const relationships = added.map(({ path, relationshipId }) => ({
    id: relationshipId,
    kind: 'worksheet',
    target: relativeTarget(WORKBOOK_PATH, path),
  }))
  await editor.addRelationships(WORKBOOK_PATH, relationships)
  // A copy has a list of its links.
  await editor.addContentTypes(Object.fromEntries(added.map(({ path }) => [path, WORKSHEET_CONTENT_TYPE])), RELATIONSHIPS_TYPE)
}
