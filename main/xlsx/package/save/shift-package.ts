// Changes of rows and columns, through the whole package: the sheets themselves, the parts anchored to them, and every formula
// elsewhere that names them.

import type { PackageEditor } from '../../../office-graphics/package'
import { applySplices, cutOut, decodeXmlEntities, escapeXmlText, type Splice } from '../../../office-graphics/xml'
import { formulaPartOf, rewriteFormulas, type FormulaPart } from '../dependents/formula-texts'
import { withoutRemovedPivots } from '../dependents/pivot-caches'
import { isPivotCacheDefinition, shiftPivotSource } from '../dependents/pivots'
import { shiftAnchoredSheetParts, withoutTableParts } from '../dependents/sheet-parts'
import { applyStructuralOps, shiftWorksheet } from '../grid/apply-structural-ops'
import type { StyleResolver } from '../grid/columns'
import type { Overwritten } from '../grid/shift-cells'
import { isShifting, type StructuralOp } from '../grid/operations'
import { ElementFinder, rawAttr, readRoot } from '../../../office-graphics/markup'
import { shiftFormulaText, type ShiftContext } from '../references/formula-references'
import { SheetMap } from '../references/sheet-names'
import { toSheetShifts } from '../references/shifts'
import { searchableName } from '../sheets/sheet-mentions'
import type { WorkbookChanges } from './workbook-changes'
import type { WorkingSheets } from './working-sheets'
import { RefusedError } from '../refused-error'

const GONE = '#REF!'
/** With commas between them, which the names of sheets may hold too. */
const AREAS = /(?:'[^']*'|[^',])+/g

/** Answers the new workbook part, whose names point at cells too. */
export async function changeRowsAndColumns(
  editor: PackageEditor,
  sheets: WorkingSheets,
  structuralOps: NonNullable<WorkbookChanges['structuralOps']>,
  oldWorkbookXml: string,
  overwritten: (sheetName: string) => Overwritten,
  resolveStyle?: StyleResolver,
): Promise<string> {
  const opsBySheet = new Map<string, StructuralOp[]>()
  for (const { sheetName, ops } of structuralOps) opsBySheet.set(sheetName, [...(opsBySheet.get(sheetName) ?? []), ...ops])
  const shifted = Array.from(opsBySheet, ([name, ops]) => [name, toSheetShifts(ops.filter(isShifting))] as const)
  const context: ShiftContext = { sheets: new SheetMap(shifted.filter(([, { row, column }]) => row.length + column.length > 0)) }

  let workbookXml = oldWorkbookXml
  for (const [name, shifts] of shifted) workbookXml = await withoutRemovedPivots(editor, await sheets.pathOf(name), shifts, workbookXml)
  // Each sheet once, whether it changes by itself or only names others: a second time would move its references again.
  for (const name of sheets.names()) {
    const ops = opsBySheet.get(name) ?? []
    const xml = sheets.change(name, old => applyStructuralOps(old, ops, { ...context, home: name }, resolveStyle, overwritten(name)))!
    const gone = await shiftAnchoredSheetParts(editor, await sheets.pathOf(name), xml, ops)
    if (gone.size > 0) sheets.change(name, old => withoutTableParts(old, gone))
  }
  if (context.sheets.names.length === 0) return workbookXml
  await shiftOtherParts(editor, sheets.paths(), context)
  const names = withoutRemovedAreas(workbookXml, context)
  return rewriteFormulas(names, 'workbook', formula => shiftFormulaText(formula, { ...context, onlyFixed: true, marksGone: true }))
}

/** Filters and printed areas have names of their own, which go with the last of their cells. */
function withoutRemovedAreas(workbookXml: string, context: ShiftContext): string {
  const section = readRoot(workbookXml)?.children.find(child => child.name === 'definedNames')
  if (!section) return workbookXml
  const names = Array.from(new ElementFinder(workbookXml).all('definedName', section.contentFrom, section.contentTo))
  const isGone = (area: string): boolean => !area.includes(GONE) && shiftFormulaText(area, { ...context, marksGone: true }).includes(GONE)
  const changes = names.flatMap(({ from, to, contentFrom, contentTo }): Splice[] => {
    if (!rawAttr(workbookXml.slice(from, contentFrom), 'name')?.startsWith('_xlnm.')) return []
    const areas = decodeXmlEntities(workbookXml.slice(contentFrom, contentTo)).match(AREAS) ?? []
    const left = areas.filter(area => !isGone(area))
    if (left.length === areas.length) return []
    return [left.length === 0 ? { from, to, insert: '' } : { from: contentFrom, to: contentTo, insert: escapeXmlText(left.join(',')) }]
  })
  const isLast = names.length > 0 && changes.filter(({ insert }) => insert === '').length === names.length
  return isLast ? cutOut(workbookXml, [section]) : applySplices(workbookXml, changes)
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
  const how = { ...context, marksGone: part === 'chart' }
  return rewriteFormulas(xml, part, formula => shiftFormulaText(formula, how))
}
