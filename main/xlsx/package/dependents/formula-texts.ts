// The formulas of a part, wherever they stand in it: cells, rules and extensions of worksheets, series of charts, calculated
// columns of tables, defined names.

import { decodeXmlEntities, escapeXmlText } from '../../../office-graphics/xml'
import { readRoot } from '../markup/children'
import { ElementFinder } from '../markup/elements'
import { TextSplicer } from '../markup/splices'

export type FormulaPart = 'worksheet' | 'chart' | 'table' | 'workbook'

const FORMULA_ELEMENTS: Record<FormulaPart, readonly string[]> = {
  worksheet: ['f', 'formula', 'formula1', 'formula2', 'xm:f'],
  chart: ['c:f', 'c15:f', 'c15:sqref', 'cx:f'],
  table: ['calculatedColumnFormula', 'totalsRowFormula'],
  workbook: ['definedName'],
}

/** Undefined for parts that hold no formulas. */
export function formulaPartOf(path: string): FormulaPart | undefined {
  if (!path.endsWith('.xml')) return undefined
  if (path.startsWith('xl/worksheets/')) return 'worksheet'
  if (path.startsWith('xl/charts/')) return 'chart'
  return path.startsWith('xl/tables/') ? 'table' : undefined
}

/** Every formula that names a sheet, decoded. */
export function* formulaTexts(xml: string, part: FormulaPart): Generator<{ text: string; from: number; to: number }> {
  // Without a "!" no formula names a sheet, and nobody asks for any other here.
  if (!xml.includes('!')) return
  const finder = new ElementFinder(xml)
  for (const name of elementNames(xml, part)) {
    for (const { contentFrom, contentTo } of finder.all(name)) {
      const text = xml.slice(contentFrom, contentTo)
      if (text.includes('!')) yield { text: decodeXmlEntities(text), from: contentFrom, to: contentTo }
    }
  }
}

/** Rewrites the formulas that name a sheet. The text of every other one stays as it was written. */
export function rewriteFormulas(xml: string, part: FormulaPart, rewrite: (formula: string) => string): string {
  const changes = Array.from(formulaTexts(xml, part)).flatMap(({ text, from, to }) => {
    const rewritten = rewrite(text)
    return rewritten === text ? [] : [{ from, to, insert: escapeXmlText(rewritten) }]
  })
  const splicer = new TextSplicer(xml)
  for (const { from, to, insert } of changes.toSorted((a, b) => a.from - b.from)) splicer.replace(from, to, insert)
  return splicer.finish()
}

/** Some programs write charts without a prefix. */
function elementNames(xml: string, part: FormulaPart): readonly string[] {
  const names = FORMULA_ELEMENTS[part]
  return part === 'chart' && readRoot(xml)?.name === 'chartSpace' ? ['f', ...names] : names
}
