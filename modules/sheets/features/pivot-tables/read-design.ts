// The design of a pivot table of the file, as far as the page can compute it.

import type { WorkbookPivotDefinition, WorksheetPivotTable } from '../../../../main/xlsx/contract'
import { memberLabel } from '../../../../main/xlsx/features/pivots'
import { parseA1Area } from '../../../../main/xlsx/package'
import type { Book } from '../../book/book'
import type { SheetsEditor } from '../../editor/sheets-editor'
import { referenceText } from '../../formula/references'
import { followerOf } from '../../model/steps'
import { cellsOfName } from '../../formula/defined-names'
import { AGGREGATIONS, type AxisField, type Measure, type PivotDesign } from '../../model/features/pivots/design'
import { sourceOf } from './source'
import type { PivotSource } from '../../model/features/pivot-tables'

interface ReadDesign {
  design: PivotDesign
  source: PivotSource
  /** The table's lines are those that the page would write, so that filling them again changes nothing of the layout. */
  isOurs: boolean
}

/** Stands for the values among the fields of the columns. */
const VALUES = -2

/** Undefined for one that cannot be computed here. */
export async function readDesign(editor: SheetsEditor, { path, cachePath }: WorksheetPivotTable): Promise<ReadDesign | undefined> {
  const { api, file, book } = editor
  // Some programs keep it where no save would change it.
  if (!cachePath?.startsWith('xl/')) return undefined
  const definition = await api.readPivotDefinition({ sessionId: file.sessionId, path, cachePath })
  const { sourceName } = definition
  // The record counts a name as something that cannot be computed: it knows no names and tables.
  if (definition.unsupported.length > (sourceName === undefined ? 0 : 1)) return undefined
  const { fields, rowFields, colFields, dataFields, pageFields, firstDataCol, rowLines, filters } = definition
  const source = sourceName === undefined ? sourceInFile(editor, definition) : sourceOfName(book, sourceName)
  const measures = dataFields.map((data): Measure | undefined => {
    const agg = AGGREGATIONS.find(one => one === data.subtotal)
    const { formula, showDataAs, name: caption } = data
    if (!agg) return undefined
    const calculated = formula !== undefined && { fieldIndex: -1, formula, calcName: fields[data.field]!.name }
    return { fieldIndex: data.field, agg, ...(caption && { caption }), ...(showDataAs && { showDataAs }), ...calculated }
  })
  const isReadable = source && !rowFields.includes(VALUES) && measures.every(measure => measure !== undefined)
  const columns = colFields.filter(field => field !== VALUES)
  // Here, what readers may filter by leaves nothing out. Some files hide one item there, others several.
  const isFiltered = pageFields.some(({ field, item }) => item !== null || definition.fieldItems[field]?.some(({ hidden }) => hidden))
  if (!isReadable || (columns.length > 0 && measures.length > 1) || isFiltered) return undefined
  const axisField = (field: number): AxisField => {
    const { grouping, sharedItems } = fields[field]!
    const hidden = definition.fieldItems[field]!.flatMap(({ x, hidden: isOut }) =>
      isOut && x !== null ? memberLabel(sharedItems[x] ?? null) : [],
    )
    const found = filters.find(one => one.field === field)
    const { field: _, ...filter } = found ?? { field }
    return { field, ...(grouping && { grouping }), ...(hidden.length > 0 && !found && { hidden }), ...('kind' in filter && { filter }) }
  }
  return {
    design: {
      fieldNames: fields.filter(({ formula }) => formula === undefined).map(({ name }) => name),
      rows: rowFields.map(axisField),
      columns: columns.map(axisField),
      pages: pageFields.map(({ field }) => field),
      values: measures as Measure[],
    },
    source,
    isOurs:
      firstDataCol === rowFields.length && hasOurLines(rowLines, rowFields.length) && hasOurLines(definition.colLines, columns.length),
  }
}

function sourceInFile({ file, book }: SheetsEditor, { sourceSheet, sourceRef }: WorkbookPivotDefinition): PivotSource | undefined {
  const fileArea = parseA1Area(sourceRef)
  const inFile = file.sheets.find(({ name }) => name.toLowerCase() === sourceSheet.toLowerCase())
  const sheet = inFile && book.workbook.sheets.find(({ id }) => id === inFile.id)
  const area = fileArea && sheet && followerOf(book.workbook.steps, sheet.id).area(fileArea)
  return area && { sheetId: sheet.id, reference: referenceText(area, sheet.name), fileArea }
}

function sourceOfName(book: Book, name: string): PivotSource | undefined {
  const cells = cellsOfName(book, name, '')
  return cells && sourceOf(book, cells, name)
}

/** A subtotal below each group, and the grand total at the end. */
function hasOurLines(lines: WorkbookPivotDefinition['rowLines'], levels: number): boolean {
  if (levels === 0) return true
  const hasTotals = levels === 1 || lines.some(({ t }) => t === 'default')
  return hasTotals && lines.at(-1)?.t === 'grand' && lines.every(({ t, depth }) => t !== 'data' || depth === levels)
}
