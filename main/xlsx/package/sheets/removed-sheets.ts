// Sheets that go, with the parts that nobody else uses. A sheet that something still reads from is not removed.

import {
  findUnusedParts,
  relationshipKind,
  resolveRelTarget,
  type PackageEditor,
  type Relationship,
} from '../../../office-graphics/package'
import { decodeXmlEntities } from '../../../office-graphics/xml'
import { formulaPartOf, rewriteFormulas } from '../dependents/formula-texts'
import { hasPivotFilters, pivotTablesOf, withoutPivotCaches } from '../dependents/pivot-caches'
import { isPivotCacheDefinition } from '../dependents/pivots'
import { ElementFinder, rawAttr } from '../../../office-graphics/markup'
import { withoutCellsOfSheet } from '../references/formula-references'
import { formulaReferencesSheet } from '../references/sheet-names'
import { SheetEditError } from './errors'
import { parseSheetElements } from './sheet-elements'
import { namesInForce, partReferencesSheet, pivotCacheReadsFromSheet, searchableName } from './sheet-mentions'

/**
 * Kinds of relationships whose targets may go with a sheet. Being listed does not remove a part:
 * `findUnusedParts` still decides whether others use it. A kind that is missing here makes
 * `ownedTargets` refuse the removal, except for hyperlinks.
 */
const OWNED_SHEET_RELATIONSHIP_TYPES = new Set([
  'drawing',
  'vmlDrawing',
  'comments',
  'threadedComment',
  'ctrlProp',
  'table',
  'image',
  'printerSettings',
  'pivotTable',
])

export interface RemovedSheet {
  name: string
  path: string
}

/** Answers the new workbook part. */
export async function withoutTheirPivotCaches(
  editor: PackageEditor,
  sheets: readonly RemovedSheet[],
  workbookXml: string,
): Promise<string> {
  // The pivot tables of all removed sheets are gathered first, so that their caches are judged
  // against the whole set and not sheet by sheet.
  const tables: string[] = []
  for (const { path } of sheets) tables.push(...(await pivotTablesOf(editor, path)))
  return withoutPivotCaches(editor, new Set(tables), workbookXml)
}

/** Every part that goes with the sheets: their own and those that only these use. Relationships go with their parts. */
export async function partsOfRemovedSheets(editor: PackageEditor, sheets: readonly RemovedSheet[]): Promise<Set<string>> {
  const paths = new Set(sheets.map(({ path }) => path))
  const owned: string[] = []
  // Asked once, because the answer depends on the package and not on a single sheet.
  const areFiltered = hasPivotFilters(editor)
  for (const { name, path } of sheets) owned.push(...ownedTargets(path, await editor.relationshipsOf(path), name, areFiltered))
  // The sheets' own paths are added whatever `findUnusedParts` answers: the sheets go in any case,
  // while their drawings, tables and other parts go only if unused.
  return new Set([...(await findUnusedParts(editor, owned, undefined, paths)), ...paths])
}

/** Charts, rules and names say so when their cells go with a sheet, and keep nobody from deleting it. Answers the new workbook part. */
export async function markRemovedSheets(
  editor: PackageEditor,
  workbookXml: string,
  sheets: readonly RemovedSheet[],
  removedParts: ReadonlySet<string>,
): Promise<string> {
  // Each formula passes through all removed names in turn, and the result for one sheet is the
  // input for the next.
  const marked = (formula: string): string => sheets.reduce((left, { name }) => withoutCellsOfSheet(left, name), formula)
  for (const path of editor.paths()) {
    const part = formulaPartOf(path)
    // Parts that are too large stay unmarked here. `refuseIfStillRead` searches them as text
    // afterwards, so a mention left in them refuses the removal.
    if ((part !== 'chart' && part !== 'worksheet') || removedParts.has(path) || !editor.canPatch(path)) continue
    // Worksheets are rewritten as 'rules' and not as 'worksheet': the formulas of cells keep their
    // mention of the sheet, and `refuseIfStillRead` can find it.
    await editor.change(path, xml => rewriteFormulas(xml, part === 'chart' ? part : 'rules', marked))
  }
  // The names are changed in the text that the caller holds, not in the editor. The caller must go
  // on with the answer, or the marks are lost.
  return rewriteFormulas(workbookXml, 'workbook', marked)
}

/** `removedParts` go too, so what they read does not count. */
export async function refuseIfStillRead(
  editor: PackageEditor,
  workbookXml: string,
  sheets: readonly RemovedSheet[],
  removedParts: ReadonlySet<string>,
): Promise<void> {
  // Reads table parts that are about to go, so this must run before the parts are removed.
  const tables = await tablesOf(editor, sheets, removedParts)
  for (const path of editor.paths()) {
    // Sheets that go together may read from each other: if "Report" takes its values from "Data"
    // and both are removed, the formulas in "Report" stop nothing.
    if (removedParts.has(path)) continue
    const part = formulaPartOf(path)
    const isPivotCache = isPivotCacheDefinition(path)
    if (!part && !isPivotCache) continue
    if (!editor.canPatch(path)) {
      await refuseLargePart(editor, path, sheets, tables)
      continue
    }
    const xml = await editor.readText(path)
    for (const { name } of sheets) {
      // A cache that reads from the sheet and is still here belongs to a pivot table that stays,
      // since `withoutTheirPivotCaches` ran before.
      if (isPivotCache && pivotCacheReadsFromSheet(xml, name)) {
        throw new SheetEditError(`A pivot table reads its source data from "${name}" — deleting it is not allowed.`, {
          code: 'sheet-in-use',
          about: name,
        })
      }
      if (!part || !partReferencesSheet(xml, part, name)) continue
      throw new SheetEditError(
        part === 'chart'
          ? `A chart reads its data from "${name}" — deleting it is not allowed.`
          : `Another sheet's formulas reference "${name}" — deleting it is not allowed.`,
        { code: 'sheet-in-use', about: name },
      )
    }
    // A structured reference such as Sales[Amount] names the table but not its sheet, so the
    // search for sheet names misses it. Both sides are put in small letters, and "sales[" is then
    // found in "sum(sales[amount])".
    if (part !== 'worksheet' || tables.length === 0) continue
    const text = xml.toLowerCase()
    for (const table of tables) if (text.includes(`${table.name.toLowerCase()}[`)) refuseUsedTable("Another sheet's formulas use", table)
  }
  refuseNames(workbookXml, sheets, tables)
}

interface OwnedTable {
  name: string
  sheet: string
}

/**
 * Answers the paths that may go with the sheet, or throws at the first relationship that forbids
 * the removal.
 */
function ownedTargets(owner: string, relationships: readonly Relationship[], sheet: string, areFiltered: boolean): string[] {
  return relationships.flatMap(({ type, target, external }) => {
    const kind = relationshipKind(type)
    // Links lead to nothing that the sheet owns. They must be passed over before the last throw,
    // because 'hyperlink' is not among the owned kinds.
    if (external || kind === 'hyperlink') return []
    // Must stand before the test of owned kinds, which has 'pivotTable' too and would let it
    // through.
    if (kind === 'pivotTable' && areFiltered)
      throw new SheetEditError(`Sheet "${sheet}" carries a pivot table that may have slicers — deleting it is not supported yet.`, {
        code: 'sheet-kept',
        about: sheet,
      })
    if (OWNED_SHEET_RELATIONSHIP_TYPES.has(kind)) return [resolveRelTarget(owner, target)]
    throw new SheetEditError(
      `Sheet "${sheet}" carries a part this build cannot delete safely (${type}) — deleting it is not supported yet.`,
      { code: 'sheet-kept', about: sheet },
    )
  })
}

async function tablesOf(editor: PackageEditor, sheets: readonly RemovedSheet[], removedParts: ReadonlySet<string>): Promise<OwnedTable[]> {
  const tables: OwnedTable[] = []
  for (const { name: sheet, path } of sheets) {
    for (const target of await editor.targetsOf(path)) {
      // A table part that stays in the package can still be used, so only those that go are looked
      // for in formulas.
      if (formulaPartOf(target) !== 'table' || !removedParts.has(target)) continue
      const name = tableDisplayName(await editor.readText(target))
      if (name !== undefined) tables.push({ name, sheet })
    }
  }
  return tables
}

function tableDisplayName(xml: string): string | undefined {
  const table = new ElementFinder(xml).next('table')
  const tag = table ? xml.slice(table.from, table.contentFrom) : ''
  // Formulas use the display name, so it comes first. The attribute is read raw, hence the
  // decoding of its entities.
  const name = rawAttr(tag, 'displayName') ?? rawAttr(tag, 'name')
  return name && decodeXmlEntities(name)
}

/** A part too large to load is searched as text: any mention counts. */
async function refuseLargePart(
  editor: PackageEditor,
  path: string,
  sheets: readonly RemovedSheet[],
  tables: readonly OwnedTable[],
): Promise<void> {
  for (const { name } of sheets) {
    if (!(await editor.containsText(path, searchableName(name)))) continue
    throw new SheetEditError(`Another sheet's formulas reference "${name}" — deleting it is not allowed.`, {
      code: 'sheet-in-use',
      about: name,
    })
  }
  // The bracket marks the use of a table, as in the search of smaller parts.
  for (const table of tables) if (await editor.containsText(path, `${table.name}[`)) refuseUsedTable("Another sheet's formulas use", table)
}

function refuseNames(workbookXml: string, sheets: readonly RemovedSheet[], tables: readonly OwnedTable[]): void {
  const saved = parseSheetElements(workbookXml).map(({ name }) => name)
  // Names that belong to one sheet give its position, counted from 0, and not its name. Of the
  // sheets A, B and C, removing B gives the set with 1.
  const names = namesInForce(workbookXml, new Set(sheets.map(({ name }) => saved.indexOf(name))))
  for (const { name } of sheets) {
    // This text was marked before, so a name that only pointed at cells of the sheet no longer
    // counts as a reader.
    if (!names.some(formula => formulaReferencesSheet(formula, name))) continue
    throw new SheetEditError(`A workbook defined name references "${name}" — deleting it is not allowed.`, {
      code: 'sheet-in-use',
      about: name,
    })
  }
  for (const table of tables) {
    if (names.some(formula => formula.toLowerCase().includes(`${table.name.toLowerCase()}[`)))
      refuseUsedTable('A workbook defined name uses', table)
  }
}

/**
 * The error is about the sheet and not the table, since it is the sheet's removal that is refused.
 */
function refuseUsedTable(who: string, { name, sheet }: OwnedTable): never {
  throw new SheetEditError(`${who} table "${name}" on "${sheet}" — deleting it is not allowed.`, { code: 'sheet-in-use', about: sheet })
}
