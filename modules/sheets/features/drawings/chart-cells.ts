// The cells that a chart shows. They go by their place: first the categories, then the values of each series.

import { amountIn, writtenAmount } from '../../../../main/charts/edit'
import { isShareFormat } from '../../../../main/charts/parts'
import type { CellArea, ChartInfo, ChartSeries } from '../../../../main/xlsx/contract'
import type { SheetsEditor } from '../../editor/sheets-editor'
import { fixedReference, readRanges, type SheetCells } from '../../formula/cell-ranges'
import { areaOf } from '../../model/selection'
import { changeDrawing } from './add-drawing'
import { readSeriesData, readText } from '../../editing/charted-cells'
import { withChart } from './charts/chart-drawings'

export function referencesOf({ series }: ChartInfo): (string | undefined)[] {
  return [series.find(({ categoriesRef }) => categoriesRef)?.categoriesRef, ...series.map(({ valuesRef }) => valuesRef)]
}

/** False for what names no cells. All series have the same categories. */
export async function setChartCells(editor: SheetsEditor, drawingId: string, place: number, reference: string): Promise<boolean> {
  if (!readRanges(editor.book, editor.snapshot.sheetId, reference)) return false
  await showCells(editor, drawingId, new Map([[place, reference]]))
  return true
}

/**
 * A frame that gets longer, or moves along the list, takes with it what lay beside it: else new points would have no names, and others
 * those of their neighbours.
 */
export async function moveChartCells(editor: SheetsEditor, drawingId: string, place: number, next: CellArea): Promise<void> {
  const references = referencesOf(chartOf(editor, drawingId) ?? { title: '', series: [] })
  const old = cellsOf(editor, references[place])
  if (!old) return
  const [first, last] = ALONG[directionOf(old.area, next) ?? 'down']
  const moved = references.flatMap((reference, at): [number, string][] => {
    const cells = cellsOf(editor, reference)
    const isBeside = cells?.sheetId === old.sheetId && cells.area[first] === old.area[first] && cells.area[last] === old.area[last]
    if (at !== place && !isBeside) return []
    const area = at === place ? next : { ...cells!.area, [first]: next[first], [last]: next[last] }
    return [[at, fixedReference(editor.book, { sheetId: old.sheetId, area })]]
  })
  await showCells(editor, drawingId, new Map(moved))
}

/** `references` by their places. */
async function showCells(editor: SheetsEditor, drawingId: string, references: ReadonlyMap<number, string>): Promise<void> {
  const chart = chartOf(editor, drawingId)
  if (!chart) return
  const [categoriesRef, titleRef] = [references.get(0), chart.titleRef]
  const changes = await Promise.all(
    chart.series.map(async (series, at): Promise<Partial<ChartSeries>> => {
      const valuesRef = references.get(at + 1)
      const named = { ...(categoriesRef !== undefined && { categoriesRef }), ...(valuesRef !== undefined && { valuesRef }) }
      const nameRef = valuesRef === undefined ? undefined : movedName(editor, series, valuesRef)
      return {
        ...named,
        ...(await readSeriesData(editor, { ...named, hasPlaces: series.hasPlaces }, chart)),
        ...(nameRef !== undefined && { nameRef, name: (await readText(editor, nameRef)) ?? series.name }),
      }
    }),
  )
  const named = titleRef === undefined ? undefined : changes[chart.series.findIndex(({ nameRef }) => nameRef === titleRef)]
  changeChart(editor, drawingId, now => ({
    ...now,
    ...(named?.nameRef !== undefined && { title: named.name!, titleRef: named.nameRef }),
    series: now.series.map((series, at) => ({ ...series, ...changes[at] })),
  }))
}

type Direction = 'down' | 'across'

/** The sides between which a series runs. */
const ALONG = { down: ['startRow', 'endRow'], across: ['startColumn', 'endColumn'] } as const

/** Undefined where one of them is more than a row or a column. */
function directionOf(...areas: readonly CellArea[]): Direction | undefined {
  if (areas.every(({ startColumn, endColumn }) => startColumn === endColumn)) return 'down'
  return areas.every(({ startRow, endRow }) => startRow === endRow) ? 'across' : undefined
}

/** The heading of other values: beside the old one, and before them where nothing is left of the old ones. Undefined where it stays. */
function movedName(editor: SheetsEditor, { nameRef, valuesRef }: ChartSeries, nextRef: string): string | undefined {
  const [name, old, next] = [nameRef, valuesRef, nextRef].map(reference => cellsOf(editor, reference))
  const direction = old && next && directionOf(old.area, next.area)
  if (!name || !direction || name.sheetId !== old.sheetId) return undefined
  const [first, last] = ALONG[direction]
  const [side] = ALONG[direction === 'down' ? 'across' : 'down']
  const isElsewhere = next.sheetId !== old.sheetId || next.area[first] > old.area[last] || next.area[last] < old.area[first]
  const isHeading = name.area[side] === old.area[side] && name.area[first] === old.area[first] - 1
  if (!isHeading || (isElsewhere && next.area[first] === 0)) return undefined
  const along = isElsewhere ? next.area[first] - 1 : name.area[first]
  const place = direction === 'down' ? { row: along, column: next.area[side] } : { row: next.area[side], column: along }
  const reference = fixedReference(editor.book, { sheetId: next.sheetId, area: areaOf(place, place) })
  return reference === nameRef ? undefined : reference
}

function chartOf({ book, sheet }: SheetsEditor, drawingId: string): ChartInfo | undefined {
  return book.feature(sheet, 'drawings').find(({ id }) => id === drawingId)?.chart
}

function cellsOf({ book, snapshot }: SheetsEditor, reference: string | undefined): SheetCells | undefined {
  const ranges = reference === undefined ? undefined : readRanges(book, snapshot.sheetId, reference)
  return ranges?.length === 1 ? ranges[0] : undefined
}

/** Of a series that no cells hold, as its user types them. */
export function typedValues({ values, numberFormat }: Pick<ChartSeries, 'values' | 'numberFormat'>): string {
  return values.map(value => writtenAmount(value, isShareFormat(numberFormat))).join('; ')
}

/** Nothing for a text that is no list of numbers. Between two marks there may be a gap. */
export function valuesIn(text: string): (number | null)[] | undefined {
  const parts = text.split(';').map(part => part.trim())
  const values = parts.map(part => (part === '' ? null : amountIn(part)))
  return parts.some(part => part !== '') && values.every(value => value !== undefined) ? (values as (number | null)[]) : undefined
}

export function changeChart(editor: SheetsEditor, drawingId: string, change: (chart: ChartInfo) => ChartInfo): void {
  changeDrawing(editor, drawingId, drawing => (drawing.chart ? withChart(drawing, change(drawing.chart)) : drawing))
}
