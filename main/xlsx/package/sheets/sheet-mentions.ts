// Where the parts of a package name a sheet, and the same with its new name.

import { decodeXmlEntities } from '../../../office-graphics/xml'
import { formulasNamingSheets, rewriteFormulas, type FormulaPart } from '../dependents/formula-texts'
import { ElementFinder, indexAttr, rawAttr, setAttrs } from '../../../office-graphics/markup'
import { changeTags } from '../markup/change-tags'
import { formulaReferencesSheet, renameHyperlinkLocation, renameSheetInFormula, type SheetRenames } from '../references/sheet-names'

export function partReferencesSheet(xml: string, part: FormulaPart, name: string): boolean {
  for (const { text } of formulasNamingSheets(xml, part)) {
    if (formulaReferencesSheet(text, name)) return true
  }
  return false
}

export function renameSheetReferences(xml: string, part: FormulaPart, renames: SheetRenames): string {
  const renamed = rewriteFormulas(xml, part, formula => renameSheetInFormula(formula, renames))
  return part === 'worksheet' ? renameLinks(renamed, renames) : renamed
}

/** The defined names that stay when the sheets at `removedPositions` go, decoded. */
export function namesInForce(workbookXml: string, removedPositions: ReadonlySet<number>): string[] {
  return Array.from(new ElementFinder(workbookXml).all('definedName')).flatMap(({ from, contentFrom, contentTo }) => {
    const scope = indexAttr(workbookXml.slice(from, contentFrom), 'localSheetId')
    return scope !== undefined && removedPositions.has(scope) ? [] : [decodeXmlEntities(workbookXml.slice(contentFrom, contentTo))]
  })
}

export function pivotCacheReadsFromSheet(xml: string, name: string): boolean {
  return Array.from(new ElementFinder(xml).all('worksheetSource')).some(({ from, contentFrom }) => {
    return sheetOfSource(xml.slice(from, contentFrom)).toLowerCase() === name.toLowerCase()
  })
}

export function renameSheetInPivotCacheSource(xml: string, renames: SheetRenames): string {
  return changeTags(xml, 'worksheetSource', tag => {
    const sheet = renames.get(sheetOfSource(tag))
    return sheet === undefined ? tag : setAttrs(tag, { sheet })
  })
}

/**
 * A piece of a sheet's name that every mention of it holds, for parts that can only be searched. Characters that parts may write
 * in several ways are left out.
 */
export function searchableName(name: string): string {
  return name.split(/[&<>"']+/).toSorted((a, b) => b.length - a.length)[0]!
}

function renameLinks(xml: string, renames: SheetRenames): string {
  return changeTags(xml, 'hyperlink', tag => {
    const location = renameHyperlinkLocation(decodeXmlEntities(rawAttr(tag, 'location') ?? ''), renames)
    return location === null ? tag : setAttrs(tag, { location })
  })
}

/** Empty for a source that is no sheet. */
function sheetOfSource(tag: string): string {
  return decodeXmlEntities(rawAttr(tag, 'sheet') ?? '')
}
