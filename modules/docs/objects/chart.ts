// Charts: put into the document, and their data as a table of texts.

import { NodeSelection, type Command, type EditorState } from 'prosemirror-state'
import type { PassthroughBlock } from '../../../main/docx'
import { withBlock } from '../editing/insert-block'
import type { MadeBlock } from '../model/made-blocks'

type ChartModel = NonNullable<PassthroughBlock['chartDisplay']>
export type ChartKind = 'column' | 'bar' | 'line' | 'pie'

/** The first row names the series, the first column the categories. */
export type ChartData = readonly (readonly string[])[]

const SIZE = { widthPx: 480, heightPx: 280 }

export function insertChart(data: ChartData): Command {
  return (state, dispatch) => {
    const chart = withData({ partPath: '', kind: 'bar', categories: [], series: [], ...SIZE }, data)
    const { tr, at } = withBlock(state, state.schema.node('kept', attrsOf(chart)))
    dispatch?.(tr.setSelection(NodeSelection.create(tr.doc, at)).scrollIntoView())
    return true
  }
}

/** The selected one. Nothing for kinds whose data are more than such a table, and for those with text beside them. */
export function chartAt({ selection }: EditorState): ChartModel | undefined {
  if (!(selection instanceof NodeSelection)) return undefined
  const { chartDisplay: chart, strayRuns } = (selection.node.attrs.block ?? {}) as Partial<PassthroughBlock>
  return chart && !strayRuns && ['bar', 'line', 'pie', 'area'].includes(chart.kind) ? chart : undefined
}

export function kindOf({ kind, horizontal }: ChartModel): ChartKind {
  return kind === 'bar' ? (horizontal ? 'bar' : 'column') : kind === 'pie' ? 'pie' : 'line'
}

export function withKind(chart: ChartModel, kind: ChartKind): ChartModel {
  const { horizontal: _, grouping: __, ...rest } = chart
  return { ...rest, kind: kind === 'column' ? 'bar' : kind, ...(kind === 'bar' && { horizontal: true }) }
}

export function dataOf({ categories, series }: ChartModel): ChartData {
  return [
    ['', ...series.map(({ name = '' }) => name)],
    ...categories.map((category, row) => [category, ...series.map(({ values }) => String(values[row] ?? ''))]),
  ]
}

export function withData(chart: ChartModel, [names = [], ...rows]: ChartData): ChartModel {
  return {
    ...chart,
    categories: rows.map(([category = '']) => category),
    series: names.slice(1).map((name, column) => ({ ...chart.series[column], name, values: rows.map(row => numberOf(row[column + 1])) })),
  }
}

/** It is saved as a new chart in the place of the old one. */
export function setChart(chart: ChartModel): Command {
  return (state, dispatch) => {
    const { selection, tr } = state
    if (!chartAt(state) || !(selection instanceof NodeSelection)) return false
    const { from } = selection
    dispatch?.(tr.setNodeMarkup(from, undefined, attrsOf(chart)).setSelection(NodeSelection.create(tr.doc, from)))
    return true
  }
}

function attrsOf(chartDisplay: ChartModel): { source: null; block: Partial<PassthroughBlock>; made: MadeBlock } {
  // No longer that of the file's part.
  const chart = { ...chartDisplay, partPath: '' }
  return { source: null, block: { type: 'passthrough', label: 'Chart', chartDisplay: chart }, made: { kind: 'chart' } }
}

/** With the decimal sign of any country; what is no number is a gap. */
function numberOf(text = ''): number | null {
  const plain = text.trim().replaceAll(/[\s%]/g, '')
  const number = Number(/^-?\d+,\d+$/.test(plain) ? plain.replace(',', '.') : plain.replaceAll(',', ''))
  return plain === '' || Number.isNaN(number) ? null : number
}
