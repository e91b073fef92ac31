// Charts on slides. Most edits are made in the text of their part. Others write the whole part anew, so they are allowed only for charts
// that carry the program's mark: others would lose what the model does not know.

import { CHART_CONTENT_TYPE, CHART_WORKBOOK_REL_TYPE, dateText, withStoredUserShapes } from '../../../charts/parts'
import { chartTable } from '../../../charts/edit'
import { addChartParts, learnFormulas, withResults } from '../../../charts/workbook'
import { childTexts, editFirst, element, firstTagAttr, hasTag, rawAttr, setAttrs, startTags } from '../../../office-graphics/markup'
import { CHART_NS, R_NS, relativeTarget, resolveRelTarget } from '../../../office-graphics/package'
import type { ChartElement, Offset, OpenedDeck, PackageArchive, Slide } from '../../model'
import { removeRelationshipsAndCollectOwnedTargets } from '../cleanup'
import { setElementXml } from '../durable-ids'
import { appendRawElements } from '../materialize'
import { graphicFrameXml } from '../new-elements/placed'
import { addNumberedPart, addRelationship, dropRelationships, partsOfDeck, relatePart } from '../parts'
import { packageRelationshipGraph } from '../relationship-graph'
import { nextCNvPrId } from '../shape-ids'
import { categoriesOf, editedSpec, type ChartEditPatch } from './chart-edits'
import { WORKBOOK_CONTENT_TYPE, copyChartPart, editedInPlace, workbookOf } from './in-place'
import { buildChartSpaceXml, chartWorkbook, textOfSize, type ChartSpec } from '../../../charts/write'

export interface ChartElementData {
  kind: string
  title: string
  categories: string[]
  /** The categories are numbers, as the file writes them: where the points of all series stand. */
  arePlaces?: boolean
  /** Null stands for a gap. */
  series: { name: string; values: (number | null)[]; areShares?: boolean }[]
  /** As its axis writes them; missing for plain numbers. */
  valuesFormat?: string
  seriesColors: (string | undefined)[]
  pointColors: ((string | null)[] | undefined)[]
}

/** Large enough to be read from the back of a room. */
const TEXT_PT = 12
/** Stands in the place of the alternative text. */
const EDITABLE_MARK = 'veltrane-chart'

/** Nothing without a slide, categories or series. */
export function addChart(
  opened: OpenedDeck,
  slideIndex: number,
  spec: ChartSpec & { offset: Offset },
): { slide: Slide; elementId: string } | null {
  const slide = opened.deck.slides[slideIndex]
  if (!slide || spec.categories.length === 0 || spec.series.length === 0) return null
  const path = addChartPart(opened.archive, { textXml: textOfSize(TEXT_PT), ...spec })
  const relId = relatePart(opened.archive, slide.path, 'chart', path)
  const id = nextCNvPrId(slide)
  const names = { id, name: spec.title ? `Chart ${id} - ${spec.title}` : `Chart ${id}`, descr: EDITABLE_MARK }
  const added = appendRawElements(opened, slideIndex, [chartFrameXml(names, relId, spec.offset)])
  return added && { slide: added.slide, elementId: added.elementIds.at(-1)! }
}

/** `xml` names nothing outside of itself. The workbook of the copy holds the cells that it names. */
export function addCopiedChart(
  opened: OpenedDeck,
  slideIndex: number,
  xml: string,
  offset: Offset,
): { slide: Slide; elementId: string } | null {
  const { archive, deck } = opened
  const slide = deck.slides[slideIndex]
  if (!slide) return null
  const path = addChartParts(xml, partsOfDeck(archive))
  const id = nextCNvPrId(slide)
  const frame = chartFrameXml({ id, name: `Chart ${id}` }, relatePart(archive, slide.path, 'chart', path), offset)
  const added = appendRawElements(opened, slideIndex, [frame])
  return added && { slide: added.slide, elementId: added.elementIds.at(-1)! }
}

/**
 * In the text of its part, else written anew. False when there is no such chart, or none that may be written anew. The slide has to be
 * read again to show the edit.
 */
export function editChartElement(opened: OpenedDeck, slideIndex: number, elementId: string, patch: ChartEditPatch): boolean {
  const { archive, deck } = opened
  const slide = deck.slides[slideIndex]
  const found = slide && chartPartOf(archive, slide, elementId)
  if (!slide || !found) return false
  const { chart, relId, path, xml } = found
  const inPlace = editedInPlace(xml, chart.chart, patch)
  if (inPlace === undefined && chart.descr !== EDITABLE_MARK) return false
  const spec = { ...editedSpec(chart.chart, patch), textXml: textPropertiesIn(xml) }
  const own = isShared(archive, slide, path) ? copyChartPart(archive, path, xml) : path
  if (own !== path) pointToOwnPart(archive, slide, chart, relId, own)
  if (inPlace === undefined) writeChart(archive, own, spec)
  else archive.writeText(own, withFormulas(archive, path, inPlace, xml))
  slide.structureDirty = true
  return true
}

/** For an edit of its data, whose totals may be formulas. */
export async function learnChartFormulas({ archive }: OpenedDeck, slide: Slide, elementId: string): Promise<void> {
  const found = chartPartOf(archive, slide, elementId)
  const workbook = found && workbookOf(archive, found.path)
  if (workbook) await learnFormulas(workbook)
}

function withFormulas(archive: PackageArchive, path: string, xml: string, before: string): string {
  const workbook = workbookOf(archive, path)
  return workbook ? withResults(xml, before, workbook) : xml
}

/** Whether the edit leaves everything else of the chart as it is. */
export function keepsChartDetails(opened: OpenedDeck, slide: Slide, elementId: string, patch: ChartEditPatch): boolean {
  const found = chartPartOf(opened.archive, slide, elementId)
  return found !== undefined && editedInPlace(found.xml, found.chart.chart, patch) !== undefined
}

function chartPartOf(archive: PackageArchive, slide: Slide, elementId: string) {
  const chart = rewritableChart(slide, elementId)
  const relId = chart && firstTagAttr(chart.anchor.originalXml, 'c:chart', 'r:id')
  const relationship = relId === undefined ? undefined : archive.readRels(slide.path).get(relId)
  if (!chart || !relationship) return undefined
  const path = resolveRelTarget(slide.path, relationship.target)
  const xml = archive.readText(path)
  return xml === null ? undefined : { chart, relId: relId!, path, xml }
}

/** This program has made it, or the user has agreed. */
export function isChartEditable({ descr }: Pick<ChartElement, 'descr'>): boolean {
  return descr === EDITABLE_MARK
}

/** Gives up what only the file knows of a chart, so the user has to agree before. */
export function markChartEditable(slide: Slide, elementId: string): boolean {
  const chart = rewritableChart(slide, elementId)
  if (!chart || (chart.descr !== EDITABLE_MARK && !hasTag(chart.anchor.originalXml, 'p:cNvPr'))) return false
  if (chart.descr === EDITABLE_MARK) return true
  setElementXml(
    chart,
    editFirst(chart.anchor.originalXml, 'p:cNvPr', tag => setAttrs(tag, { descr: EDITABLE_MARK })),
  )
  chart.descr = EDITABLE_MARK
  slide.structureDirty = true
  return true
}

export function getChartElementData(slide: Slide, elementId: string): ChartElementData | null {
  const chart = chartOf(slide, elementId)?.chart
  if (!chart) return null
  const { categories, arePlaces, series } = chartTable(
    // Dates are written as such.
    categoriesOf(chart).map(place => dateText(place, chart.series[0]?.xDateFormat)),
    chart.series.map(({ name = '', values, areShares, xValues, bubbleSizes }) => ({
      name,
      values,
      ...(areShares && { areShares }),
      places: xValues,
      sizes: bubbleSizes,
    })),
  )
  const seriesAt = (column: number) => chart.series[Math.floor((column * chart.series.length) / series.length)]!
  const valuesFormat = chart.valAxis?.numFmt
  return {
    kind: chart.kind,
    title: chart.title ?? '',
    categories: [...categories],
    ...(arePlaces && { arePlaces }),
    series: series.map(one => ({ ...one, values: [...one.values] })),
    ...(valuesFormat && valuesFormat !== 'General' && { valuesFormat }),
    seriesColors: series.map((_, column) => seriesAt(column).color),
    pointColors: series.map((_, column) => seriesAt(column).pointColors?.slice()),
  }
}

function chartOf(slide: Slide, elementId: string): ChartElement | undefined {
  const found = slide.elements.find(({ id }) => id === elementId)
  return found?.type === 'chart' ? found : undefined
}

/** Funnels and sunbursts have a part of their own kind, which is not written here. */
function rewritableChart(slide: Slide, elementId: string): ChartElement | undefined {
  const chart = chartOf(slide, elementId)
  return chart && ['funnel', 'sunburst'].includes(chart.chart.kind) ? undefined : chart
}

function addChartPart(archive: PackageArchive, spec: ChartSpec): string {
  const path = addNumberedPart(archive, 'ppt/charts/chart', '.xml', '', CHART_CONTENT_TYPE)
  writeChart(archive, path, spec)
  return path
}

/** The workbook that the part had goes: its cells are those of the chart from before. What is drawn onto the chart stays. */
function writeChart(archive: PackageArchive, path: string, spec: ChartSpec): void {
  const old = archive.readText(path) ?? ''
  const workbook = firstTagAttr(old, 'c:externalData', 'r:id')
  if (workbook !== undefined) removeRelationshipsAndCollectOwnedTargets(archive, path, [workbook])
  const xml = buildChartSpaceXml(spec, addWorkbook(archive, path, chartWorkbook(spec)))
  archive.writeText(path, withStoredUserShapes(xml, old))
}

/** Answers the id by which the chart names it. */
function addWorkbook(archive: PackageArchive, chartPath: string, workbook: Uint8Array): string {
  const path = addNumberedPart(archive, 'ppt/embeddings/workbook', '.xlsx', workbook, WORKBOOK_CONTENT_TYPE)
  return relatePart(archive, chartPath, CHART_WORKBOOK_REL_TYPE, path)
}

function textPropertiesIn(chartXml: string): string {
  return childTexts(chartXml).find(({ name }) => name === 'c:txPr')?.text ?? ''
}

/** A copied slide or chart shows the part of the original. */
function isShared(archive: PackageArchive, slide: Slide, path: string): boolean {
  const owners = packageRelationshipGraph(archive).incoming.get(path) ?? new Set()
  const ids = Array.from(archive.readRels(slide.path)).flatMap(([id, { target }]) =>
    resolveRelTarget(slide.path, target) === path ? id : [],
  )
  return owners.size > 1 || framesOf(slide, ids) > 1
}

function framesOf(slide: Slide, relIds: readonly string[]): number {
  const frames = slide.elements.flatMap(({ anchor }) => startTags(anchor.originalXml, 'c:chart'))
  return frames.filter(tag => relIds.includes(rawAttr(tag, 'r:id') ?? '')).length
}

function pointToOwnPart(archive: PackageArchive, slide: Slide, chart: ChartElement, relId: string, path: string): void {
  if (framesOf(slide, [relId]) > 1) {
    const id = relatePart(archive, slide.path, 'chart', path)
    setElementXml(
      chart,
      editFirst(chart.anchor.originalXml, 'c:chart', tag => setAttrs(tag, { 'r:id': id })),
    )
    return
  }
  dropRelationships(archive, slide.path, new Set([relId]))
  addRelationship(archive, slide.path, { id: relId, kind: 'chart', target: relativeTarget(slide.path, path) })
}

function chartFrameXml(names: Record<string, string | number>, relId: string, offset: Offset): string {
  return graphicFrameXml(names, offset, CHART_NS, element('c:chart', { 'xmlns:c': CHART_NS, 'xmlns:r': R_NS, 'r:id': relId }))
}
