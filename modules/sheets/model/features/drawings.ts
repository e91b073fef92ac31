/*
 * Carries the charts, pictures and shapes of a sheet from the file to a save request. When cells
 * move, `follow` shifts the anchors and the references inside charts. `save` then matches drawings
 * by `id` with those of the file: changes of a chart's content and of its frame go to separate
 * lists, as either can happen alone, and whatever has `added` goes to a third.
 */
import { isExtendedChart } from '../../../../main/charts/read'
import { decodeXmlEntities, escapeXmlText } from '../../../../main/office-graphics/xml'
import type { ChartInfo, DrawingAnchor, NewImage, NewShape, VisualObject, WorkbookVisualEdit } from '../../../../main/xlsx/contract'
import type { Feature } from '../feature'
import type { Follower } from '../steps'
import { chartChanges, newChart } from './charts/saved-chart'

/** A chart, a picture or a shape. A chart is told by what it shows: a save finds out what has changed of it. */
export interface Drawing extends VisualObject {
  /** Of a copied sheet, for which a save copies the file's object. */
  copyId?: string
  /** What an object is that no save has written yet. */
  added?: { image: NewImage } | { shape: NewShape } | { chartColors: readonly string[] } | { isCopied: true }
}

export const DRAWINGS: Feature<readonly Drawing[]> = {
  inFile: ({ visuals }, copyId) => (copyId === undefined ? visuals : visuals.map(visual => ({ ...visual, copyId }))),
  follow: (drawings, follower) =>
    drawings.map(drawing => ({
      ...drawing,
      anchor: followAnchor(drawing.anchor, follower),
      ...(drawing.chart && { chart: followChart(drawing.chart, follower) }),
      ...(drawing.chartXml && drawing.added && { chartXml: followReferences(drawing.chartXml, follower) }),
    })),
  save(drawings, was, sheetId, { visualEdits, visualAdditions, chartEdits }) {
    const now = new Map(drawings.map(drawing => [drawing.id, drawing]))
    for (const old of was) {
      const { drawingPath, drawingIndex, chartPath, copyId } = old
      const ofCopy = copyId === undefined ? {} : { copyId }
      const drawing = now.get(old.id)
      // The content of an extended chart is not compared, but the chart can still be moved or
      // removed below.
      const isFixed = old.chartXml !== undefined && isExtendedChart(old.chartXml)
      const changes = drawing?.chart && old.chart && !isFixed && chartChanges(old.chart, drawing.chart)
      if (changes && chartPath) chartEdits.push({ chartPath, ...ofCopy, ...changes })
      // Without a place in a drawing part there is nothing to move or remove. Chart edits need
      // only `chartPath`, so they come before this.
      if (drawingPath === undefined || drawingIndex === undefined) continue
      const edit = drawing ? { ...placeEdit(drawing, old), ...textEdit(drawing, old) } : { remove: true as const }
      if (Object.keys(edit).length > 0) visualEdits.push({ drawingPath, drawingIndex, ...ofCopy, ...edit })
    }
    // A new chart is built from its data and the accents, while a copied object goes along as XML.
    // What remains is an image or a shape, whose own key is spread into the request.
    for (const { added, anchor, chart, chartXml } of drawings) {
      if (added && 'chartColors' in added) visualAdditions.push({ sheetId, anchor, chart: newChart(chart!, added.chartColors) })
      else if (added && 'isCopied' in added) visualAdditions.push({ sheetId, anchor, chartXml })
      else if (added) visualAdditions.push({ sheetId, anchor, ...added })
    }
  },
}

function placeEdit({ anchor, frameWidth: width, frameHeight: height }: Drawing, old: Drawing): Partial<WorkbookVisualEdit> {
  // The anchor decides: a new frame size is told only along with another anchor, and a drawing
  // that was just moved tells no size.
  if (isSameAnchor(anchor, old.anchor)) return {}
  const isSized = width !== old.frameWidth || height !== old.frameHeight
  return { anchor, ...(width !== undefined && height !== undefined && isSized && { frameSize: { width, height } }) }
}

function textEdit({ text = '' }: Drawing, { text: old = '' }: Drawing): Partial<WorkbookVisualEdit> {
  return text === old ? {} : { text }
}

function followChart(chart: ChartInfo, follower: Follower): ChartInfo {
  const series = chart.series.map(one => {
    // A missing reference stays missing, so typed numbers are left as they are.
    const [valuesRef, categoriesRef] = [one.valuesRef, one.categoriesRef].map(cells => cells && follower.formula(cells))
    return {
      ...one,
      ...(one.nameRef && { nameRef: follower.formula(one.nameRef) }),
      ...(valuesRef && { valuesRef, ...(isGone(valuesRef) && { values: [] }) }),
      ...(categoriesRef && { categoriesRef, ...(isGone(categoriesRef) && { categories: [] }) }),
    }
  })
  return { ...chart, ...(chart.titleRef && { titleRef: follower.formula(chart.titleRef) }), series }
}

/** Names are remembered when their cells are deleted, but nobody wants to see deleted numbers. */
function isGone(reference: string): boolean {
  return reference.includes('#REF!')
}

/** In a part that the file does not have yet. */
function followReferences(chartXml: string, follower: Follower): string {
  // References are decoded before they are followed and escaped again after, as a sheet named A&B
  // stands as A&amp;B in the XML. The replacement is a function because references such as $B$1
  // contain dollar signs, which a replacement string could take for patterns.
  return chartXml.replaceAll(
    /(<c:f>)([^<]+)/g,
    (_, tag: string, reference: string) => tag + escapeXmlText(follower.formula(decodeXmlEntities(reference))),
  )
}

/** An object whose cells are gone stays where they were. */
function followAnchor(anchor: DrawingAnchor, follower: Follower): DrawingAnchor {
  // The anchor is followed as if it were an area of cells. Its other fields are kept by the spread
  // below.
  const { fromRow, fromColumn, toRow, toColumn } = anchor
  const area = follower.area({ startRow: fromRow, startColumn: fromColumn, endRow: toRow, endColumn: toColumn })
  return area ? { ...anchor, fromRow: area.startRow, fromColumn: area.startColumn, toRow: area.endRow, toColumn: area.endColumn } : anchor
}

function isSameAnchor(one: DrawingAnchor, other: DrawingAnchor): boolean {
  // Compares by value, since `followAnchor` makes a new object even for an anchor that has not
  // moved.
  return Object.entries(one).every(([name, value]) => other[name as keyof DrawingAnchor] === value)
}
