// Headings get the styles of headings, so that the document can be walked through by them and has a table of contents.

import { groupedBy } from '../../../common'
import type { DocRun, StyleUpsert } from '../../docx'
import { sum, type IrLine, type IrPage, type IrSpan, type IrTextBlock } from '../layout'
import { maxFontSizePt } from './text-measures'
import { halfPoints } from './units'

const MOST_LEVELS = 6
const MOST_LINES = 3
const MOST_LETTERS = 150
/** Against most of the text. */
const LARGER = 1.1
/** Bold lines that follow each other are an address, or a text that is bold as a whole. */
const MOST_IN_A_ROW = 2
const MOST_SHARE = 0.5
/** Against most of the text: bold lines of that size are no address, but the title of the document. */
const OF_TITLE = 1.2
/** A single line in italics may be anything. */
const LEAST_SLANTED = 2
const LEAST_NAMES = 5
const NAMES_SHARE = 0.7
/** A share of all headings: a document that names fewer has others that were made by hand. */
const NAMED_SHARE = 0.5
const LETTER = /\p{L}/u
const TITLE_START = /^\s*[\p{Lu}\p{N}]/u
const SENTENCE_END = /[.;,:]\s*$/
const CLAUSE_END = /[.;,]\s*$/
/** Small capitals are capitals in a smaller size: "T" and "ITLE". */
const CAPITALS = /^\P{Ll}*$/u
const SMALL_CAPITALS = { least: 0.65, most: 0.9 }

interface Look {
  sizeHalfPoints: number
  bold: boolean
  /** All of it. */
  italic: boolean
  font: string
  color: string
}

interface BodyLook {
  size: number
  color: string
}

export interface HeadingPlace {
  /** From 1. */
  level: number
  /** More looks than there are levels: what the style of its level says otherwise stays with its words. */
  hasOwnLook: boolean
}

export interface Headings {
  /** The deepest. */
  levels: number
  places: ReadonlyMap<IrTextBlock, HeadingPlace>
  /** Each has the look of the headings on its level. */
  styles: StyleUpsert[]
}

export function findHeadings(pages: readonly IrPage[]): Headings {
  const texts = pages
    .filter(({ scanned, degraded, canvas }) => !scanned && !degraded && !canvas)
    .flatMap(({ blocks }) => blocks.filter(block => block.kind === 'text'))
    .filter(({ lines, cardId, isCode }) => lines.length > 0 && !isCode && cardId === undefined)
  const body = usualLook(texts)
  const titles = new Set(texts.filter(({ tocEntry }) => tocEntry).map(titleOf))
  const mayBe = texts.map((block, at) => isHeadingLike(block, body, texts[at + 1]) && !texts[at + 1]?.tocEntry)
  const seen = texts.filter((text, at) => {
    const from = mayBe.lastIndexOf(false, at) + 1
    const next = mayBe.indexOf(false, at)
    // Below the names of a court and its parties, which stand in the middle, begins the text.
    const isFirstOfText = at === next - 1 && texts[at - 1]?.align === 'center' && text.align !== 'center'
    const isOfTitle = lookOf(text).bold && maxFontSizePt(text) >= OF_TITLE * body.size
    return mayBe[at] && next >= 0 && (next - from <= MOST_IN_A_ROW || isFirstOfText || isOfTitle)
  })
  const names = looksOfNames(new Set(seen), texts)
  const isFew = (some: readonly IrTextBlock[]): boolean => lengthOf(some) <= MOST_SHARE * lengthOf(texts)
  const headings = new Set([seen.filter(text => !names.has(keyOf(lookOf(text)))), slantedHeadings(texts, body.size)].filter(isFew).flat())
  const large = [...headings].filter(block => maxFontSizePt(block) >= LARGER * body.size)
  const looks = new Set(large.map(block => keyOf(lookOf(block))))
  const found = texts.filter(
    (block, at) =>
      block.headingLevel || headings.has(block) || (!block.tocEntry && titles.has(titleOf(block))) || isLikeOthers(texts, at, looks),
  )
  const named = texts.filter(({ headingLevel }) => headingLevel)
  if (named.length > 0 && named.length >= NAMED_SHARE * found.length && isFew(named)) return namedHeadings(named)
  const levels = usualLooks(found.map(lookOf))
  return {
    levels: levels.length,
    places: new Map(
      found.flatMap(block => {
        const place = placeOf(lookOf(block), levels)
        return place ? [[block, { ...place, hasOwnLook: place.hasOwnLook || hasSmallCapitals(block) }] as const] : []
      }),
    ),
    styles: levels.map((look, at) => styleOf(look, at + 1)),
  }
}

/** A style has bold or slanted letters where all of its headings have them, since words cannot take them back. */
function namedHeadings(headings: readonly IrTextBlock[]): Headings {
  const places = new Map<IrTextBlock, HeadingPlace>()
  const styles = [...groupedBy(headings, ({ headingLevel }) => headingLevel)].map(([level, alike]) => {
    const looks = alike.map(lookOf)
    const [usual] = usualLooks(looks, 1)
    const look = { ...usual!, bold: looks.every(({ bold }) => bold), italic: looks.every(({ italic }) => italic) }
    for (const [at, heading] of alike.entries()) places.set(heading, { level: level!, hasOwnLook: keyOf(looks[at]!) !== keyOf(look) })
    return styleOf(look, level!)
  })
  return { places, styles, levels: Math.max(...[...places.values()].map(({ level }) => level)) }
}

export function headingStyleId(level: number): string {
  return `Heading${level}`
}

/** What the style says is not said again, so that a change of the style reaches all its headings. */
export function headingRuns(runs: readonly DocRun[], { hasOwnLook }: HeadingPlace): DocRun[] {
  if (hasOwnLook) return runs.map(run => ({ ...run, color: run.color ?? '000000' }))
  const isSlanted = runs.every(({ italic, text }) => italic || text.trim() === '')
  return runs.map(({ bold: _bold, sizeHalfPoints: _size, fontAscii: _font, color: _color, italic, ...run }) => ({
    ...run,
    ...(italic && !isSlanted && { italic }),
  }))
}

/** Those that most headings have, as many as there are levels, from the largest. */
function usualLooks(all: readonly Look[], most = MOST_LEVELS): Look[] {
  const alike = [...groupedBy(all, keyOf).values()].toSorted((a, b) => b.length - a.length).slice(0, most)
  return alike
    .map(([look]) => look!)
    .toSorted(
      (one, other) =>
        other.sizeHalfPoints - one.sizeHalfPoints || Number(other.bold) - Number(one.bold) || Number(one.italic) - Number(other.italic),
    )
}

/** Words can have another size and colour than their style, but not take its bold letters back. */
function placeOf(look: Look, looks: readonly Look[]): HeadingPlace | undefined {
  const own = looks.findIndex(other => keyOf(other) === keyOf(look))
  if (own >= 0) return { level: own + 1, hasOwnLook: false }
  const distance = (other: Look): number => Math.abs(other.sizeHalfPoints - look.sizeHalfPoints)
  const alike = looks
    .filter(({ bold, italic }) => bold === look.bold && italic === look.italic)
    .toSorted((a, b) => distance(a) - distance(b))
  return alike[0] && { level: looks.indexOf(alike[0]) + 1, hasOwnLook: true }
}

function styleOf({ sizeHalfPoints, bold, italic, font, color }: Look, level: number): StyleUpsert {
  return {
    styleId: headingStyleId(level),
    name: `heading ${level}`,
    type: 'paragraph',
    kestroMerge: { rPr: { sizeHalfPoints, bold, italic, color, ...(font && { font }) }, pPr: { spaceBeforeTwips: 0, spaceAfterTwips: 0 } },
  }
}

function lengthOf(texts: readonly IrTextBlock[]): number {
  return sum(texts.flatMap(({ lines }) => lines.map(line => wordsOf(line).length)))
}

/** By letters. */
function usualLook(texts: readonly IrTextBlock[]): BodyLook {
  const spans = texts.flatMap(({ lines }) => lines.flatMap(line => line.spans))
  return { size: mostOf(spans, ({ fontSize }) => halfPoints(fontSize) / 2) ?? 0, color: mostOf(spans, ({ color }) => color) ?? '' }
}

function mostOf<Value>(spans: readonly IrSpan[], valueOf: (span: IrSpan) => Value): Value | undefined {
  const lengths = new Map<Value, number>()
  for (const span of spans) lengths.set(valueOf(span), (lengths.get(valueOf(span)) ?? 0) + span.text.length)
  return [...lengths].toSorted((a, b) => b[1] - a[1])[0]?.[0]
}

/** As the contents have it too, whatever separates its number there. */
function titleOf({ lines, list }: IrTextBlock): string {
  return ((list?.marker ?? '') + lines.map(wordsOf).join('')).replaceAll(/\s/g, '')
}

/** Large letters that other headings have tell one too, whatever sign ends it. */
function isLikeOthers(texts: readonly IrTextBlock[], at: number, looks: ReadonlySet<string>): boolean {
  const [above, text, below] = [texts[at - 1], texts[at]!, texts[at + 1]]
  const look = keyOf(lookOf(text))
  const isAlone = [above, below].every(other => !other || keyOf(lookOf(other)) !== look)
  return looks.has(look) && mayBeTitle(text) && isAlone && below !== undefined && !below.tocEntry
}

/** Short, and in one look. */
function mayBeTitle(block: IrTextBlock): boolean {
  const { lines, tocEntry, dir, list } = block
  const text = lines.map(wordsOf).join(' ')
  if (tocEntry || list?.kind === 'bullet' || dir === 'rtl' || lines.length > MOST_LINES || text.length > MOST_LETTERS || !LETTER.test(text))
    return false
  const look = lookOf(block)
  return visibleSpans(block).every(span => hasLook(span, look))
}

/** Larger or bolder than the text below, or in a colour of its own. */
function isHeadingLike(block: IrTextBlock, body: BodyLook, below?: IrTextBlock): boolean {
  const { lines, list } = block
  const text = (list?.marker ?? '') + lines.map(wordsOf).join(' ')
  const look = lookOf(block)
  const size = maxFontSizePt(block)
  const isColoured = look.color !== body.color && TITLE_START.test(text) && below !== undefined && isLongOrItem(below)
  const isTitle = size >= LARGER * body.size ? look.bold || !CLAUSE_END.test(text) : (look.bold || isColoured) && !SENTENCE_END.test(text)
  return isTitle && size >= body.size * 0.98 && mayBeTitle(block)
}

function isLongOrItem({ lines, list }: IrTextBlock): boolean {
  return list !== undefined || lines.length > 1
}

/** The looks of names above their addresses, and of whatever else has only short lines below it. */
function looksOfNames(seen: ReadonlySet<IrTextBlock>, texts: readonly IrTextBlock[]): Set<string> {
  const counts = new Map<string, { all: number; names: number }>()
  for (const [at, text] of texts.entries()) {
    if (!seen.has(text)) continue
    const count = counts.get(keyOf(lookOf(text))) ?? { all: 0, names: 0 }
    const below = texts[at + 1]
    count.all++
    const isOverLine = below?.lines.length === 1 && !below.list && !seen.has(below) && !SENTENCE_END.test(wordsOf(below.lines[0]!))
    if (isOverLine) count.names++
    counts.set(keyOf(lookOf(text)), count)
  }
  return new Set([...counts].flatMap(([look, { all, names }]) => (names >= LEAST_NAMES && names >= NAMES_SHARE * all ? look : [])))
}

/** Judgments set the headings within their chapters in italics, as large as the text below them. */
function slantedHeadings(texts: readonly IrTextBlock[], bodySize: number): IrTextBlock[] {
  const found = texts.filter((block, at) => {
    const { lines, tocEntry, dir, list, align } = block
    const next = texts[at + 1]
    if (!next || tocEntry || list || dir === 'rtl' || lines.length > 1 || align === 'center' || align === 'right') return false
    const text = wordsOf(lines[0]!)
    const isTitle = LETTER.test(text) && text.length <= MOST_LETTERS && !SENTENCE_END.test(text)
    const look = lookOf(block)
    const isOverText = isLongOrItem(next) && !lookOf(next).italic
    return (
      isTitle &&
      look.italic &&
      visibleSpans(block).every(span => hasLook(span, look)) &&
      maxFontSizePt(block) >= bodySize * 0.98 &&
      isOverText
    )
  })
  return found.length < LEAST_SLANTED ? [] : found
}

function visibleSpans({ lines }: IrTextBlock): IrSpan[] {
  return lines.flatMap(line => line.spans).filter(({ text }) => text.trim() !== '')
}

function wordsOf({ spans }: IrLine): string {
  return spans.map(({ text }) => text).join('')
}

function lookOf(block: IrTextBlock): Look {
  const spans = visibleSpans(block)
  const look = lookOfSpan(spans[0] ?? block.lines[0]!.spans[0]!)
  // A heading may name a case in italics.
  return { ...look, italic: spans.length > 0 && spans.every(span => span.italic) }
}

function lookOfSpan({ fontSize, bold, italic, fontFamily, color }: IrSpan): Look {
  return { sizeHalfPoints: halfPoints(fontSize), bold, italic, font: fontFamily, color }
}

/** Words in italics belong to it. */
function hasLook(span: IrSpan, look: Look): boolean {
  const own = { ...lookOfSpan(span), italic: look.italic }
  if (isSmallCapitals(span, look)) own.sizeHalfPoints = look.sizeHalfPoints
  return keyOf(own) === keyOf(look) && !span.underline && span.noteRef === undefined
}

function hasSmallCapitals(block: IrTextBlock): boolean {
  const look = lookOf(block)
  return visibleSpans(block).some(span => isSmallCapitals(span, look))
}

function isSmallCapitals({ text, fontSize }: IrSpan, { sizeHalfPoints }: Look): boolean {
  const ratio = (2 * fontSize) / sizeHalfPoints
  return ratio >= SMALL_CAPITALS.least && ratio <= SMALL_CAPITALS.most && CAPITALS.test(text)
}

function keyOf({ sizeHalfPoints, bold, italic, font, color }: Look): string {
  return [sizeHalfPoints, bold, italic, font, color].join()
}
