// The pieces of text that a page is drawn of. A line may be one of them, or many, or a part of one.

import { overlapRatio, rectArea, rectHeight, rectUnionAll, type Rect } from '../../layout/measures'
import { FPDF_PAGEOBJ_TEXT, fontSizeOf, objectBounds, objectMatrix, readUtf16, topObjects } from '../../pdfium'
import type { EditedPage } from '../page-content'
import { BLANK, withHyphens } from './fold-text'

export interface PageTextObject {
  /** PDFium's handle, which lives as long as the page is open. */
  obj: number
  /** The text's place among all objects of the page. */
  index: number
  text: string
  /** Objects with the same handle share their font. */
  font: number
  /** As the page shows it. */
  sizePt: number
  /** Its height on the page; nothing for turned text. */
  baseline?: number
  bounds: Rect
}

const SAME_SIZE = 0.02
const SAME_BASELINE_PT = 0.1
/** Of two texts that are one to the eye. */
const LEAST_COMMON = 0.85
/** Objects of a row share at least this much of the lower one's height. */
const ROW_OVERLAP = 0.5
/** Of the letters' size: what stands further behind a word belongs to another column. */
const COLUMN_GAP = 1

export function collectTextObjects({ pdfium, page }: EditedPage, textPage: number): PageTextObject[] {
  return topObjects(pdfium, page).flatMap((obj, index) => {
    if (pdfium.FPDFPageObj_GetType(obj) !== FPDF_PAGEOBJ_TEXT) return []
    const bounds = objectBounds(pdfium, obj)
    if (!bounds) return []
    const read = readUtf16(pdfium, (buffer, size) => pdfium.FPDFTextObj_GetText(obj, textPage, buffer, size))
    const text = withHyphens(read.replaceAll(/[\r\n]+/g, ' '))
    const matrix = objectMatrix(pdfium, obj)
    const { c, d } = matrix ?? { c: 0, d: 1 }
    const sizePt = fontSizeOf(pdfium, obj) * Math.hypot(c, d)
    return { obj, index, text, font: pdfium.FPDFTextObj_GetFont(obj), sizePt, ...(matrix?.b === 0 && { baseline: matrix.f }), bounds }
  })
}

/** Rows from the top, each from the left. */
export function readingOrder(objects: readonly PageTextObject[]): PageTextObject[] {
  return rowsOf(objects).flat()
}

export function rowsOf(objects: readonly PageTextObject[]): PageTextObject[][] {
  const rows: PageTextObject[][] = []
  for (const object of objects.toSorted((a, b) => b.bounds.y1 - a.bounds.y1)) {
    const row = rows.at(-1)
    // The first one may be a raised number, which a word without high letters hardly reaches.
    const tallest = row?.reduce((one, other) => (rectHeight(other.bounds) > rectHeight(one.bounds) ? other : one))
    if (row && (isInRow(tallest!.bounds, object.bounds) || row.some(other => isOnLine(other, object)))) row.push(object)
    else rows.push([object])
  }
  return rows.map(fromTheLeft)
}

/** A comma by itself hardly reaches up to the letters beside it. */
function isOnLine({ baseline }: PageTextObject, other: PageTextObject): boolean {
  return baseline !== undefined && other.baseline !== undefined && Math.abs(baseline - other.baseline) < SAME_BASELINE_PT
}

function isInRow(row: Rect, bounds: Rect): boolean {
  const shared = Math.min(row.y1, bounds.y1) - Math.max(row.y0, bounds.y0)
  return shared >= ROW_OVERLAP * Math.min(rectHeight(row), rectHeight(bounds))
}

export function fromTheLeft(objects: readonly PageTextObject[]): PageTextObject[] {
  return objects.toSorted((a, b) => a.bounds.x0 - b.bounds.x0)
}

export function textOf(objects: readonly PageTextObject[]): string {
  return objects.map(({ text }) => text).join('')
}

/**
 * Some programs draw a text several times over itself, for bold letters, or to show it with and without a layer. PDFium gives its words to one
 * of these objects alone. Where others say them too, something else lies between.
 */
export function doublesOf({ bounds, text }: PageTextObject, objects: readonly PageTextObject[]): PageTextObject[] {
  if (text === '') return []
  return objects.filter(
    one => one.text === '' && Math.min(overlapRatio(one.bounds, bounds), overlapRatio(bounds, one.bounds)) > LEAST_COMMON,
  )
}

/** The blanks that are objects of their own, between these words or behind the last one of their line. */
export function blanksAmong(words: readonly PageTextObject[], objects: readonly PageTextObject[]): PageTextObject[] {
  const { x0, x1 } = matchBounds(words)
  const baselines = new Set(words.map(({ baseline }) => baseline))
  const others = objects.filter(one => one.baseline !== undefined && baselines.has(one.baseline) && !words.includes(one))
  const next = Math.min(...others.flatMap(one => (!isBlank(one) && one.bounds.x1 > x1 ? one.bounds.x0 : [])))
  const end = next - x1 > COLUMN_GAP * words[0]!.sizePt ? next : x1
  return others.filter(one => isBlank(one) && one.bounds.x0 > x0 && one.bounds.x0 < end)
}

/** Letters without a meaning are none. */
function isBlank({ text, bounds }: PageTextObject): boolean {
  return BLANK.test(text) && (text !== '' || rectArea(bounds) === 0)
}

export function isSameSize(one: PageTextObject, other: PageTextObject): boolean {
  return Math.abs(one.sizePt - other.sizePt) < SAME_SIZE * other.sizePt
}

export function matchBounds(objects: readonly PageTextObject[]): Rect {
  return rectUnionAll(objects.map(({ bounds }) => bounds))
}
