// The hidden names that repeat what is filtered. Some programs show the filter of a sheet only where its name tells them, and one that
// is left behind brings an old filter back.

import type { CellArea } from '../../contract'
import { toRef } from '../../package'
import { editBuiltInName, quoteSheetName } from '../names'

/** Null for a sheet that has no filter any more. */
export function applyFilterNames(workbookXml: string, filters: readonly { sheetName: string; range: CellArea | null }[]): string {
  return filters.reduce((xml, { sheetName, range }) => {
    const cells = range && toRef(range).replace(/([A-Z]+)(\d+)/g, '$$$1$$$2')
    return editBuiltInName(xml, sheetName, '_FilterDatabase', () => (cells ? `${quoteSheetName(sheetName)}!${cells}` : undefined))
  }, workbookXml)
}
