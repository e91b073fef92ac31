// Objects whose letters do not change stay on the page as they are and only move, so that a changed word leaves its neighbours alone.

import type { PdfTextEdit } from '../channels'
import { styledBeyondColor, type CharStyles, type RgbColor } from './char-styles'
import { commonEnds, commonTail, commonWords, countLetters, foldMap, indexOfUnits } from './fold-text'
import type { LetterSources } from './letter-sources'
import type { PageTextObject } from './text-objects'

/** Where an object's letters stand on the page. */
export interface TextPlace {
  /** The place of the first letter. */
  x: number
  y: number
  width: number
  /** How far it is raised above the other letters of its line. */
  rise: number
}

/** An object that stays, and the characters of the new text that it stands for. */
export interface KeepEntry {
  src: PageTextObject
  place: TextPlace
  startK: number
  endK: number
  /** The colour of the letters; their own when not given. */
  color?: RgbColor
  /** From its start to that of the object that followed it in its line. */
  toNext?: number
  /** The text began with it. */
  isFirst: boolean
  /** Between it and the object before it in its line. */
  gapBefore?: number
}

/** Where two objects of a line have the same baseline. */
const SAME_BASELINE_PT = 0.5

interface KeepPlanInput {
  /** In reading order, with the places of those that are known. */
  drawn: readonly { object: PageTextObject; place: TextPlace | undefined }[]
  plannedText: string
  styles: CharStyles | undefined
  sources: LetterSources
  edit: PdfTextEdit
  /** The page draws the blanks between words by themselves: they go with the words between two changes, which are drawn anew. */
  hasOwnBlanks: boolean
}

export function buildKeepPlan({ drawn, plannedText, styles, sources, edit, hasOwnBlanks }: KeepPlanInput): KeepEntry[] {
  const folded = drawn.map(({ object }) => foldMap(object.text).units)
  const old = folded.flat()
  const next = foldMap(plannedText)
  const { head, tail } = commonWords(drawn.map(({ object }) => object.text).join(''), plannedText) ?? unchangedEnds(old, next.units, edit)
  const shift = old.length - next.units.length
  const kept: KeepEntry[] = []
  let start = 0
  for (const [at, { object, place }] of drawn.entries()) {
    const [from, to] = [start, start + folded[at]!.length]
    start = to
    const isInHead = to <= head
    const isAtEnd = isInHead || from >= old.length - tail
    if (!place || from === to || (!isAtEnd && hasOwnBlanks)) continue
    const [first, last] = isInHead ? [from, to - 1] : [from - shift, to - 1 - shift]
    const [startK, endK] = isAtEnd ? [next.idx[first]!, next.end[last]!] : placeAmongChanges(object, plannedText, sources)
    const text = plannedText.slice(startK, endK)
    if (startK < (kept.at(-1)?.endK ?? 0) || startK >= endK || text.includes('\n')) continue
    // Its own blanks would part a word that has grown.
    const isGrown = /\s$/.test(object.text) ? /^\S/.test(plannedText.slice(endK)) : false
    if (isGrown || (/^\s/.test(object.text) && /\S$/.test(plannedText.slice(0, startK)))) continue
    if (sources.slice(startK, endK).some(source => source !== undefined && source.font !== object.font)) continue
    const color = colorOfAll(styles?.slice(startK, endK), edit.newColor)
    if (color === 'mixed') continue
    const [before, after] = [drawn[at - 1]?.place, drawn[at + 1]?.place]
    kept.push({
      src: object,
      place,
      startK,
      endK,
      isFirst: at === 0 && !edit.origin,
      ...(color && { color }),
      ...(after && isInLine(place, after) && { toNext: after.x - place.x }),
      ...(before && isInLine(before, place) && { gapBefore: place.x - before.x - before.width }),
    })
  }
  return kept
}

/** Of an object that says what it said, between words that have changed; else empty. */
function placeAmongChanges(object: PageTextObject, text: string, sources: LetterSources): [startK: number, endK: number] {
  const from = sources.indexOf(object)
  const words = from < 0 ? '' : text.slice(from, sources.lastIndexOf(object) + 1)
  const [before, now] = [object.text, words].map(said => foldMap(said.trim(), true).units.join(''))
  const start = from + words.length - words.trimStart().length
  return before === now ? [start, start + words.trim().length] : [0, 0]
}

/** Whether the other one follows on the same baseline. */
function isInLine(place: TextPlace, next: TextPlace): boolean {
  return Math.abs(next.y - next.rise - (place.y - place.rise)) < SAME_BASELINE_PT && next.x > place.x
}

/** What both begin and end with, less the letters beside a blank that came or went: they are drawn anew, since they move apart. */
function unchangedEnds(old: readonly string[], next: readonly string[], edit: PdfTextEdit): { head: number; tail: number } {
  const { head } = commonEnds(old, next)
  const clamp = wsEditClamp(edit.oldText, edit.newText)
  const seen = foldMap(edit.oldText).units
  const offset = clamp ? (seen.length === old.length ? 0 : indexOfUnits(old, seen)) : -1
  const isClamped = clamp !== undefined && offset >= 0
  const headMax = isClamped ? Math.max(0, offset + clamp.headNS) : Infinity
  const tailMax = isClamped ? Math.max(0, old.length - offset - seen.length + clamp.tailNS) : Infinity
  const clampedHead = Math.min(head, headMax)
  const tail = commonTail(old.slice(clampedHead), next.slice(clampedHead))
  return { head: clampedHead, tail: Math.min(tail, tailMax) }
}

/** How many letters stay before and behind a blank that came or went; nothing where letters change. */
function wsEditClamp(oldText: string, newText: string): { headNS: number; tailNS: number } | undefined {
  const [old, next] = [foldMap(oldText, true).units, foldMap(newText, true).units]
  const { head, tail } = commonEnds(old, next)
  const windows = [old, next].map(units => units.slice(head, units.length - tail)).filter(units => units.length > 0)
  if (windows.length === 0 || windows.some(units => countLetters(units) > 0)) return undefined
  return { headNS: countLetters(old.slice(0, head)) - 1, tailNS: countLetters(old.slice(old.length - tail)) - 1 }
}

/** The one colour that all characters get, if any. An object cannot stay when they differ in more. */
function colorOfAll(styles: CharStyles | undefined, newColor: RgbColor | undefined): RgbColor | undefined | 'mixed' {
  if (newColor) return newColor
  const color = styles?.[0]?.color
  const isMixed = styles?.some(style => (style && styledBeyondColor(style)) || style?.color?.join() !== color?.join())
  return isMixed ? 'mixed' : color
}
