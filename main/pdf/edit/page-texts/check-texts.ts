// Whether text edits can be applied, asked before a save; and whether their words are in the result, asked after it.

import { fillColor, fontSizeOf, objectMatrix } from '../../pdfium'
import type { PdfTextEdit, PdfTextEditCheck } from '../channels'
import { visitPages, type EditedPage, type OpenDocument, type PdfVerifyFailure } from '../page-content'
import { matchCharColors, type RgbColor } from './char-styles'
import { norm } from './fold-text'
import { lookalikeFace } from './fonts'
import { matchEdit } from './match-edit'
import { withPageTexts, type PageTexts } from './page-texts'
import { CANNOT_MOVE } from './replace-texts'
import { matchBounds, readingOrder, textOf, type PageTextObject } from './text-objects'

const SHOWN_LETTERS = 20

const FROM_RIGHT = /[\p{Script=Arabic}\p{Script=Hebrew}\p{Script=Syriac}\p{Script=Thaana}]/u

export function checkTextEdits(document: OpenDocument, edits: readonly PdfTextEdit[]): PdfTextEditCheck[] {
  // Keyed by the edit object itself, since edits are visited page by page while the answers must
  // stand in the order of `edits`.
  const checks = new Map<PdfTextEdit, PdfTextEditCheck>()
  visitPages(document, edits, {
    missing: edit => checks.set(edit, { reason: 'page does not exist' }),
    unreadable: (onPage, reason) => onPage.forEach(edit => checks.set(edit, { reason })),
    visit: (page, onPage) => withPageTexts(page, texts => onPage.forEach(edit => checks.set(edit, checkEdit(texts, edit)))),
  })
  return edits.map(edit => checks.get(edit)!)
}

function checkEdit({ page, objects }: PageTexts, edit: PdfTextEdit): PdfTextEditCheck {
  const match = matchEdit(objects, edit)
  if ('reason' in match) return match
  if (edit.translate && !match.whole) return { reason: CANNOT_MOVE }
  const { x0, y0, x1, y1 } = matchBounds(match.matches)
  // Whether the matched objects hold the old text and nothing more. Blanks do not count, as `norm`
  // drops them.
  const isWhole = norm(textOf(match.matches)) === norm(edit.oldText)
  const [left, , right] = edit.rect
  // Colours are matched along the text as it is read, and the first piece in this order also gives
  // the base colour and the looks.
  const inOrder = readingOrder(match.matches)
  const drawn = inOrder.map(({ obj, text }) => {
    const color = fillColor(page.pdfium, obj)
    return { text, color: color && ([color.red, color.green, color.blue] as RgbColor) }
  })
  // The runs count characters of `oldText`. They stay empty when the text has fewer than two
  // colours; `baseColor` then tells it all.
  const colorRuns = isWhole ? runsOf(matchCharColors(drawn, edit.oldText) ?? []) : []
  const baseColor = drawn[0]?.color
  const [first] = inOrder
  return {
    reason: null,
    bounds: isWhole ? [x0, y0, x1, y1] : [left, y0, right, y1],
    ...(colorRuns.length > 0 && { colorRuns }),
    ...(baseColor && { baseColor }),
    ...(first && { looks: looksOf(page, first) }),
  }
}

function looksOf({ pdfium }: EditedPage, { obj, font }: PageTextObject): PdfTextEditCheck['looks'] {
  const { c, d } = objectMatrix(pdfium, obj) ?? { c: 0, d: 1 }
  // The matrix scales the font size by the length of its upright column: size 1 with c 0 and d 12
  // shows as 12 points, and so does c -12 with d 0 in turned text.
  return { ...lookalikeFace(pdfium, font), sizePt: fontSizeOf(pdfium, obj) * Math.hypot(c, d) }
}

function runsOf(colors: readonly (RgbColor | undefined)[]): NonNullable<PdfTextEditCheck['colorRuns']> {
  const runs: NonNullable<PdfTextEditCheck['colorRuns']> = []
  for (const [at, color] of colors.entries()) {
    const last = runs.at(-1)
    // `end` is exclusive, so a run grows only when it ends right here in the same colour. Red,
    // red, none, red gives 0 to 2 and 3 to 4.
    if (color && last?.end === at && last.color.join() === color.join()) last.end++
    else if (color) runs.push({ start: at, end: at + 1, color })
  }
  return runs
}

/** Looks for each line by itself, in the order of drawing and in that of reading. */
export function verifyTexts(document: OpenDocument, texts: readonly { pageIndex: number; text: string }[]): PdfVerifyFailure[] {
  const failures: PdfVerifyFailure[] = []
  const fail = (items: readonly { pageIndex: number }[], reason: string): void =>
    void failures.push(...items.map(({ pageIndex }) => ({ pageIndex, reason })))
  visitPages(document, texts, {
    missing: item => fail([item], 'page missing from saved output'),
    unreadable: items => fail(items, 'page unreadable in saved output'),
    visit: (page, items) =>
      withPageTexts(page, ({ objects }) => {
        const readings = [objects, readingOrder(objects)].map(order => canonical(textOf(order)))
        for (const item of items) {
          const lines = item.text.split('\n').map(canonical)
          // An empty line is found in every reading, so blank lines do not fail. Only the first
          // missing line of an item is reported.
          const missing = lines.find(line => !readings.some(reading => reading.includes(line) || hasPieces(reading, line)))
          if (missing !== undefined) fail([item], `replacement text missing from saved output ("${missing.slice(0, SHOWN_LETTERS)}")`)
        }
      }),
  })
  return failures
}

/** In a line with letters that run from the right, PDFium hands over the pieces of every text in an order of its own. */
function hasPieces(reading: string, line: string): boolean {
  if (!FROM_RIGHT.test(reading)) return false
  const wanted = sortedLetters(line)
  // Slides a window as long as the line over the reading and takes any order of the same letters:
  // "abc" is found in "xcaby" at 1. Sorting is costly, so windows whose first unit is not in the
  // line are passed over.
  for (let at = 0; at + line.length <= reading.length; at++) {
    if (line.includes(reading[at]!) && sortedLetters(reading.slice(at, at + line.length)) === wanted) return true
  }
  return false
}

function sortedLetters(text: string): string {
  // `Array.from` splits by code points, which keeps surrogate pairs together.
  return Array.from(text).sort().join('')
}

function canonical(text: string): string {
  // Composes first, so that a letter with a separate accent equals the single sign for both.
  // `norm` then drops blanks, which lets a line match across breaks between objects.
  return norm(text.normalize('NFC'))
}
