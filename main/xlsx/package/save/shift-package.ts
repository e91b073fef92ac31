// Changes of rows and columns, through the whole package: the sheets themselves, the parts anchored to them, and every formula
// elsewhere that names them.

import type { PackageEditor } from '../../../office-graphics/package'
import { cutOut, decodeXmlEntities } from '../../../office-graphics/xml'
import { formulaPartOf, rewriteFormulas, type FormulaPart } from '../dependents/formula-texts'
import { isPivotCacheDefinition, shiftPivotSource } from '../dependents/pivots'
import { shiftAnchoredSheetParts, withoutTableParts } from '../dependents/sheet-parts'
import { applyStructuralOps, shiftWorksheet } from '../grid/apply-structural-ops'
import type { StyleResolver } from '../grid/columns'
import type { Overwritten } from '../grid/shift-cells'
import { isShifting, type StructuralOp } from '../grid/operations'
import { ElementFinder, rawAttr, readRoot } from '../../../office-graphics/markup'
import { moveRefRange, shiftFormulaText, type ShiftContext } from '../references/formula-references'
import { SheetMap, unquoteSheetName } from '../references/sheet-names'
import { StructuralShiftError, toSheetShifts } from '../references/shifts'
import { searchableName } from '../sheets/sheet-mentions'
import type { WorkbookChanges } from './workbook-changes'
import type { WorkingSheets } from './working-sheets'
import { RefusedError } from '../refused-error'

/** Answers the new workbook part, whose names point at cells too. */
export async function changeRowsAndColumns(
  editor: PackageEditor,
  sheets: WorkingSheets,
  structuralOps: NonNullable<WorkbookChanges['structuralOps']>,
  workbookXml: string,
  overwritten: (sheetName: string) => Overwritten,
  resolveStyle?: StyleResolver,
): Promise<string> {
  const opsBySheet = new Map<string, StructuralOp[]>()
  for (const { sheetName, ops } of structuralOps) opsBySheet.set(sheetName, [...(opsBySheet.get(sheetName) ?? []), ...ops])
  const shifted = Array.from(opsBySheet, ([name, ops]) => [name, toSheetShifts(ops.filter(isShifting))] as const)
  const context: ShiftContext = { sheets: new SheetMap(shifted.filter(([, { row, column }]) => row.length + column.length > 0)) }

  // Each sheet once, whether it changes by itself or only names others: a second time would move its references again.
  for (const name of sheets.names()) {
    const ops = opsBySheet.get(name) ?? []
    const xml = sheets.change(name, old => applyStructuralOps(old, ops, { ...context, home: name }, resolveStyle, overwritten(name)))!
    const gone = await shiftAnchoredSheetParts(editor, await sheets.pathOf(name), xml, ops)
    if (gone.size > 0) sheets.change(name, old => withoutTableParts(old, gone))
  }
  if (context.sheets.names.length === 0) return workbookXml
  await shiftOtherParts(editor, sheets.paths(), context)
  const names = withoutRemovedFilters(workbookXml, context)
  return rewriteFormulas(names, 'workbook', formula => shiftFormulaText(formula, { ...context, onlyFixed: true }))
}

/** A filter has a hidden name. Nobody could tell why that one keeps its rows from being removed. */
function withoutRemovedFilters(workbookXml: string, { sheets }: ShiftContext): string {
  const section = readRoot(workbookXml)?.children.find(child => child.name === 'definedNames')
  if (!section) return workbookXml
  const names = Array.from(new ElementFinder(workbookXml).all('definedName', section.contentFrom, section.contentTo))
  const removed = names.filter(({ from, contentFrom, contentTo }) => {
    if (rawAttr(workbookXml.slice(from, contentFrom), 'name') !== '_xlnm._FilterDatabase') return false
    const [sheet, range] = decodeXmlEntities(workbookXml.slice(contentFrom, contentTo)).split('!')
    const shifts = sheets.get(unquoteSheetName(sheet!))
    return shifts !== undefined && range !== undefined && moveRefRange(range, shifts) === null
  })
  const gone = removed.length > 0 && removed.length === names.length ? [section] : removed
  return cutOut(workbookXml, gone)
}

async function shiftOtherParts(editor: PackageEditor, loaded: ReadonlySet<string>, context: ShiftContext): Promise<void> {
  for (const path of editor.paths()) {
    const part = formulaPartOf(path)
    if ((!part && !isPivotCacheDefinition(path)) || loaded.has(path)) continue
    if (!editor.canPatch(path)) {
      for (const name of context.sheets.names) {
        if (!(await editor.containsText(path, searchableName(name)))) continue
        throw new RefusedError(`${path} references "${name}" but is too large to rewrite — this structural change cannot be saved.`, {
          code: 'too-large',
        })
      }
      continue
    }
    const old = await editor.readText(path)
    const xml = shiftPart(old, part, context)
    if (xml !== old) editor.write(path, xml)
  }
}

function shiftPart(xml: string, part: FormulaPart | undefined, context: ShiftContext): string {
  if (!part) return shiftPivotSource(xml, context)
  if (part === 'worksheet') return shiftWorksheet(xml, context)
  return rewriteFormulas(xml, part, formula =>
    part === 'chart' ? shiftChartFormula(formula, context) : shiftFormulaText(formula, context),
  )
}

/** A chart whose cells are gone keeps nobody from deleting them: it shows what it remembers, or nothing when the page has emptied it. */
function shiftChartFormula(formula: string, context: ShiftContext): string {
  try {
    return shiftFormulaText(formula, context)
  } catch (error) {
    if (error instanceof StructuralShiftError && error.code === 'cells-in-use') return '#REF!'
    throw error
  }
}
