import type { CellScalar, FilterColumnState } from '../../../main/xlsx/contract'
import { columnToLetters } from '../../../main/xlsx/package'
import type { AssistantTool } from '../../assistant'
import { filtersOf, type RowFilter } from '../book/filters-now'
import { readTyped } from '../entry/typed-value'
import { filterColumn, toggleFilter, valuesOfColumn } from '../features/filters/filtering'
import { containsArea } from '../model/selection'
import { CELLS, findCells, reference, withoutItsTotal } from './find-cells'
import { columnOf } from './sort-rows'
import { hiddenRows } from './told-sheet'
import { modelRules, type ToolContext } from './tool-context'
import { withSelected } from './with-selected'

const MOST_NAMED = 50

interface Wanted {
  show?: readonly string[]
  from?: string
  to?: string
}

export function filterRowsTool(context: ToolContext): AssistantTool {
  const { desk, asPart } = context
  const { editor, t } = desk
  const { book } = editor
  return {
    name: 'filter_rows',
    label: t('changingCells'),
    description:
      'Shows only those rows of a list that have something in one of its columns, and hides the others. Several columns can be filtered one ' +
      'after the other. Without "show", "from" and "to" the column shows all again.',
    inputSchema: {
      type: 'object',
      properties: {
        cells: { ...CELLS, description: 'The list with its header, and without its total, such as "A3:G27"' },
        column: { type: 'string', description: 'By its letters, such as "B"' },
        show: { type: 'array', items: { type: 'string' }, description: 'What the cells have to hold' },
        from: { type: 'string', description: 'The least number or first day, such as "100" or "2026-03-01"' },
        to: { type: 'string', description: 'The greatest number or last day' },
      },
      required: ['cells', 'column'],
    },
    async run({ cells, column, ...wanted }, running) {
      const list = await withoutItsTotal(context, findCells(context, cells))
      const at = columnOf(String(column), list.area)
      return withSelected(desk, [list], running, async () => {
        const header = { ...list.area, endRow: list.area.startRow }
        const filterNow = (): RowFilter | undefined => filtersOf(book, editor.sheet).find(({ range }) => containsArea(range, header))
        const other = filterNow() ? null : book.feature(editor.sheet, 'filter')
        if (other) {
          const place = reference(book, { ...list, area: other.range })
          throw new Error(`Nothing was filtered: ${place} has a filter, and a sheet takes only one. Give its cells`)
        }
        if (!filterNow()) await asPart(() => toggleFilter(editor), list)
        const filter = filterNow()!
        const state = await stateFor(context, filter, at, wanted as Wanted)
        await asPart(() => filterColumn(editor, filter, at - filter.range.startColumn, state), list)
        const hidden = hiddenRows(book, editor.sheet, filter.range)
        return hidden.length > 0 ? `Hidden rows, which the user does not see: ${hidden.join(', ')}` : 'All rows are seen'
      })
    },
  }
}

async function stateFor(
  { desk }: ToolContext,
  filter: RowFilter,
  column: number,
  { show = [], from, to }: Wanted,
): Promise<FilterColumnState | undefined> {
  const colId = column - filter.range.startColumn
  const valueOf = (text: string): CellScalar => readTyped(text, modelRules(desk)).value
  const bound = (operator: 'greaterThanOrEqual' | 'lessThanOrEqual', text: string) => {
    const val = valueOf(text)
    if (typeof val === 'number') return { operator, val }
    throw new Error(`Nothing was filtered: "${text}" is no number or day. Write it as "100" or "2026-03-01"`)
  }
  const filters = [...(from ? [bound('greaterThanOrEqual', from)] : []), ...(to ? [bound('lessThanOrEqual', to)] : [])]
  if (filters.length > 0) return { colId, customs: { and: true, filters } }
  if (show.length === 0) return undefined
  const known = [...(await valuesOfColumn(desk.editor, filter, colId))]
  const shown = show.map(text => {
    const wanted = text.trim().toLowerCase()
    // Dates are told in another form than the user sees.
    const found = known.find(([one, value]) => one.toLowerCase() === wanted || (value !== null && value === valueOf(text)))
    if (found) return found[0]
    const offered = known.slice(0, MOST_NAMED).map(([one]) => JSON.stringify(one))
    throw new Error(`Nothing was filtered: ${columnToLetters(column)} holds no "${text}". It holds ${offered.join(', ')}`)
  })
  return { colId, values: shown.filter(text => text !== ''), blank: shown.includes('') }
}
