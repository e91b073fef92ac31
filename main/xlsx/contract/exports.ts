// What leaves a workbook without being one: the printed sheet, and a sheet as text.

import { z } from 'zod'
import { MAX_CSV_EXPORT_CHARS } from './save'
import { nonEmptyText } from './values'

const fileName = z.string().min(1).max(255)
const pageInches = z.number().positive().max(100)
const marginInches = z.number().min(0).max(3)
const marginHtml = z.string().min(1).max(50_000).optional()

export const workbookExportPdfRequestSchema = z.strictObject({
  /** Proposed to the user, without an extension. */
  fileName,
  /** The id of the parts that have come before, when these are the last pages of a long sheet. */
  printingId: nonEmptyText.optional(),
  /** A whole document that needs nothing from outside. Scripts do not run. */
  html: z.string().min(1).max(20_000_000),
  landscape: z.boolean(),
  pageSize: z.union([z.enum(['A3', 'A4', 'A5', 'Legal', 'Letter', 'Tabloid']), z.strictObject({ width: pageInches, height: pageInches })]),
  margins: z.strictObject({ top: marginInches, bottom: marginInches, left: marginInches, right: marginInches }),
  scale: z.number().min(0.1).max(2),
  /**
   * Drawn in the margins. Elements of the classes "pageNumber" and "totalPages" are filled in on each page. Those of the sheet itself are not
   * sent here: they are part of `html` (`pageNow` in `modules/sheets`).
   */
  headerTemplate: marginHtml,
  footerTemplate: marginHtml,
})
export type WorkbookExportPdfRequest = z.infer<typeof workbookExportPdfRequestSchema>

export const workbookExportCsvRequestSchema = z.strictObject({
  /** Proposed to the user. */
  fileName,
  /** Written as it is: the page chooses separators, quotes and line ends. */
  content: z.string().max(MAX_CSV_EXPORT_CHARS),
  /** The user is asked first, since a text keeps their results alone. */
  hasFormulas: z.boolean(),
  /** Where the workbook has other sheets, which the text will not hold. */
  activeSheetName: z.string().max(255).optional(),
  /** `csvSaveAsPath` of the save that has asked for a place: it is not asked for again. */
  targetPath: nonEmptyText.optional(),
})
export type WorkbookExportCsvRequest = z.infer<typeof workbookExportCsvRequestSchema>
