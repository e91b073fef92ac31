// Charts: put into the document, and their data as a table of texts. All changes are made in the text of the chart's part.

import { NodeSelection, type Command, type EditorState } from 'prosemirror-state'
import type { ChartDisplay, PassthroughBlock } from '../../../../main/docx'
import {
  applyChartEdit,
  convertibleType,
  readChartData,
  setChartData,
  type ChartData,
  type ColouredData,
  type SampleData,
} from '../../../../main/charts/edit'
import type { EditableType } from '../../../../main/charts/kinds'
import { parseChartXml, type ChartTheme } from '../../../../main/charts/read'
import { buildChartSpaceXml } from '../../../../main/charts/write'
import type { ChartDataChange } from '../../../editor'
import { withBlock } from '../insert-block'
import type { ShownDocument } from '../../records/messages'
import { newChart } from '../../records/made-blocks'

/** What a new chart shows until somebody has data for it. */
export const SAMPLE: SampleData = {
  categories: ['A', 'B', 'C'],
  series: [
    { name: '2025', values: [4, 3, 5] },
    { name: '2026', values: [6, 5, 4] },
  ],
}
const SIZE = { widthPx: 480, heightPx: 280 }

export function insertChart({ categories, series }: SampleData = SAMPLE): Command {
  return (state, dispatch) => {
    const numbers = { categories: [...categories], series: series.map(one => ({ ...one, values: [...one.values] })) }
    const xml = buildChartSpaceXml({ kind: 'bar', gridlines: true, ...numbers }, 'rId1')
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
export function dataOf(chartXml: string, theme?: ChartTheme): (ChartData & ColouredData) | undefined {
  const data = readChartData(chartXml)
  if (!data) return undefined
  const { kind, series = [] } = parseChartXml(chartXml, theme) ?? {}
  const pointColors: (readonly (string | null)[] | undefined)[] = []
  // Those have further columns beside the values of each series.
  if (kind !== 'scatter') for (const [index, one] of series.entries()) pointColors[one.partIndex ?? index] = one.pointColors
  return { ...data, pointColors }
}

/** As its table of numbers wants it. */
export function withData(chartXml: string, { categories, series, pointColors = {} }: ChartDataChange): string {
  const xml = setChartData(chartXml, { categories, series })
  return Object.keys(pointColors).length > 0 ? applyChartEdit(xml, { pointColors }) : xml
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
