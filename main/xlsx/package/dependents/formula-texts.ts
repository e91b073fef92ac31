// The formulas of a part, wherever they stand in it: cells, rules and extensions of worksheets, series of charts, columns of tables,
// defined names, and the cells that shapes show and controls change.

import { decodeXmlEntities, escapeXmlAttr, escapeXmlText, applySplices, type Splice } from '../../../office-graphics/xml'
import { ElementFinder, findAttr } from '../../../office-graphics/markup'

export type FormulaPart = 'worksheet' | 'rules' | 'chart' | 'table' | 'workbook' | 'drawing' | 'control'

/** Elements, and after a "@" the attribute that is the formula. Some programs write charts and drawings without a prefix. */
const FORMULA_PLACES: Record<FormulaPart, readonly string[]> = {
  worksheet: ['f', 'formula', 'formula1', 'formula2', 'xm:f'],
  // Those of a worksheet that stand in no cell.
  rules: ['formula', 'formula1', 'formula2', 'xm:f'],
  chart: ['c:f', 'f', 'c15:f', 'c15:sqref', 'cx:f'],
  table: ['calculatedColumnFormula', 'totalsRowFormula'],
  workbook: ['definedName'],
  drawing: ['xdr:sp@textlink', 'sp@textlink', 'x:FmlaLink', 'x:FmlaRange', 'x:FmlaPict', 'x:FmlaTxbx', 'x:FmlaGroup'],
  control: ['formControlPr@fmlaLink', 'formControlPr@fmlaRange', 'formControlPr@fmlaTxbx', 'formControlPr@fmlaGroup'],
}
const FOLDERS: readonly [RegExp, FormulaPart][] = [
  [/^xl\/worksheets\/.*\.xml$/, 'worksheet'],
  [/^xl\/charts\/.*\.xml$/, 'chart'],
  [/^xl\/tables\/.*\.xml$/, 'table'],
  [/^xl\/drawings\/.*\.(?:xml|vml)$/, 'drawing'],
  [/^xl\/ctrlProps\/.*\.xml$/, 'control'],
]

interface FormulaText {
  /** Decoded. */
  text: string
  from: number
  to: number
  isAttribute: boolean
}

/** Undefined for parts that hold no formulas. */
export function formulaPartOf(path: string): FormulaPart | undefined {
  return FOLDERS.find(([folder]) => folder.test(path))?.[1]
}

/** Every formula with a "!": without it none names a sheet, and in large worksheets few have one. */
export function* formulasNamingSheets(xml: string, part: FormulaPart): Generator<FormulaText> {
  if (xml.includes('!')) yield* formulasOf(xml, part, '!')
}

/** Rewrites the formulas that name a sheet. The text of every other one stays as it was written. */
export function rewriteFormulas(xml: string, part: FormulaPart, rewrite: (formula: string) => string): string {
  return withRewritten(xml, formulasNamingSheets(xml, part), rewrite)
}

/** Rewrites every formula, for parts that belong to one sheet: there, a cell without a sheet's name is one of that sheet. */
export function rewriteAllFormulas(xml: string, part: FormulaPart, rewrite: (formula: string) => string): string {
  return withRewritten(xml, formulasOf(xml, part, ''), rewrite)
}

function withRewritten(xml: string, formulas: Iterable<FormulaText>, rewrite: (formula: string) => string): string {
  const changes: Splice[] = []
  for (const { text, from, to, isAttribute } of formulas) {
    const rewritten = rewrite(text)
    if (rewritten !== text) changes.push({ from, to, insert: isAttribute ? escapeAttribute(rewritten) : escapeXmlText(rewritten) })
  }
  return applySplices(xml, changes)
}

/** For either kind of quotes around the value. */
function escapeAttribute(formula: string): string {
  return escapeXmlAttr(formula).replaceAll("'", '&apos;')
}

/** Those whose text holds `mark`. */
function* formulasOf(xml: string, part: FormulaPart, mark: string): Generator<FormulaText> {
  const finder = new ElementFinder(xml)
  for (const [name, attribute] of FORMULA_PLACES[part].map(place => place.split('@'))) {
    for (const { from: start, contentFrom, contentTo } of finder.all(name!)) {
      const value = attribute === undefined ? undefined : findAttr(xml.slice(start, contentFrom), attribute)
      if (attribute !== undefined && !value) continue
      const [from, to] = value ? [start + value.from, start + value.to] : [contentFrom, contentTo]
      const text = xml.slice(from, to)
      if (text.includes(mark)) yield { text: decodeXmlEntities(text), from, to, isAttribute: value !== undefined }
    }
  }
}
