// What of a sheet is printed, and which rows stand on every page. Both are names of the workbook.

import type { WorkbookPageSetupState } from '../../contract'
import { editBuiltInName, quoteSheetName } from '../names'
import { PageSetupError } from './errors'

const CELL = /^\$?([A-Z]{0,3})\$?(\d{0,7})$/i
const ROW_SPAN = /^\$?(\d{1,7}):\$?(\d{1,7})$/
/** Columns may be repeated too. The page shows rows alone, so these stay. */
const COLUMN_TITLES = /(?:'(?:[^']|'')+'|[^',!]+)!\$?[A-Z]{1,3}:\$?[A-Z]{1,3}(?=,|$)/

type PrintArea = { sheetName: string } & Pick<WorkbookPageSetupState, 'printArea' | 'printTitles'>

export function applyPrintAreas(workbookXml: string, areas: readonly PrintArea[]): string {
  return areas.reduce((xml, { sheetName, printArea, printTitles }) => {
    const sheet = quoteSheetName(sheetName)
    const area = printArea && `${sheet}!${toAbsoluteRange(printArea)}`
    const rows = printTitles && `${sheet}!${toAbsoluteRowSpan(printTitles)}`
    const withArea = area === undefined ? xml : editBuiltInName(xml, sheetName, 'Print_Area', () => area ?? undefined)
    if (rows === undefined) return withArea
    return editBuiltInName(withArea, sheetName, 'Print_Titles', old => {
      const titles = [COLUMN_TITLES.exec(old ?? '')?.[0], rows].filter(Boolean)
      return titles.join(',') || undefined
    })
  }, workbookXml)
}

/** Whole rows and columns too: relative ones would count from wherever the reader's cursor stands. */
function toAbsoluteRange(range: string): string {
  if (!/^[A-Z\d$]+(?::[A-Z\d$]+)?$/i.test(range)) throw new PageSetupError(`Invalid print area "${range}".`)
  const ends = range.split(':').map(end => {
    const [, letters = '', digits = ''] = CELL.exec(end) ?? []
    return (letters && `$${letters.toUpperCase()}`) + (digits && `$${digits}`) || end
  })
  return ends.join(':')
}

function toAbsoluteRowSpan(rows: string): string {
  const [, first, last] = ROW_SPAN.exec(rows) ?? []
  if (!first || Number(first) > Number(last)) throw new PageSetupError(`Invalid print titles "${rows}".`)
  return `$${first}:$${last}`
}
