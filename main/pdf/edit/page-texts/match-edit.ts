// Finds the objects that draw the text which the user has changed: first by their place, then by their words.

import { intersectArea, overlapRatio } from '../../layout/measures'
import type { PdfRefusal, PdfTextEdit } from '../channels'
import { rectOf } from '../page-content'
import { BLANK, foldMap, indexOfUnits, norm } from './fold-text'
import { xLayers } from './layers'
import type { LetterSources } from './letter-sources'
import { mergeEngineCodepoints, spliceIntoEngine } from './splice-text'
import { blanksAmong, doublesOf, fromTheLeft, matchBounds, readingOrder, textOf, type PageTextObject } from './text-objects'

export interface TextMatch {
  matches: readonly PageTextObject[]
  /** What takes the place of all their text. */
  newText: string
  /** Whether the old text is all that they draw. */
  whole: boolean
  /** Of the new text's letters. */
  sources?: LetterSources
  /** What lies over or under one of them and looks like it. */
  doubles: ReadonlyMap<PageTextObject, readonly PageTextObject[]>
  /** Those that the page draws by themselves among its words. They go where these go: within other words, they would part them. */
  blanks: readonly PageTextObject[]
}

/** PDFium's handles. */
export function drawnBy({ matches, doubles }: TextMatch, only = matches): number[] {
  return only.flatMap(object => [object, ...(doubles.get(object) ?? [])]).map(({ obj }) => obj)
}

export type TextEditMatch = TextMatch | PdfRefusal

/** The least share of an object inside the edit's rectangle, and of the rectangle inside an object. */
const LEAST_SHARE = 0.5
/** Viewers measure letters differently. */
const MARGIN_PT = 2
const MARGIN_SHARE = 0.2

export function matchEdit(objects: readonly PageTextObject[], edit: PdfTextEdit): TextEditMatch {
  const asked = { ...edit, newText: BLANK.test(edit.newText) ? '' : edit.newText }
  const found = matchByPlace(objects, asked) ?? matchInside(objects, asked) ?? matchByText(objects, asked)
  if (!found) return { reason: 'the edited text could not be located on the page', code: 'text-not-found' }
  const doubles = new Map(found.matches.map(object => [object, doublesOf(object, objects)]))
  const all = new Set([...doubles.values()].flat())
  const matches = found.matches.filter(object => !all.has(object))
  return { ...found, matches, doubles, blanks: blanksAmong(matches, objects) }
}

type FoundText = Omit<TextMatch, 'doubles' | 'blanks'>

/** The objects in the rectangle, or one layer of them, draw just the old text. */
function matchByPlace(objects: readonly PageTextObject[], edit: PdfTextEdit): FoundText | undefined {
  const rect = rectOf(edit.rect)
  const wanted = norm(edit.oldText)
  const inside = objects.filter(({ bounds }) => overlapRatio(bounds, rect) >= LEAST_SHARE)
  for (const matches of [inside, ...(inside.length > 1 ? xLayers(inside) : [])]) {
    for (const order of [matches, fromTheLeft(matches), readingOrder(matches)]) {
      const text = textOf(order)
      if (matches.length > 0 && norm(text) === wanted) return { matches, newText: replaced(text, edit), whole: true }
    }
  }
  return undefined
}

/** One object draws the old text and more. */
function matchInside(objects: readonly PageTextObject[], edit: PdfTextEdit): FoundText | undefined {
  const rect = rectOf(edit.rect)
  const share = ({ bounds }: PageTextObject): number => overlapRatio(rect, bounds)
  const [around] = objects.toSorted((a, b) => share(b) - share(a))
  if (!around || share(around) < LEAST_SHARE) return undefined
  const [span] = spansOf(around.text, edit.oldText)
  return span && { matches: [around], newText: replacedWithin(around.text, span, edit), whole: false }
}

/** The old text runs through neighbouring objects, of which the first and the last may draw more. */
function matchByText(objects: readonly PageTextObject[], edit: PdfTextEdit): FoundText | undefined {
  const rect = rectOf(edit.rect)
  const margin = Math.max(MARGIN_PT, MARGIN_SHARE * edit.fontSize)
  const grown = { x0: rect.x0 - margin, y0: rect.y0 - margin, x1: rect.x1 + margin, y1: rect.y1 + margin }
  const near = readingOrder(objects.filter(({ bounds }) => intersectArea(bounds, grown) > 0))
  let length = 0
  const starts = near.map(({ text }) => (length += text.length) - text.length)
  const objectAt = (offset: number): number => starts.findLastIndex(start => start <= offset)
  const found = spansOf(textOf(near), edit.oldText)
    .map(([from, to]) => {
      const first = objectAt(from)
      const matches = near.slice(first, objectAt(to - 1) + 1)
      const span: Span = [from - starts[first]!, to - starts[first]!]
      return { matches, span, share: overlapRatio(matchBounds(matches), rect) }
    })
    .toSorted((a, b) => b.share - a.share)[0]
  if (!found || found.share <= 0) return undefined
  const { matches, span } = found
  const text = textOf(matches)
  if (norm(text) === norm(edit.oldText)) return { matches, newText: replaced(text, edit), whole: true }
  // A paragraph is set anew as a whole, and so is what has a place of its own.
  if (edit.origin || edit.lineLeading !== undefined) return undefined
  return { matches, newText: replacedWithin(text, span, edit), whole: false }
}

type Span = readonly [from: number, to: number]

/** Where `wanted` stands in `text`, whatever the blanks. */
function spansOf(text: string, wanted: string): Span[] {
  const { units, idx, end } = foldMap(text)
  const parts = foldMap(wanted).units
  const spans: Span[] = []
  for (let at = indexOfUnits(units, parts); at >= 0; at = indexOfUnits(units, parts, at + 1)) {
    spans.push([idx[at]!, end[at + parts.length - 1]!])
  }
  return spans
}

function replaced(text: string, { oldText, newText, lineLeading }: PdfTextEdit): string {
  if (newText === '') return ''
  return (lineLeading === undefined ? spliceIntoEngine : mergeEngineCodepoints)(text, oldText, newText)
}

function replacedWithin(text: string, [from, to]: Span, { oldText, newText }: PdfTextEdit): string {
  return text.slice(0, from) + spliceIntoEngine(text.slice(from, to), oldText, newText) + text.slice(to)
}
