import { CHARTS, type ChartType } from '../../../main/charts/kinds'
import type { ChartSeries } from '../../../main/xlsx/contract'
import type { AssistantTool } from '../../assistant'
import { accentColors } from '../book/theme'
import { chartOfCells } from '../features/drawings/charts/chart-of-cells'
import { CHART_SIZE, insert } from '../features/drawings/insert'
import { readRanges, type SheetCells } from '../formula/cell-ranges'
import { containsArea } from '../model/selection'
import { CELLS, findCells, reference, withoutItsTotal } from './find-cells'
import type { ToolContext } from './tool-context'
import { withSelected } from './with-selected'

const KINDS = (Object.keys(CHARTS) as ChartType[]).filter(kind => CHARTS[kind].isCommon)

export function addChartTool(context: ToolContext): AssistantTool {
  const { desk, asPart } = context
  const { editor, t } = desk
  return {
    name: 'add_chart',
    label: t('changingCells'),
    description:
      'Puts a chart of cells onto their sheet, which follows them. To show amounts by client, say, add them up by formulas first.',
    inputSchema: {
      type: 'object',
      properties: {
        kind: { type: 'string', enum: KINDS },
        values: { ...CELLS, description: 'One or more columns of numbers with their headings, and without totals, as "C1:C9"' },
        names: { ...CELLS, description: 'What they belong to: the same rows of another column, as "A1:A9"' },
        title: { type: 'string' },
      },
      required: ['kind', 'values', 'names'],
    },
    async run({ kind, values, names, title }, running) {
      const [named, valued] = (await Promise.all([names, values].map(cells => withoutItsTotal(context, findCells(context, cells))))) as [
        SheetCells,
        SheetCells,
      ]
      const isBeside = named.area.startRow === valued.area.startRow && named.area.endRow === valued.area.endRow
      if (named.sheetId !== valued.sheetId || !isBeside) {
        throw new Error('No chart was made: "names" and "values" have to be in the same rows of one sheet, with their headings')
      }
      if (!desk.place) throw new Error('No chart was made: the sheet is not shown yet')
      return withSelected(desk, [named, valued], running, async () => {
        const chart = await chartOfCells(editor, kind as ChartType, t('series'))
        const isOfValues = ({ valuesRef = '' }: ChartSeries): boolean =>
          readRanges(editor.book, valued.sheetId, valuesRef)?.every(({ area }) => containsArea(valued.area, area)) ?? false
        if (!chart?.series.every(isOfValues))
          throw new Error(`No chart was made: there are no numbers in ${reference(editor.book, valued)}`)
        const { titleRef: _, ...own } = chart
        const shown = typeof title === 'string' && title.trim() ? { ...own, title: title.trim() } : chart
        const drawing = { kind: 'chart' as const, chart: shown, added: { chartColors: accentColors(editor.book) } }
        await asPart(() => insert(desk, drawing, CHART_SIZE, true), valued)
        const told = shown.series.map(one => `${one.name} (${one.values.length} values, the first for ${one.categories[0] ?? 'nothing'})`)
        return `The chart is there. It shows ${told.join(', ')}`
      })
    },
  }
}
