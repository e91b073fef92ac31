// Turns all changes of one save into new texts for the parts of the package. The order is fixed: rows and columns first, so that
// everything else counts in the sheets as the user sees them; the set of sheets late, so that all work under the saved names.

import {
  THEME_CONTENT_TYPE,
  newThemeXml,
  relsPathFor,
  PackageEditor,
  type PackageEntrySource,
  type PackagePlan,
} from '../../../office-graphics/package'
import { CellChanges, type FormulaValue } from '../cells/cell-changes'
import type { CellEdit } from '../cells/cell-text'
import { changeCells } from '../cells/change-cells'
import { areasOfArrays, writeSpilledResults } from '../cells/spilled-results'
import { withoutDeletedPivot } from '../dependents/pivot-caches'
import { WORKBOOK_PATH } from '../workbook-parts'
import type { Overwritten } from '../grid/shift-cells'
import { toA1Address, toSqref } from '../references/a1'
import { isArrayFormula } from '../references/array-formulas'
import { SheetMap, renameSheetInFormula } from '../references/sheet-names'
import { allocateAddedSheets, seedAddedSheets } from '../sheets/added-sheets'
import { applySheetPlanToPackage } from '../sheets/apply-sheet-plan'
import { finalNameOf, standInsOf, type AddedSheet, type SheetPlan } from '../sheets/sheet-plan'
import { addDefaultStylesheet, stylesheetPath } from '../styles/default-stylesheet'
import { StylesheetEditor } from '../styles/stylesheet'
import { arrayMetadata } from './array-metadata'
import { ensureFullCalcOnLoad } from './full-calculation'
import { refuseConflicts } from './refuse-conflicts'
import { changeRowsAndColumns } from './shift-package'
import type { WorkbookChanges } from './workbook-changes'
import type { WorkbookFeatures } from './workbook-features'
import { moveWorkbookPart } from './workbook-place'
import { WorkingSheets } from './working-sheets'

const THEME_PATH = 'xl/theme/theme1.xml'

/** Nothing is written anywhere: the plan is all that comes of it, and a refusal leaves nothing behind. */
export async function planCellEditsToXlsx(
  source: PackageEntrySource,
  changes: WorkbookChanges,
  features: WorkbookFeatures,
): Promise<PackagePlan> {
  // Comes before the editor exists, so changes that contradict each other end the save before any
  // work on the package.
  refuseConflicts(changes)
  const editor = new PackageEditor(source, 'workbook')
  // Every later step looks for the workbook part at WORKBOOK_PATH, so this has to run before the
  // first of them.
  await moveWorkbookPart(editor)
  // New sheets get their parts before the working sheets are set up, so that edits, rules and
  // visuals can name a new sheet like a stored one.
  const added = await addSheets(editor, changes)
  const sheets = new WorkingSheets(editor, added)
  // Tables that move or go are taken out before the worksheets are loaded. Those that move are put
  // down again in changeParts, once the worksheets are written.
  if (changes.tableMoves?.length || changes.tableRemovals?.length) await features.takeOutTables(editor, changes)
  await sheets.load(sheetsToLoad(changes))
  if (changes.pivotRefreshUpdates?.length) {
    // Before any worksheet changes: this looks whether the cells that a pivot table grows into are free.
    await features.applyPivotLayoutExpansions(editor, await placed(sheets, changes.pivotRefreshUpdates), changes.shortDateFormat)
  }
  // Stays undefined when no change needs styles. The places below that write "styles!" rely on
  // openStylesheet checking for the same kinds of change.
  const styles = await openStylesheet(editor, changes, added)
  // Kept as it was read, for the comparison at the end that decides whether the workbook part is
  // written at all.
  const stored = await editor.readText(WORKBOOK_PATH)
  // The number has to be known before the cell changes are built, because each array formula
  // carries it.
  const metadata = needsArrays(changes) ? await arrayMetadata(editor) : undefined
  const cells = cellChanges(sheets, changes, styles, metadata)
  // Tells the shift which cells and which child elements are replaced later in this save. The map
  // holds each sheet with row or column changes, because sheetsToLoad names those too, so the
  // lookup finds an entry.
  const overwritten = (sheetName: string): Overwritten => ({
    cell: (row, column) => cells.get(sheetName)!.writesValue(row, column),
    children: rewrittenChildren(sheetName, changes),
  })
  // From here on the workbook's text is passed from step to step and written once at the end. A
  // step that wrote the part itself would be overwritten by that last write.
  let workbookXml = stored
  for (const { sheetName, path } of changes.pivotRemovals ?? []) {
    workbookXml = await withoutDeletedPivot(editor, await sheets.pathOf(sheetName), path, workbookXml)
  }
  workbookXml = await changeRowsAndColumns(editor, sheets, changes.structuralOps ?? [], workbookXml, overwritten, (base, delta) =>
    styles!.resolveStyle(base, delta),
  )
  // Runs after the shift, so the positions of the edits count in the sheet with its rows and
  // columns already changed. Sheets without changes are skipped and keep their text.
  for (const [name, changed] of cells) {
    if (changed.isEmpty) continue
    sheets.change(name, xml => {
      const results = formulaValuesOf(name, changes)
      // The areas of arrays are read from the text before changeCells, and so are those the
      // formulas filled until now. Read afterwards, the area of a formula that was just replaced
      // would be missing. The last argument tells which places get a value of their own from this
      // save.
      return writeSpilledResults(changeCells(xml, changed), areasOfArrays(xml), results, (...place) => changed.writesValue(...place))
    })
  }
  // This works on the texts that the working sheets hold, so it stands before they are written.
  // The stylesheet is serialized after it, because conditional formatting rules are given the
  // stylesheet too.
  await changeSheets(editor, sheets, changes, features, styles)
  sheets.write()
  if (styles?.changed) editor.write(await stylesheetPath(editor), styles.serialize())
  // Needs the worksheets to be in the editor already: it changes them there and no longer through
  // the working sheets.
  await changeParts(editor, sheets, changes, features)
  if (changes.definedNamesState) await features.refuseTableNames(editor, changes.definedNamesState)
  // Looks at the entries touched so far, so it has to follow the steps that write worksheets.
  await dropCalculationChain(editor, changes)
  if (changes.sheetPlan) workbookXml = await applySheetPlanToPackage(editor, changes.sheetPlan, added, workbookXml)
  // Follows the sheet plan, because the names that it writes for print areas and filters are the
  // final ones.
  workbookXml = changeWorkbook(workbookXml, changes, features)
  if (changes.pivotAdditions?.length) {
    const additions = await placed(sheets, changes.pivotAdditions)
    workbookXml = await features.applyPivotAdditions(editor, additions, workbookXml, changes.shortDateFormat)
  }
  // Last of the changes to the workbook's text, so that it sees the sheets and settings as they
  // will be saved.
  workbookXml = ensureFullCalcOnLoad(workbookXml, changes.hasAllResults)
  // When all steps gave back the stored text, the part is left alone and does not count as
  // touched.
  if (workbookXml !== stored) editor.write(WORKBOOK_PATH, workbookXml)
  return editor.toPlan()
}

/**
 * Allocation comes first, because seeding needs what it answers for each addition. Without a sheet
 * plan both get empty lists, and the answer is an empty list too.
 */
async function addSheets(editor: PackageEditor, { sheetPlan }: WorkbookChanges): Promise<AddedSheet[]> {
  const additions = sheetPlan?.additions ?? []
  const added = await allocateAddedSheets(editor, additions)
  await seedAddedSheets(editor, additions, added)
  return added
}

/** Also those in which only results differ: a total of another sheet may stand there. */
function sheetsToLoad(changes: WorkbookChanges): string[] {
  const {
    edits,
    valueRows = [],
    bulkConstantFills = [],
    structuralOps = [],
    filterStates = [],
    hyperlinkEdits = [],
    cfStates = [],
  } = changes
  const { dvStates = [], sheetProtections = [], pageSetupStates = [], protectedRangeStates = [], formulaValues = [] } = changes
  // An entry with an empty list of operations gives no reason to load its sheet.
  const withOps = structuralOps.filter(({ ops }) => ops.length > 0)
  const states = [filterStates, hyperlinkEdits, cfStates, dvStates, sheetProtections, pageSetupStates, protectedRangeStates]
  // A name may come more than once: a sheet with an edit and a filter is listed twice. Charts,
  // visuals, notes and tables are not in the lists, since their changes ask only for the paths of
  // parts.
  return [edits, valueRows, bulkConstantFills, withOps, ...states, formulaValues].flatMap(list => list.map(({ sheetName }) => sheetName))
}

async function openStylesheet(
  editor: PackageEditor,
  changes: WorkbookChanges,
  added: readonly AddedSheet[],
): Promise<StylesheetEditor | undefined> {
  // Three kinds of change need styles: an edit with a style, conditional formatting, and a style
  // for a whole column. An empty cfStates list does not count.
  const isNeeded =
    changes.edits.some(({ style }) => style !== undefined) ||
    (changes.cfStates?.length ?? 0) > 0 ||
    changes.structuralOps?.some(({ ops }) => ops.some(({ kind }) => kind === 'set-col-style'))
  if (!isNeeded) return undefined
  // The new sheets hold these relationship numbers already, so a stylesheet that is added now must
  // not take one of them.
  const reserved = added.map(({ relationshipId }) => relationshipId)
  // The path is asked for again after this line, because adding the default stylesheet may be what
  // creates it.
  if (!editor.has(await stylesheetPath(editor))) await addDefaultStylesheet(editor, reserved)
  return new StylesheetEditor(await editor.readText(await stylesheetPath(editor)), changes.shortDateFormat)
}

/**
 * True for an edit with an array formula, or a stored value with many results. withArrayMark and
 * withArea mark exactly these, so wherever a number is needed, there is one.
 */
function needsArrays({ edits, formulaValues = [] }: WorkbookChanges): boolean {
  return edits.some(isArrayEdit) || formulaValues.some(({ cells }) => cells.some(({ results }) => results !== undefined))
}

/** The changes of every loaded sheet. `metadata` is that of formulas with many values. */
function cellChanges(
  sheets: WorkingSheets,
  changes: WorkbookChanges,
  styles: StylesheetEditor | undefined,
  metadata: number | undefined,
): Map<string, CellChanges> {
  const named = changes.sheetPlan ? withStandIns(changes.edits, changes.sheetPlan) : changes.edits
  const edits = groupBySheet(metadata === undefined ? named : named.map(edit => withArrayMark(edit, metadata)))
  const valueRows = groupBySheet(changes.valueRows ?? [])
  const fills = groupBySheet(changes.bulkConstantFills ?? [])
  // Each loaded sheet gets an entry, even one without cell changes. The lookup for overwritten
  // cells depends on that.
  return new Map(
    sheets.names().map(name => {
      // The number is there whenever a value has results, since needsArrays looks through the same
      // values.
      const formulaValues = formulaValuesOf(name, changes).map(value => (value.results ? withArea(value, value.results, metadata!) : value))
      const changed = { edits: edits.get(name) ?? [], valueRows: valueRows.get(name), fills: fills.get(name) ?? [], formulaValues }
      return [name, new CellChanges(changed, styles)]
    }),
  )
}

/**
 * Several records for one sheet are joined in their order. Names are compared exactly, capitals
 * included.
 */
function formulaValuesOf(name: string, { formulaValues = [] }: WorkbookChanges): FormulaValue[] {
  return formulaValues.flatMap(({ sheetName, cells }) => (sheetName === name ? cells : []))
}

function isArrayEdit({ cell: { formula } }: CellEdit): boolean {
  // Edits may carry the formula with its "=", which is taken off for the test only; the edit keeps
  // it.
  return formula !== undefined && isArrayFormula(formula.replace(/^=/, ''))
}

function withArrayMark(edit: CellEdit, metadata: number): CellEdit {
  const { row, column, cell } = edit
  if (!isArrayEdit(edit)) return edit
  // The range is just the formula's own cell here, because an edit does not tell how far its
  // results reach. Where results are known, withArea gives the whole area.
  return { ...edit, cell: { ...cell, array: { metadata, ref: toA1Address(row, column) } } }
}

function withArea(value: FormulaValue, results: NonNullable<FormulaValue['results']>, metadata: number): FormulaValue {
  const { row, column } = value
  // Ends are inclusive, hence the "- 1". Results of 3 rows and 2 columns at row 4, column 2 cover
  // rows 4 to 6 and columns 2 to 3. The width comes from the first row, so there must be at least
  // one.
  const area = { startRow: row, startColumn: column, endRow: row + results.length - 1, endColumn: column + results[0]!.length - 1 }
  return { ...value, array: { metadata, ref: toSqref([area]) } }
}

/** States hold all rules of their kind, so the old ones go. */
function rewrittenChildren(sheetName: string, { cfStates = [], dvStates = [] }: WorkbookChanges): Set<string> {
  const isRewritten = (states: readonly { sheetName: string }[]): boolean => states.some(state => state.sheetName === sheetName)
  // A sheet with a state counts even when its list of rules is empty: then the old rules go and
  // none come.
  return new Set([...(isRewritten(cfStates) ? ['conditionalFormatting'] : []), ...(isRewritten(dvStates) ? ['dataValidations'] : [])])
}

/** The sheets that formulas name are renamed later, but those of new formulas have their new names already. */
function withStandIns(edits: readonly CellEdit[], plan: SheetPlan): readonly CellEdit[] {
  // The map ignores capitals, so a formula that says "data!A1" is changed for the sheet "Data" as
  // well.
  const standIns = new SheetMap(standInsOf(plan))
  if (standIns.names.length === 0) return edits
  return edits.map(edit => {
    const { formula } = edit.cell
    // Copies the edit and its cell instead of changing them, so the caller's changes stay as they
    // were. Edits without a formula, or with an empty one, pass through.
    return formula ? { ...edit, cell: { ...edit.cell, formula: renameSheetInFormula(formula, standIns) } } : edit
  })
}

async function changeSheets(
  editor: PackageEditor,
  sheets: WorkingSheets,
  changes: WorkbookChanges,
  features: WorkbookFeatures,
  styles: StylesheetEditor | undefined,
): Promise<void> {
  // Links live in two places, the worksheet and its relationships, so both texts come from one
  // call and have to be saved together.
  for (const { sheetName, edits } of changes.hyperlinkEdits ?? []) {
    const relsPath = relsPathFor(await sheets.pathOf(sheetName))
    const old = editor.has(relsPath) ? await editor.readText(relsPath) : null
    let rels = old
    // The callback hands the relationships out through "rels", which is read right after. This
    // works only if the callback has run by the time sheets.change returns.
    sheets.change(sheetName, xml => {
      const result = features.applyHyperlinkEdits(xml, old, edits)
      rels = result.relsXml
      return result.worksheetXml
    })
    // Nothing to save when there are no relationships or they are unchanged.
    if (rels === null || rels === old) continue
    // The part may have gone with the last of the old links.
    if (old === null) editor.add(relsPath, rels)
    else editor.write(relsPath, rels)
  }
  const {
    cfStates = [],
    dvStates = [],
    sheetProtections = [],
    protectedRangeStates = [],
    pageSetupStates = [],
    filterStates = [],
  } = changes
  // The stylesheet is there whenever this loop runs, since any entry in cfStates makes
  // openStylesheet open one.
  for (const state of cfStates) sheets.change(state.sheetName, xml => features.applyCfRules(xml, state.rules, styles!))
  for (const state of dvStates) sheets.change(state.sheetName, xml => features.applyDvRules(xml, state.rules))
  for (const state of sheetProtections) sheets.change(state.sheetName, xml => features.applySheetProtection(xml, state.protected))
  for (const state of protectedRangeStates) sheets.change(state.sheetName, xml => features.applyProtectedRanges(xml, state.ranges))
  for (const state of pageSetupStates) sheets.change(state.sheetName, xml => features.applyPageSetupState(xml, state))
  // Filters of tables pass through here too. changeParts then sets them on the table, and
  // changeWorkbook leaves them out of the names.
  for (const state of filterStates) sheets.change(state.sheetName, xml => features.applyFilterState(xml, state))
}

/** Changes of other parts. They read the worksheets as written, and may change them again. */
async function changeParts(
  editor: PackageEditor,
  sheets: WorkingSheets,
  changes: WorkbookChanges,
  features: WorkbookFeatures,
): Promise<void> {
  // copyName serves only to find the right part and is kept out of the edit that the feature gets.
  for (const { copyName, ...edit } of changes.chartEdits ?? []) {
    await editor.change(sheets.partOf(copyName, edit.chartPath), xml => features.applyChartEdit(xml, edit))
  }
  if (changes.visualEdits?.length) {
    const edits = changes.visualEdits.map(({ copyName, ...edit }) => ({ ...edit, drawingPath: sheets.partOf(copyName, edit.drawingPath) }))
    await features.applyVisualEdits(editor, edits)
  }
  if (changes.visualAdditions?.length) await features.applyVisualAdditions(editor, await placed(sheets, changes.visualAdditions))
  for (const { sheetName, notes } of changes.noteStates ?? []) await features.applySheetNotes(editor, await sheets.pathOf(sheetName), notes)
  for (const path of changes.pivotCacheRefreshPaths ?? []) await editor.change(path, xml => features.setPivotRefreshOnLoad(xml))
  for (const range of changes.tableRanges ?? []) await features.applyTableRange(editor, range)
  for (const move of await placed(sheets, changes.tableMoves ?? [])) await features.placeTable(editor, move)
  if (changes.tableAdditions?.length)
    await features.applyTableAdditions(editor, await placed(sheets, changes.tableAdditions), changes.shortDateFormat)
  for (const { tableName, filter } of changes.filterStates ?? []) {
    if (tableName !== undefined) await features.applyTableFilter(editor, tableName, filter)
  }
  // Removals come before additions, so that a new sparkline in a cell that just lost its old one
  // is not removed with it.
  for (const { sheetName, cells } of changes.sparklineRemovals ?? []) {
    await editor.change(await sheets.pathOf(sheetName), xml => features.removeSparklines(xml, cells))
  }
  // Grouped, so that each worksheet is changed once with all its new sparklines.
  for (const [name, groups] of groupBySheet(changes.sparklineAdditions ?? [])) {
    await editor.change(await sheets.pathOf(name), xml => features.applySparklineAdditions(xml, groups))
  }
  const { themeState, visualAdditions = [] } = changes
  // Without a theme, some programs draw neither the grid of a chart nor what has no colour of its own.
  const addsChart = visualAdditions.some(({ chart, chartXml }) => chart !== undefined || chartXml !== undefined)
  if (!themeState && !addsChart) return
  const themePath = await editor.relatedPart(WORKBOOK_PATH, 'theme')
  if (themePath === undefined) await addTheme(editor)
  // themePath was looked up before addTheme, so it is still undefined for a theme added just now;
  // THEME_PATH names that one.
  if (themeState) await editor.change(themePath ?? THEME_PATH, xml => features.applyThemeState(xml, themeState))
}

/** New workbooks and converted ones have none. The number of its relationship may be promised to a new sheet, so it goes by a name. */
async function addTheme(editor: PackageEditor): Promise<void> {
  editor.add(THEME_PATH, newThemeXml())
  // The target counts from the folder of the workbook part, whereas THEME_PATH counts from the
  // root of the package.
  await editor.addRelationships(WORKBOOK_PATH, [{ id: 'rIdTheme', kind: 'theme', target: 'theme/theme1.xml' }])
  await editor.addContentTypes({ [THEME_PATH]: THEME_CONTENT_TYPE })
}

/** The order in which cells were last calculated. It no longer fits; programs build a new one. */
async function dropCalculationChain(editor: PackageEditor, { sheetPlan }: WorkbookChanges): Promise<void> {
  const changesSheets = sheetPlan && (sheetPlan.additions.length > 0 || sheetPlan.removals.length > 0 || sheetPlan.orderChanged)
  // A save that touches no worksheet and leaves the set and order of sheets alone keeps the stored
  // chain. toPlan is used here only to ask what has been touched so far.
  if (!changesSheets && !editor.toPlan().touchedEntries.some(path => path.startsWith('xl/worksheets/'))) return
  const path = await editor.relatedPart(WORKBOOK_PATH, 'calcChain')
  // Many workbooks have no chain, and a relationship may lead to a part that is not there.
  if (path === undefined || !editor.has(path)) return
  await editor.removePartOf(WORKBOOK_PATH, path)
}

function changeWorkbook(workbookXml: string, changes: WorkbookChanges, features: WorkbookFeatures): string {
  let xml = workbookXml
  // The state of names goes in before the print areas and filters, which the workbook also stores
  // as names, so these are set on top of it.
  if (changes.definedNamesState) xml = features.applyDefinedNamesState(xml, changes.definedNamesState)
  if (changes.workbookProtectionState) xml = features.applyWorkbookProtection(xml, changes.workbookProtectionState.lockStructure)
  // The workbook part names the sheets as they are called from now on.
  const finalName = (sheetName: string): string => finalNameOf(sheetName, changes.sheetPlan)
  // Undefined for both means that the page setup says nothing about print areas or titles, so the
  // stored ones stay.
  const areas = (changes.pageSetupStates ?? [])
    .filter(({ printArea, printTitles }) => printArea !== undefined || printTitles !== undefined)
    .map(({ sheetName, printArea, printTitles }) => ({ sheetName: finalName(sheetName), printArea, printTitles }))
  const ofSheets = (changes.filterStates ?? []).filter(({ tableName }) => tableName === undefined)
  // A sheet whose filter was removed is passed on with a null range instead of being left out, so
  // that its stored name can be dealt with too.
  const filters = ofSheets.map(({ sheetName, filter }) => ({ sheetName: finalName(sheetName), range: filter?.range ?? null }))
  if (areas.length > 0) xml = features.applyPrintAreas(xml, areas)
  return filters.length > 0 ? features.applyFilterNames(xml, filters) : xml
}

/** Names the part of each record's sheet instead of the sheet. */
async function placed<T extends { sheetName: string }>(
  sheets: WorkingSheets,
  records: readonly T[],
): Promise<(Omit<T, 'sheetName'> & { worksheetPath: string })[]> {
  const result: (Omit<T, 'sheetName'> & { worksheetPath: string })[] = []
  // Paths are looked up one after the other, and the answer keeps the order of the records.
  for (const { sheetName, ...record } of records) result.push({ ...record, worksheetPath: await sheets.pathOf(sheetName) })
  return result
}

/**
 * Within a group the records keep their order, so a later edit of a cell still comes after an
 * earlier one.
 */
function groupBySheet<T extends { sheetName: string }>(records: readonly T[]): Map<string, T[]> {
  const groups = new Map<string, T[]>()
  for (const record of records) {
    const group = groups.get(record.sheetName)
    if (group) group.push(record)
    else groups.set(record.sheetName, [record])
  }
  return groups
}
