import type { AssistantTool } from '../../assistant'
import { isStructureLocked } from '../editing/sheets'
import { numberedName } from '../features/free-names'
import { pivotTexts } from '../features/pivot-tables/pivot-texts'
import { addPivot } from '../features/pivot-tables/place-pivot'
import { readSource, sourceOf, withSourceField } from '../features/pivot-tables/source'
import { designFault, type Measure, type PivotDesign } from '../model/features/pivots/design'
import { freeSheetName } from '../model/edits/sheets'
import { CELLS, findCells, withoutItsTotal } from './find-cells'
import { columnOf } from './sort-rows'
import { readCells } from './told-sheet'
import type { ToolContext } from './tool-context'
import { withSelected } from './with-selected'

const FAULTS = {
  pivotNeedsRow: 'it needs a column in "rows"',
  pivotNeedsValue: 'it needs a column in "values"',
  pivotOneValue: 'with "columns" it takes only one of "values"',
  pivotFull: 'it has too many columns',
}

export function addPivotTableTool(context: ToolContext): AssistantTool {
  const { desk, places, asPart } = context
  const { editor, t } = desk
  const columns = (description: string): object => ({ type: 'array', items: { type: 'string' }, description })
  return {
    name: 'add_pivot_table',
    label: t('changingCells'),
    description:
      'Makes a pivot table of a list, on a new sheet. Only when the user wants one: for other sums by client or month, formulas on a new sheet do.',
    inputSchema: {
      type: 'object',
      properties: {
        cells: { ...CELLS, description: 'The list with its header, and without its total, such as "A3:G27"' },
        rows: columns('The letters of the columns by whose entries it adds up, such as ["B"]'),
        columns: columns('The same, but side by side'),
        values: columns('The letters of the columns that are added up, or counted where they hold texts'),
        how: { type: 'string', enum: ['sum', 'count', 'average', 'max', 'min'] },
      },
      required: ['cells', 'rows', 'values'],
    },
    async run({ cells, rows, columns: across = [], values, how }, running) {
      if (isStructureLocked(editor)) throw new Error('The sheets of this workbook are protected')
      const list = await withoutItsTotal(context, findCells(context, cells))
      const fieldsOf = (letters: unknown): number[] => (letters as string[]).map(one => columnOf(one, list.area) - list.area.startColumn)
      const [down, beside, counted] = [rows, across, values].map(fieldsOf) as [number[], number[], number[]]
      return withSelected(desk, [list], running, async () => {
        const table = await readSource(editor, list.sheetId, list.area, t('column'))
        let design: PivotDesign = { fieldNames: table.fieldNames, rows: [], columns: [], pages: [], values: [] }
        for (const field of down) design = withSourceField(design, table, field, 'rows')
        for (const field of beside) design = withSourceField(design, table, field, 'columns')
        for (const field of counted) design = withSourceField(design, table, field, 'values')
        if (how !== undefined) design = { ...design, values: design.values.map(one => ({ ...one, agg: how as Measure['agg'] })) }
        const fault = designFault(design)
        if (fault || table.rows.length === 0) throw new Error(`No pivot table was made: ${fault ? FAULTS[fault] : 'the list is empty'}`)
        const { workbook } = editor.snapshot
        const names = new Set(
          workbook.sheets.flatMap(one => editor.book.feature(one, 'pivotTables').flatMap(({ made }) => made?.name ?? [])),
        )
        const sheetName = freeSheetName(workbook, count => `${t('pivotTable')} ${count}`, 1)
        const name = numberedName(t('pivotTable'), names)
        const source = sourceOf(editor.book, list)
        await asPart(async () => addPivot(editor, { design, source, table, sheetName, name }, pivotTexts(t)))
        const { sheetId } = editor.snapshot
        const made = { sheetId, area: editor.book.usedArea(editor.sheet) }
        await asPart(async () => undefined, made)
        places.tellShown(sheetId)
        return `It is on the new sheet ${JSON.stringify(sheetName)}, which is shown: ${await readCells(desk, made)}`
      })
    },
  }
}
