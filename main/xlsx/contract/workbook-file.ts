// The record of one opened workbook: made by the helper, completed by the host, shown by the page.

import { z } from 'zod'
import { SPARKLINE_POINTS, SPARKLINE_TYPES } from './limits'
import { cellAreaSchema, filterColumnStateSchema, hexColorSchema, index, nonEmptyText } from './values'
import { visualObjectSchema } from './visuals'

const borderEdgeSchema = z.strictObject({ style: nonEmptyText, color: z.string().optional() })
export type BorderEdge = z.infer<typeof borderEdgeSchema>

const tint = z.number().min(-1).max(1).optional()

/** One resolved format. A colour taken from the theme keeps its slot and tint, so that a new theme can recolour it. */
const cellStyleSchema = z.strictObject({
  fontFamily: z.string().optional(),
  fontSize: z.number().positive().optional(),
  bold: z.boolean(),
  italic: z.boolean(),
  underline: z.boolean(),
  strikethrough: z.boolean(),
  wrapText: z.boolean(),
  shrinkToFit: z.boolean().optional(),
  fontColor: z.string().optional(),
  fillColor: z.string().optional(),
  fontColorTheme: index.optional(),
  fontColorTint: tint,
  fillColorTheme: index.optional(),
  fillColorTint: tint,
  fontScheme: z.enum(['major', 'minor']).optional(),
  horizontalAlignment: z.string().optional(),
  verticalAlignment: z.string().optional(),
  /** Absent when 0. */
  indent: index.optional(),
  /** 1 to 90 counter-clockwise, 91 to 180 clockwise by the value less 90, 255 stacked. Absent without rotation. */
  textRotation: z.int().min(1).max(255).optional(),
  numberFormat: z.string().optional(),
  borderTop: borderEdgeSchema.optional(),
  borderBottom: borderEdgeSchema.optional(),
  borderLeft: borderEdgeSchema.optional(),
  borderRight: borderEdgeSchema.optional(),
  borderDiagonal: borderEdgeSchema.optional(),
  diagonalUp: z.boolean(),
  diagonalDown: z.boolean(),
  doubleUnderline: z.boolean().optional(),
  /** Can be changed while its sheet is protected. */
  unlocked: z.boolean().optional(),
  /** Shows no formula while its sheet is protected. */
  formulaHidden: z.boolean().optional(),
})
export type CellStyle = z.infer<typeof cellStyleSchema>

const columnSpanSchema = z.strictObject({
  startColumn: index,
  endColumn: index,
  /** In characters. */
  width: z.number().min(0).optional(),
  /** Nobody has chosen the width: it may grow with what is entered. */
  isFitted: z.boolean().optional(),
  hidden: z.boolean(),
  outlineLevel: z.int().min(1).max(7).optional(),
  collapsed: z.boolean().optional(),
  styleIndex: z.int().positive().optional(),
})
export type ColumnSpan = z.infer<typeof columnSpanSchema>

const look = z.string().optional()

const tableSchema = z.strictObject({
  range: cellAreaSchema,
  headerRowCount: index,
  showRowStripes: z.boolean(),
  showColumnStripes: z.boolean(),
  name: z.string().optional(),
  columns: z.array(z.string()).optional(),
  /** The table's header cells have buttons. */
  hasFilter: z.boolean().optional(),
  /** The table's filter has conditions. */
  isFiltered: z.boolean().optional(),
  /** As far as an edit could say the same. */
  filterColumns: z.array(filterColumnStateSchema).optional(),
  styleName: look,
  headerFill: look,
  headerFontColor: look,
  stripeFill: look,
  secondRowStripeFill: look,
  columnStripeFill: look,
  secondColumnStripeFill: look,
  wholeTableFill: look,
  firstColumnFill: look,
  lastColumnFill: look,
  totalRowFill: look,
  totalRowFontColor: look,
  totalRowBorderColor: look,
  totalRowBorderStyle: look,
  bodyFontColor: look,
  firstHeaderCellFontColor: look,
  totalsRowCount: index.optional(),
  borderColor: look,
  wholeTableBorderColor: look,
  wholeTableBorderStyle: look,
  innerHorizontalBorderColor: look,
  innerHorizontalBorderStyle: look,
  innerVerticalBorderColor: look,
  innerVerticalBorderStyle: look,
  headerBottomBorderColor: look,
  headerBottomBorderStyle: look,
})
export type WorksheetTable = z.infer<typeof tableSchema>

const pivotTableSchema = z.strictObject({
  path: nonEmptyText,
  cachePath: nonEmptyText.nullable(),
  outputRef: nonEmptyText,
  styleName: look,
  headerFill: look,
  headerFontColor: look,
  wholeTableFill: look,
  stripeFill: look,
  /** The pivot names a style: its band rows are bold even without fills. */
  styled: z.boolean().optional(),
  firstDataRow: index.optional(),
  rowGrandTotals: z.boolean().optional(),
})
export type WorksheetPivotTable = z.infer<typeof pivotTableSchema>

const sparklineGroupSchema = z.strictObject({
  type: z.enum(SPARKLINE_TYPES),
  color: z.string().optional(),
  /** Of those that stand out. "markers" are the points of a line. */
  pointColors: z.partialRecord(z.enum(SPARKLINE_POINTS), z.string()).optional(),
  cells: z.array(z.strictObject({ cell: z.string().min(2), sourceRef: nonEmptyText })).max(500),
})
export type WorksheetSparklineGroup = z.infer<typeof sparklineGroupSchema>

const formulaOfName = z.string().min(1).max(2000).optional()

const worksheetMetadataSchema = z.strictObject({
  id: nonEmptyText,
  name: nonEmptyText,
  rowCount: z.int().positive(),
  columnCount: z.int().positive(),
  /** The unpacked size of the worksheet part. */
  sourceXmlBytes: index.optional(),
  columnWidths: z.array(columnSpanSchema),
  /** In points. Some files write 0 for sheets whose rows are all hidden: that means no default, as null does. */
  defaultRowHeight: z.number().min(0).nullable(),
  /** Set by hand: rows with wrapped text then do not grow when the workbook opens. */
  defaultRowHeightFixed: z.boolean().optional(),
  /** In characters. */
  defaultColumnWidth: z.number().min(0).nullable(),
  baseColumnWidth: z.number().min(0).nullish(),
  freeze: z.strictObject({ frozenColumns: index, frozenRows: index }).nullable(),
  hidden: z.boolean(),
  /** A chart fills the sheet. */
  hasNoCells: z.literal(true).optional(),
  tabColor: z.string().nullable(),
  showGridLines: z.boolean(),
  showFormulas: z.boolean().optional(),
  showRowColHeaders: z.boolean().optional(),
  rightToLeft: z.boolean().optional(),
  tables: z.array(tableSchema),
  comments: z.array(
    z.strictObject({
      row: index,
      column: index,
      author: z.string(),
      text: z.string(),
      /** Who has said what, in a note that stands for a conversation. Its own text is for programs that know none. */
      conversation: z.string().optional(),
    }),
  ),
  /** Output areas of pivot tables, in which the page refuses edits. */
  pivotRanges: z.array(cellAreaSchema).max(1000),
  pivotTables: z
    .array(pivotTableSchema)
    .max(100)
    .default(() => []),
  sparklines: z
    .array(sparklineGroupSchema)
    .max(100)
    .default(() => []),
  printArea: formulaOfName,
  printTitles: formulaOfName,
  /** Some defined name belongs to this sheet alone, hidden and built-in ones included: such a sheet cannot be copied. */
  hasScopedDefinedNames: z.boolean().optional(),
  /** Pictures placed inside cells. */
  cellImages: z
    .array(z.strictObject({ id: nonEmptyText, row: index, column: index }))
    .max(500)
    .default(() => []),
})
export type WorksheetMetadata = z.infer<typeof worksheetMetadataSchema>

/**
 * What a user would miss without a word. "rules-not-shown" are conditional formats that the file keeps, "cells-not-shown" those of
 * a text file that lie beyond the end of a sheet. "texts-lost" are those that cells refer to, but a damaged file no longer has, and of
 * "pictures-damaged" a part is left. "content-lost" is what a sheet may lack that was not whole, and "mended" costs nobody anything: the next save is sound. All others stayed behind when an old workbook was converted.
 */
export const workbookWarningSchema = z.enum([
  'rules-not-shown',
  'cells-not-shown',
  'texts-lost',
  'pictures-damaged',
  'content-lost',
  'mended',
  'rules-lost',
  'validations-lost',
  'charts-lost',
  'shapes-lost',
  'pivot-tables-lost',
  'macros-lost',
  'links-lost',
])
export type WorkbookWarning = z.infer<typeof workbookWarningSchema>

export const workbookFileSchema = z.strictObject({
  sessionId: z.uuid(),
  name: nonEmptyText,
  path: nonEmptyText.optional(),
  /** The hash of the opened snapshot. */
  sha256: z.string().length(64),
  fileBytes: index.optional(),
  entryCount: index,
  sheets: z.array(worksheetMetadataSchema).min(1),
  activeTab: index.default(0),
  /** Indexed by the style index of cells, rows and columns. */
  styles: z.array(cellStyleSchema),
  /** Indexed by the `dxfIndex` of conditional rules. */
  dxfStyles: z.array(cellStyleSchema),
  visuals: z.array(visualObjectSchema),
  definedNames: z.array(z.strictObject({ name: nonEmptyText, formula: nonEmptyText, sheetIndex: index.optional() })),
  readOnly: z.boolean(),
  /** Converted from an old format: its first save asks for a name. */
  needsSaveAs: z.boolean().optional(),
  /** The text file that a save writes the active sheet back to. */
  csvPath: nonEmptyText.optional(),
  restoredFromRecovery: z.boolean().optional(),
  automaticRecoveryDisabled: z.boolean().optional(),
  /** Light 1, dark 1, light 2, dark 2, accents 1 to 6, hyperlink, followed hyperlink. */
  themeColors: z.array(hexColorSchema).length(12).optional(),
  themeFonts: z.strictObject({ major: z.string(), minor: z.string(), minorEa: z.string().optional() }).optional(),
  /** The face that column widths are measured in. */
  normalFontName: z.string().optional(),
  workbookProtection: z.strictObject({ lockStructure: z.boolean(), hasPassword: z.boolean() }).optional(),
  /** Where the workbooks lie that formulas call [1], [2] and so on. */
  otherWorkbooks: z.array(z.string()).optional(),
  /** Serial day 0 is 1 January 1904. */
  date1904: z.boolean().optional(),
  /** The results of its formulas may be old, or missing. */
  asksForCalculation: z.boolean().optional(),
  shortDateFormat: z.string().optional(),
  /** The country in which the system is used, as two letters: it tells what money is meant. */
  region: z.string().optional(),
  /** Who works here, where he has told. */
  author: z.string().optional(),
  /** The warnings; of a converted workbook the host adds those that the conversion answered. */
  warnings: z.array(workbookWarningSchema).optional(),
})
export type WorkbookFile = z.infer<typeof workbookFileSchema>
