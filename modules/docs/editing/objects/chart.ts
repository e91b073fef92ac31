// Charts: put into the document, and their data as a table of texts. All changes are made in the text of the chart's part.

import { NodeSelection, type Command, type EditorState } from 'prosemirror-state'
import { numberSeparators } from '../../../../common'
import type { ChartDisplay, PassthroughBlock } from '../../../../main/docx'
import {
  amountIn,
  formatTyped,
  applyChartEdit,
  convertibleType,
  isShare,
  placeIn,
  readChartData,
  setChartData,
  withRange,
  writtenAmount,
  type DataField,
} from '../../../../main/charts/edit'
import type { EditableType } from '../../../../main/charts/kinds'
import { parseChartXml } from '../../../../main/charts/read'
import { buildChartSpaceXml } from '../../../../main/charts/write'
import { withBlock } from '../insert-block'
import type { ShownDocument } from '../../records/messages'
import { newChart } from '../../records/made-blocks'

/** The first row names the series, the first column the categories. */
export type ChartData = readonly (readonly string[])[]

const SAMPLE: ChartData = [
  ['', '2025', '2026'],
  ['A', '4', '6'],
  ['B', '3', '5'],
  ['C', '5', '4'],
]
const SIZE = { widthPx: 480, heightPx: 280 }

export function insertChart(data: ChartData = SAMPLE): Command {
  return (state, dispatch) => {
    const xml = buildChartSpaceXml({ kind: 'bar', gridlines: true, ...numbersOf(data) }, 'rId1')
    const { tr, at } = withBlock(state, state.schema.node('kept', newChart({ xml, ...SIZE })))
    dispatch?.(tr.setSelection(NodeSelection.create(tr.doc, at)).scrollIntoView())
    return true
  }
}

/** The text of the selected one's part. Nothing for the newer kinds, which are shown by a picture. */
export function chartAt({ selection }: EditorState, { charts }: Pick<ShownDocument, 'charts'>): string | undefined {
  const chart = displayIn(selection)
  return chart && (chart.xml ?? charts?.get(chart.partPath))
}

/** Nothing for kinds that cannot be changed, and for several in one chart. */
export function kindOf(chartXml: string): EditableType | undefined {
  return convertibleType(chartXml)
}

export function withKind(chartXml: string, chartType: EditableType): string {
  return applyChartEdit(chartXml, { chartType })
}

export function lookOf(chartXml: string): { title: string; hasLabels: boolean } {
  const { title = '', dataLabels = false } = parseChartXml(chartXml, undefined) ?? {}
  return { title, hasLabels: dataLabels }
}

export function withLook(chartXml: string, { title, hasLabels }: { title?: string; hasLabels?: boolean }): string {
  return applyChartEdit(chartXml, { title, dataLabels: hasLabels === undefined ? undefined : hasLabels ? 'value' : 'none' })
}

/** Nothing for the newer kinds of charts. */
export function dataOf(chartXml: string): ChartData | undefined {
  const data = readChartData(chartXml)
  if (!data) return undefined
  const { decimal } = numberSeparators()
  return [
    ['', ...data.series.map(({ name }) => name)],
    ...data.categories.map((category, row) => [
      data.arePlaces ? category.replace('.', decimal) : category,
      ...data.series.map(({ values, areShares }) => writtenAmount(values[row] ?? null, areShares)),
    ]),
  ]
}

export function withData(chartXml: string, data: ChartData): string {
  const old = readChartData(chartXml)
  const { categories, series } = numbersOf(data, old)
  return setChartData(chartXml, { categories: old?.arePlaces ? categories.map(placeIn) : categories, series })
}

/** The names of the series are row 0 of the table, and those of the categories column 0. */
export function withPasted(chartXml: string, range: readonly (readonly string[])[], { row, col }: DataField): string {
  const data = readChartData(chartXml)
  const names = { series: () => '', category: () => '' }
  const { categories, series } = numbersOf(SAMPLE)
  const sample = { categories, series: series.map(one => ({ ...one, values: one.values.map(Number) })) }
  return data ? setChartData(chartXml, withRange(data, range, { row: row - 1, col: col - 1 }, names, sample)) : chartXml
}

/** The selected chart gets another text; its place in the file, and all that this text leaves alone, stay. */
export function setChart(xml: string): Command {
  return ({ selection, tr }, dispatch) => {
    const chart = displayIn(selection)
    if (!chart || !(selection instanceof NodeSelection)) return false
    const { from, node } = selection
    const block = { ...node.attrs.block, chartDisplay: { ...chart, xml } }
    dispatch?.(tr.setNodeMarkup(from, undefined, { ...node.attrs, block }).setSelection(NodeSelection.create(tr.doc, from)))
    return true
  }
}

function displayIn(selection: EditorState['selection']): ChartDisplay | undefined {
  if (!(selection instanceof NodeSelection)) return undefined
  return (selection.node.attrs.block as Partial<PassthroughBlock> | null | undefined)?.chartDisplay
}

/** A number among shares is one, too: "15" stands for "15%" there. */
function numbersOf([names = [], ...rows]: ChartData, old?: ReturnType<typeof readChartData>) {
  return {
    categories: rows.map(([category = '']) => category),
    series: names.slice(1).map((name, column) => {
      const texts = rows.map(row => row[column + 1] ?? '')
      const wereShares = old?.series[column]?.areShares === true
      const amountOf = (text: string): number | undefined =>
        amountIn(wereShares && amountIn(text) !== undefined && !isShare(text) ? `${text}%` : text)
      const areShares = wereShares || texts.some(isShare)
      return {
        name,
        values: texts.map(text => amountOf(text) ?? null),
        ...(areShares && { areShares }),
        typedFormat: formatTyped(...texts),
      }
    }),
  }
}
