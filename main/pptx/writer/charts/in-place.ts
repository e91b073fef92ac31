// Edits in the text of a chart's part, which leave all that they do not name as it was.

import type { ReadonlyBytes } from '../../../../common'
import { ChartEditError, applyChartEdit, readChartData, setChartData, type ChartData, type ChartEdit } from '../../../charts/edit'
import { CHARTS, chartOnSlide, isEditable, isRound } from '../../../charts/kinds'
import type { ChartModel } from '../../../charts/model'
import { CHART_CONTENT_TYPE, CHART_WORKBOOK_REL_TYPE, legendPlace } from '../../../charts/parts'
import { newRelationshipsPart, relativeTarget, relsPathFor, resolveRelTarget } from '../../../office-graphics/package'
import type { PackageArchive } from '../../model'
import { addNumberedPart } from '../parts'
import { hex6 } from '../shapes/colors'
import { slideKindOf } from '../../../charts/write'
import type { ChartEditPatch } from './chart-edits'

/**
 * Carries a change made on a slide into the text of the chart's own part, and looks after the
 * workbook embedded with that chart. An edit first settles the kind of chart, then the table of
 * data, then titles and colours; the data is written before the looks. The page may draw fewer
 * series than the part holds, or show several columns as one, so positions are translated between
 * the two. The other functions follow a chart's relationships to its workbook, in order to copy
 * both or to collect charts whose text has changed.
 */
export const WORKBOOK_CONTENT_TYPE = 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet'

/** Nothing for what takes a new chart, such as columns that become a net. */
export function editedInPlace(chartXml: string, chart: ChartModel, patch: ChartEditPatch): string | undefined {
  // An empty object still counts as a kind here: it means that the chart keeps its type. Only
  // undefined, or data that cannot be read, ends the edit.
  const kind = kindEdit(chart, patch)
  const old = readChartData(chartXml)
  if (!kind || !old) return undefined
  const data = editedData(old, chart, patch)
  // Bubbles and the like have several columns for each series.
  const width = chart.kind === 'scatter' ? old.series.length / chart.series.length : 1
  const places = chart.series.map(({ partIndex }, index) => partIndex ?? index)
  // Turns a column of the page's data into a series position in the part. With six columns for two
  // series the width is 3, so column 4 belongs to series 1, and `places` tells where that one
  // stands. A column beyond the known series keeps its own number.
  const at = (column: string | number): number => places[Math.floor(Number(column) / width)] ?? Number(column)
  const { legendPos, dataLabels, catAxisTitle, valAxisTitle, colorScheme } = patch
  const pointColors = patch.pointColors ?? (patch.switchRowCol ? switchedColors(chart) : {})
  const now = slideKindOf(chart)
  const type = kind.chartType ?? (now && chartOnSlide(now).chartType)
  const isSliced = isRound(type)
  // An empty scheme gives null for each index; otherwise the colours repeat, so that index 5 of a
  // scheme of four takes colour 1.
  const paint = (index: number): string | null =>
    colorScheme!.length === 0 ? null : `#${hex6(colorScheme![index % colorScheme!.length]!)}`
  const colors = (count: number) => Object.fromEntries(Array.from({ length: count }, (_, index) => [index, paint(index)]))
  // An emptied title becomes null, while undefined stays undefined, which keeps "take it away"
  // apart from "not mentioned". Round charts get no axis titles.
  const titles = isSliced ? {} : { category: catAxisTitle === '' ? null : catAxisTitle, value: valAxisTitle === '' ? null : valAxisTitle }
  const hasBars = (type ? CHARTS[type].drawnAs : chart.kind) === 'bar'
  const edit: ChartEdit = {
    ...kind,
    title: patch.title,
    legend: legendPos === undefined ? undefined : legendPlace(legendPos),
    dataLabels: dataLabels === undefined ? undefined : dataLabels ? 'value' : 'none',
    gridlines: isSliced ? undefined : patch.gridlines,
    axisTitles: titles.category === undefined && titles.value === undefined ? undefined : titles,
    gapWidthPct: patch.gapWidthPct === undefined || !hasBars ? undefined : Math.round(patch.gapWidthPct),
    ...(colorScheme &&
      (isSliced
        ? { pointColors: { 0: colors(data.categories.length) } }
        : { seriesColors: colors(Math.ceil(data.series.length / width)) })),
  }
  // Series keys refer to the page until here. They have to be mapped before the edit, or a hidden
  // series in front would shift the colours to the wrong one.
  const own = Object.entries(pointColors).map(([series, points]) => [at(series), points])
  try {
    // The data goes in first, so that the colours meet the series and points that exist
    // afterwards. Colours of single points come last, and so win over those that the scheme gave
    // to the same points of a round chart.
    const filled = setChartData(chartXml, data)
    const painted = applyChartEdit(filled, edit)
    return own.length === 0 ? painted : applyChartEdit(painted, { pointColors: Object.fromEntries(own) })
  } catch (error) {
    // A refused edit ends like an unsupported kind, with undefined, and the text passed in is
    // unchanged. Other errors go on to the caller.
    if (error instanceof ChartEditError) return undefined
    throw error
  }
}

/** Single points keep their colours when series and categories change places. */
function switchedColors({ series }: ChartModel): Record<number, Record<number, string | null>> {
  const old = series.map(({ pointColors = [] }) => pointColors)
  // The grid is square and as large as the longer side, because each place is looked up both as it
  // was and mirrored.
  const size = Math.max(series.length, ...old.map(colors => colors.length))
  const indexes = Array.from({ length: size }, (_, index) => index)
  return Object.fromEntries(
    indexes.flatMap(row => {
      // A place is listed if it had a colour or receives one. If only point 1 of series 0 was red,
      // the result is null for point 1 of series 0 and red for point 0 of series 1; the null names
      // the place that the colour has left.
      const colors = indexes.filter(column => old[row]?.[column] || old[column]?.[row]).map(column => [column, old[column]?.[row] ?? null])
      return colors.length > 0 ? [[row, Object.fromEntries(colors)]] : []
    }),
  )
}

/** The same chart in a part of its own, with everything that belongs to it. */
export function copyChartPart(archive: PackageArchive, path: string, xml: string): string {
  const copy = addNumberedPart(archive, 'ppt/charts/chart', '.xml', xml, CHART_CONTENT_TYPE)
  // Ids stay the same, since the copied text refers to its relationships by them. Only an embedded
  // workbook is duplicated, so that editing one chart's data leaves the other's alone; other
  // internal targets are shared, with their paths worked out anew from the copy.
  const relationships = Array.from(archive.readRels(path).values(), ({ id, type, target, external }) => {
    const old = external ? target : resolveRelTarget(path, target)
    const workbook = type === CHART_WORKBOOK_REL_TYPE && !external ? archive.readBytes(old) : null
    const own = workbook ? addNumberedPart(archive, 'ppt/embeddings/workbook', '.xlsx', workbook, WORKBOOK_CONTENT_TYPE) : old
    return { id, kind: type, target: external ? target : relativeTarget(copy, own), isExternal: external }
  })
  if (relationships.length > 0) archive.writeText(relsPathFor(copy), newRelationshipsPart(relationships))
  return copy
}

/** Their workbooks have yet to follow, which takes unpacking. */
export function changedCharts(archive: PackageArchive): { xml: string; before?: string; workbookPath: string; workbook: ReadonlyBytes }[] {
  return [...archive.entries.keys()].flatMap(path => {
    // The pattern admits only files directly in the folder, which keeps out the relationship lists
    // below it. Changed parts without an embedded workbook drop out further down.
    if (!/^ppt\/charts\/[^/]*\.xml$/.test(path) || !archive.isChanged(path)) return []
    const workbook = workbookOf(archive, path)
    const workbookPath = workbookPathOf(archive, path)
    return workbook ? [{ xml: archive.readText(path)!, before: archive.openedText(path), workbookPath: workbookPath!, workbook }] : []
  })
}

export function workbookOf(archive: PackageArchive, chartPath: string): ReadonlyBytes | null {
  const path = workbookPathOf(archive, chartPath)
  return path === undefined ? null : archive.readBytes(path)
}

function workbookPathOf(archive: PackageArchive, chartPath: string): string | undefined {
  // A linked workbook is passed over, as its target is no path in this package.
  const data = [...archive.readRels(chartPath).values()].find(({ type, external }) => type === CHART_WORKBOOK_REL_TYPE && !external)
  return data && resolveRelTarget(chartPath, data.target)
}

/** Nothing for kinds that a chart cannot be turned into; empty where it stays what it is. */
function kindEdit(chart: ChartModel, { kind, barDir }: ChartEditPatch): Pick<ChartEdit, 'chartType' | 'grouping'> | undefined {
  const now = slideKindOf(chart)
  const wanted = kind ?? now
  // Without a direction in the patch, the chart keeps its own as long as its kind stays; a new
  // kind starts upright.
  const runsSideways = (barDir ?? (kind === undefined || kind === now ? chart.barDir : 'col')) === 'bar'
  // This also lets through a chart whose kind is unknown, provided that neither kind nor direction
  // is to change: its data and titles can still be edited.
  if (wanted === now && runsSideways === (chart.barDir === 'bar')) return {}
  if (!wanted) return undefined
  const { chartType, grouping = 'clustered', isSolid } = chartOnSlide(wanted)
  // Sideways bars are a type of their own here, not a property of columns. The grouping below is
  // still sent for them, because it goes by the type before this step.
  const type = chartType === 'column' && runsSideways ? 'bar' : chartType
  if (isSolid || !isEditable(type)) return undefined
  return { chartType: type, ...(chartType === 'column' && { grouping }) }
}

/** The page knows the series that are drawn. */
function editedData(old: ChartData, chart: ChartModel, { categories, series, switchRowCol }: ChartEditPatch): ChartData {
  // Positions in the part of what the page shows, in the page's order. For scatter charts the data
  // has more columns than the chart has series, so all columns count as drawn.
  const drawn = chart.kind === 'scatter' ? [...old.series.keys()] : chart.series.map(({ partIndex }, index) => partIndex ?? index)
  const hidden = old.series.filter((_, index) => !drawn.includes(index))
  const data: ChartData = {
    categories: categories ?? old.categories,
    series: series ? inPartOrder(series, drawn, hidden, old.series.length) : old.series,
  }
  if (!switchRowCol) return data
  // The swap comes after the edits and includes hidden series. Two series over three categories
  // become three series of two values, with null where a series was too short.
  return {
    categories: data.series.map(({ name }) => name),
    series: data.categories.map((name, row) => ({ name, values: data.series.map(({ values }) => values[row] ?? null) })),
  }
}

function inPartOrder(
  edited: ChartData['series'],
  drawn: readonly number[],
  hidden: ChartData['series'],
  count: number,
): ChartData['series'] {
  // Where some came or went, their order is that of the page.
  if (edited.length !== drawn.length) return [...edited, ...hidden]
  // Drawn series return to their places and hidden ones fill the gaps in order. With three places,
  // `drawn` as [2, 0] and edited X and Y, the result is Y, the hidden one, X.
  const places = new Map(drawn.map((place, at) => [place, edited[at]!]))
  const rest = [...hidden]
  return Array.from({ length: count }, (_, place) => places.get(place) ?? rest.shift()!)
}
