import type { WorkbookThemeState } from '../../../../main/xlsx/contract'
import type { Sheet, Workbook } from '../../model/workbook'

/** Without colours or fonts, those of the file are back. New charts take the new colours, which their first save writes into them. */
export function withTheme(workbook: Workbook, { colors, fonts }: WorkbookThemeState, accents: readonly string[]): Workbook {
  const { theme: _, ...others } = workbook
  const theme = { ...(colors && { colors }), ...(fonts && { fonts }) }
  const sheets = workbook.sheets.map(sheet => withChartColors(sheet, accents))
  return { ...others, sheets, ...((colors ?? fonts) && { theme }) }
}

function withChartColors(sheet: Sheet, chartColors: readonly string[]): Sheet {
  const { drawings } = sheet.features
  if (!drawings?.some(({ added }) => added && 'chartColors' in added)) return sheet
  const recolored = drawings.map(drawing =>
    drawing.added && 'chartColors' in drawing.added ? { ...drawing, added: { chartColors } } : drawing,
  )
  return { ...sheet, features: { ...sheet.features, drawings: recolored } }
}
