// What the assistant may do in the workbook: as the user would, and so that he can undo it.

import type { AssistantTool } from '../../assistant'
import { filteredOut } from '../book/filters-now'
import { applyStyle } from '../editing/formats'
import { fitLines } from '../editing/rows-columns'
import { insertSheet, isStructureLocked } from '../editing/sheets'
import { fileOfPicture, insertFile } from '../features/drawings/insert'
import { renameSheet, sheetNameFault, type SheetNameFault } from '../model/edits/sheets'
import type { Desk } from '../desk/desk'
import { addChartTool } from './add-chart'
import { addPivotTableTool } from './add-pivot-table'
import { changeCells, untilEntered } from './change-cells'
import { filterRowsTool } from './filter-rows'
import { CELLS, findCells } from './find-cells'
import { tellingErrors } from './harmed-results'
import { deleteLinesTool, insertLinesTool } from './move-lines'
import { sortRowsTool } from './sort-rows'
import { hiddenRows, MOST_CELLS, readCells } from './told-sheet'
import { widen, type ToolContext } from './tool-context'
import { writeCellsTool } from './write-cells'

const STYLE =
  '{bold?, italic?, underline?, fontSize?, fontColor?: "#rrggbb", fillColor?: "#rrggbb", horizontalAlignment?: "left"|"center"|"right", ' +
  'wrapText?, numberFormat?: as "#,##0.00" or "yyyy-mm-dd", borderTop?, borderBottom?, borderLeft?, borderRight?: {style: "thin"|"medium"|"double"} ' +
  'of each cell}'
const NAME_FAULTS: Record<SheetNameFault, string> = {
  empty: 'is no name',
  long: 'is too long for a sheet: the most are 31 letters',
  characters: 'has signs that no sheet can have in its name, such as "/" or ":"',
  taken: 'is the name of another sheet',
}

export function assistantTools(context: ToolContext): AssistantTool[] {
  const changing = [writeCellsTool, insertLinesTool, deleteLinesTool, sortRowsTool, renameSheetTool]
  return [
    readCellsTool(context),
    ...changing.map(tool => tellingErrors(context, tool(context))),
    filterRowsTool(context),
    addChartTool(context),
    addPivotTableTool(context),
    addSheetTool(context),
    formatCellsTool(context),
    insertPictureTool(context),
  ]
}

function readCellsTool(context: ToolContext): AssistantTool {
  const { desk } = context
  const { t } = desk
  return {
    name: 'read_cells',
    label: t('readingCells'),
    description:
      `Reads cells as JSON, with their formulas. At most ${MOST_CELLS} at once; empty ones are left out. ` +
      `"'650" is a text, which sums leave out.`,
    inputSchema: { type: 'object', properties: { cells: CELLS }, required: ['cells'] },
    run: ({ cells }) => readCells(desk, findCells(context, cells)),
  }
}

function addSheetTool({ desk, places, asPart }: ToolContext): AssistantTool {
  const { editor, t } = desk
  return {
    name: 'add_sheet',
    label: t('changingCells'),
    description: 'Adds an empty sheet behind the one that is shown, and shows it.',
    inputSchema: { type: 'object', properties: { name: { type: 'string' } }, required: ['name'] },
    async run({ name }, running) {
      const wanted = String(name).trim()
      if (isStructureLocked(editor)) throw new Error('The sheets of this workbook are protected')
      const fault = sheetNameFault(editor.book.workbook, wanted)
      if (fault) throw new Error(`${JSON.stringify(wanted)} ${NAME_FAULTS[fault]}`)
      await untilEntered(desk, running)
      const place = desk.entry.hasKeys ? editor.snapshot : undefined
      await asPart(async () => insertSheet(editor, () => wanted))
      places.tellShown(editor.snapshot.sheetId)
      if (place) editor.showSheet(place.sheetId, place.selection)
      return `The sheet ${JSON.stringify(wanted)} is there, and empty`
    },
  }
}

function renameSheetTool({ desk, asPart }: ToolContext): AssistantTool {
  const { editor, t } = desk
  return {
    name: 'rename_sheet',
    label: t('changingCells'),
    description: 'Gives a sheet another name. Formulas follow.',
    inputSchema: { type: 'object', properties: { sheet: { type: 'string' }, name: { type: 'string' } }, required: ['sheet', 'name'] },
    async run({ sheet: wanted, name }, running) {
      const { workbook } = editor.book
      const next = String(name).trim()
      const sheet = workbook.sheets.find(one => one.name.toLowerCase() === String(wanted).trim().toLowerCase())
      if (!sheet)
        throw new Error(`There is no sheet ${JSON.stringify(wanted)}. There are ${workbook.sheets.map(one => one.name).join(', ')}`)
      if (isStructureLocked(editor)) throw new Error('The sheets of this workbook are protected')
      const fault = sheetNameFault(workbook, next, sheet.id)
      if (fault) throw new Error(`${JSON.stringify(next)} ${NAME_FAULTS[fault]}`)
      await untilEntered(desk, running)
      await asPart(async () => editor.edit(now => renameSheet(now, sheet.id, next)))
      return `The sheet is called ${JSON.stringify(next)} now`
    },
  }
}

function formatCellsTool(context: ToolContext): AssistantTool {
  const { desk, places, asPart } = context
  const { editor, t } = desk
  return {
    name: 'format_cells',
    label: t('changingCells'),
    description: 'Changes the look of cells, or the width of their columns.',
    inputSchema: {
      type: 'object',
      properties: {
        cells: CELLS,
        style: { type: 'object', description: STYLE },
        fits_columns: { type: 'boolean', description: 'The columns get as wide as what these cells hold' },
      },
      required: ['cells'],
    },
    async run({ cells, style, fits_columns: fits }, running) {
      const { styleOf } = await import('./style-of')
      const edit = styleOf(style ?? {}, STYLE)
      const isFitted = fits === true && desk.place !== undefined
      if (Object.keys(edit).length === 0 && !isFitted) throw new Error(`Nothing was changed: give a "style", as ${STYLE}`)
      const { sheetId, area } = findCells(context, cells)
      places.refuseMoved({ sheetId, area })
      await changeCells(desk, { sheetId, area }, running, () => asPart(() => applyStyle(editor, edit, [area]), { sheetId, area }))
      if (isFitted) {
        await changeCells(desk, { sheetId, area }, running, () =>
          asPart(() => fitLines(editor, desk.place!.grid, 'columns', area.startColumn, area.endColumn)),
        )
      }
      await widen(context, { sheetId, area })
      const sheet = editor.book.sheet(sheetId)
      const hidden = hiddenRows(editor.book, sheet, area, filteredOut(editor.book, sheet) ?? (() => false))
      return `The cells have this look${hidden.length > 0 ? `, but for those in the hidden rows ${hidden.join(', ')}` : ''}`
    },
  }
}

function insertPictureTool({ desk, asPart }: ToolContext): AssistantTool {
  const { editor, t } = desk
  return {
    name: 'insert_picture_file',
    label: t('addingPicture'),
    description: 'Puts a picture from the user’s disk onto the sheet. Only for a path that he has named himself; he is asked first.',
    inputSchema: {
      type: 'object',
      properties: { path: { type: 'string', description: 'Absolute, or beginning with "~/"' } },
      required: ['path'],
    },
    async run({ path }) {
      const picture = await editor.api.readPicture(String(path))
      if (!picture) throw new Error('The user does not want this picture on the sheet')
      await asPart(() => insertPicture(desk, fileOfPicture(picture)))
      return 'The picture is on the sheet'
    },
  }
}

export async function insertPicture(desk: Desk, picture: Blob): Promise<void> {
  if (!(await insertFile(desk, picture, { isQuiet: true }))) throw new Error('The sheet cannot be changed')
}
