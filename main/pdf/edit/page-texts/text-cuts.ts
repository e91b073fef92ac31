// Where a page's texts are parted before they change: around the changed words, so that all others keep their letters to the last detail and
// only move; and before the cells of a row that the page draws as one text, or one that is set in by many blanks.

import { fontSizeOf, objectMatrix, withAlloc } from '../../pdfium'
import type { PdfTextEdit } from '../channels'
import { seenMarks, visitPages, type OpenDocument, type SeenMark } from '../page-content'
import { BLANK, UNSPACED, commonEnds, commonWords, foldMap, withHyphens, type FoldedText } from './fold-text'
import { matchEdit, type TextMatch } from './match-edit'
import { withPageTexts, type PageTexts } from './page-texts'
import { doublesOf, textOf, type PageTextObject } from './text-objects'

export interface PageCuts {
  pageIndex: number
  marks: readonly SeenMark[]
  cuts: readonly TextCut[]
}

export interface TextCut {
  /** Its place among the marks. */
  mark: number
  /** As they are read: a sign may stand for several, and one blank for many. */
  letters: readonly string[]
  /** The numbers of letters that begin a part; blanks are not counted. */
  starts: readonly number[]
}

interface Letter {
  text: string
  x: number
  y: number
  right: number
}

/** Of the letters' size: no two words of a sentence are so far apart. */
const WIDE_GAP = 1.2
const SAME_PLACE_PT = 0.001
const WORD_BY_ITSELF = new RegExp(`[${UNSPACED}]`, 'u')

export function textCuts(document: OpenDocument, edits: readonly PdfTextEdit[]): PageCuts[] {
  const found: PageCuts[] = []
  visitPages(
    document,
    edits.filter(({ translate }) => !translate),
    {
      unreadable: () => {},
      visit: (page, onPage) =>
        withPageTexts(page, texts => {
          const starts = new Map<PageTextObject, Set<number>>()
          for (const edit of onPage) {
            const match = matchEdit(texts.objects, edit)
            if (!('reason' in match)) addStarts(texts, edit, match, starts)
          }
          if (starts.size === 0) return
          const seen = seenMarks(page.pdfium, page.page)
          const cuts = [...starts].flatMap(([object, own]) => {
            const letters = lettersOf(texts, object).map(({ text }) => text)
            const inOrder = [...own].toSorted((one, other) => one - other)
            return [object, ...doublesOf(object, texts.objects)].map(({ obj }): TextCut => {
              const mark = seen.findIndex(({ object: known }) => known === obj)
              return { mark, letters, starts: inOrder }
            })
          })
          found.push({ pageIndex: page.pageIndex, marks: seen, cuts })
        }),
    },
  )
  return found
}

function addStarts(texts: PageTexts, edit: PdfTextEdit, match: TextMatch, starts: Map<PageTextObject, Set<number>>): void {
  // Those of a stretched line move apart.
  const isStretched = edit.lineWidths?.some(width => width > 0)
  const words = hasNewLooks(edit) ? [] : (isStretched ? wordStarts : changedWords)(textOf(match.matches), match.newText)
  let first = 0
  for (const object of match.matches) {
    const letters = lettersOf(texts, object).filter(({ text }) => !BLANK.test(text))
    const units = letters.map(({ text }) => foldMap(text).units.length)
    const own = new Set(cellsIn(texts, object, letters))
    let place = first
    for (const [at, count] of units.entries()) {
      if (at > 0 && words.includes(place)) own.add(at)
      place += count
    }
    first = place
    if (own.size > 0) starts.set(object, own)
  }
}

function hasNewLooks({ newFontSize, newColor, newFont, newBold, newItalic }: PdfTextEdit): boolean {
  return [newFontSize, newColor, newFont, newBold, newItalic].some(looks => looks !== undefined)
}

/** Where the first of them begins and the last one ends, in folded letters. */
function changedWords(old: string, next: string): number[] {
  const [before, after] = [foldMap(old), foldMap(next)]
  const ends = commonWords(old, next) ?? commonEnds(before.units, after.units)
  const [length, newLength] = [before.units.length, after.units.length]
  let { head, tail } = ends
  while (head > 0 && !(isWordStart(before, old, head) && isWordStart(after, next, head))) head--
  while (tail > 0 && !(isWordStart(before, old, length - tail) && isWordStart(after, next, newLength - tail))) tail--
  return [head, length - tail]
}

function wordStarts(text: string): number[] {
  const folded = foldMap(text)
  return [...folded.units.keys()].filter(at => isWordStart(folded, text, at))
}

function isWordStart({ units, idx, end }: FoldedText, text: string, at: number): boolean {
  if (at === 0 || at === units.length) return true
  return /\s/.test(text.slice(end[at - 1], idx[at])) || [at - 1, at].some(unit => WORD_BY_ITSELF.test(units[unit]!))
}

/** Whatever begins behind a wide gap, which may be that before the whole text. */
function cellsIn({ page: { pdfium } }: PageTexts, { obj }: PageTextObject, letters: readonly Letter[]): number[] {
  const matrix = objectMatrix(pdfium, obj)
  if (!matrix) return []
  const wide = WIDE_GAP * fontSizeOf(pdfium, obj) * Math.abs(matrix.d)
  return [...letters.keys()].filter(at => {
    const { x, y } = letters[at]!
    return at === 0 ? Math.hypot(x - matrix.e, y - matrix.f) > wide : x - letters[at - 1]!.right > wide
  })
}

function lettersOf({ page: { pdfium }, textPage, letters }: PageTexts, { obj }: PageTextObject): Letter[] {
  const found: Letter[] = []
  withAlloc(pdfium, 16, place => {
    for (const at of letters.byObject.get(obj) ?? []) {
      const text = withHyphens(String.fromCodePoint(pdfium.FPDFText_GetUnicode(textPage, at) >>> 0))
      const hasBox = pdfium.FPDFText_GetLooseCharBox(textPage, at, place)
      const right = hasBox ? pdfium.memory.HEAPF32[(place >> 2) + 2]! : -Infinity
      pdfium.FPDFText_GetCharOrigin(textPage, at, place, place + 8)
      const [x, y] = pdfium.memory.HEAPF64.subarray(place >> 3, (place >> 3) + 2) as unknown as [number, number]
      const last = found.at(-1)
      // The letters of a ligature.
      if (last && Math.hypot(last.x - x, last.y - y) < SAME_PLACE_PT) last.text += text
      else found.push({ text, x, y, right })
    }
  })
  return found
}
