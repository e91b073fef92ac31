// Names that the file format gives a meaning: what of a sheet is printed, and what is filtered.

import { appendContent, element, findElements, rawAttr, readRoot } from '../../../office-graphics/markup'
import { applySplices, decodeXmlEntities, escapeXmlText } from '../../../office-graphics/xml'
import { DefinedNameError, editWorkbookChild, parseSheetElements } from '../../package'

/** In files with "_xlnm." before them. Users never see the last one. */
export type BuiltInName = 'Print_Area' | 'Print_Titles' | '_FilterDatabase'

/** Takes what the name means for that sheet, undefined for nothing, and answers what it means from now on. */
export function editBuiltInName(
  workbookXml: string,
  sheetName: string,
  name: BuiltInName,
  edit: (formula: string | undefined) => string | undefined,
): string {
  const sheetIndex = parseSheetElements(workbookXml).findIndex(sheet => sheet.name === sheetName)
  if (sheetIndex < 0) throw new DefinedNameError(`Sheet "${sheetName}" was not found in the workbook.`)
  const attributes = { name: `_xlnm.${name}`, localSheetId: sheetIndex, hidden: name === '_FilterDatabase' ? 1 : undefined }
  return editWorkbookChild(workbookXml, 'definedNames', (names = '<definedNames/>') => {
    const old = findElements(names, 'definedName').find(({ from, contentFrom }) => {
      const tag = names.slice(from, contentFrom)
      return rawAttr(tag, 'name') === attributes.name && rawAttr(tag, 'localSheetId') === String(sheetIndex)
    })
    const formula = edit(old && decodeXmlEntities(names.slice(old.contentFrom, old.contentTo)))
    const written = formula === undefined ? '' : element('definedName', attributes, escapeXmlText(formula))
    const splice = old ? { from: old.from, to: old.to, insert: written } : appendContent(names, readRoot(names)!, written)
    const changed = applySplices(names, [splice])
    return findElements(changed, 'definedName').length > 0 ? changed : undefined
  })
}

/** As formulas name a sheet, always in apostrophes. */
export function quoteSheetName(name: string): string {
  return `'${name.replaceAll("'", "''")}'`
}
