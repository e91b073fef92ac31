// Texts that are printed on pages, retyped, moved and deleted.

import { groupedBy } from '../../../../common'
import type { Rect } from '../../layout/measures'
import { objectBounds, objectMatrix, withUtf16 } from '../../pdfium'
import type { PdfPoint, PdfRefusal, PdfTextEdit, PdfTextEditSkip } from '../channels'
import {
  forgetWords,
  rectOf,
  refusalOf,
  removeObjects,
  transformObject,
  visitPages,
  type EditedPage,
  type OpenDocument,
} from '../page-content'
import { editStyleRuns } from './char-styles'
import { BLANK, withPlainBlanks } from './fold-text'
import type { PageFonts } from './fonts'
import { drawnBy, matchEdit, type TextMatch } from './match-edit'
import { refuseShapedText } from './new-text'
import { letterSources, ownColors } from './letter-sources'
import { withPageTexts, type PageTexts } from './page-texts'
import { rebuildRun } from './rebuild-run'
import { hasLetters } from './run-fonts'
import { isSameSize, matchBounds, readingOrder, type PageTextObject } from './text-objects'

/**
 * `skipped` and `left` grow together, so the same index in both means the same edit.
 */
interface ReplacedTexts {
  applied: PdfTextEdit[]
  skipped: PdfTextEditSkip[]
  /** Those that were skipped, as they were asked for. */
  left: PdfTextEdit[]
}

export function replaceTexts(document: OpenDocument, fonts: PageFonts, edits: readonly PdfTextEdit[]): ReplacedTexts {
  const applied: PdfTextEdit[] = []
  const skipped: PdfTextEditSkip[] = []
  const left: PdfTextEdit[] = []
  // The empty list lets planEdits hand a refusal straight back to flatMap, where it adds no plan.
  const skip = (edit: PdfTextEdit, refusal: PdfRefusal): [] => {
    const { pageIndex, oldText } = edit
    skipped.push({ pageIndex, oldText, ...refusal })
    left.push(edit)
    return []
  }
  visitPages(document, edits, {
    missing: edit => skip(edit, { reason: 'page does not exist' }),
    visit(page, onPage) {
      withPageTexts(page, texts => {
        // The last of the page's objects first, so that none of the others moves before its turn.
        const planned = planEdits(texts.objects, onPage, skip).toSorted((a, b) => b.match.matches[0]!.index - a.match.matches[0]!.index)
        for (const { edit, match } of planned) {
          // An edit that throws is skipped by itself, and the page's others still get their turn.
          try {
            applyEdit(texts, fonts, edit, match)
            applied.push(edit)
          } catch (error) {
            skip(edit, refusalOf(error))
          }
        }
      })
    },
  })
  return { applied, skipped, left }
}

/**
 * In points. Smaller differences pass for none, both when shiftWords joins words and when it drops
 * moves.
 */
const HARDLY_PT = 0.01

interface PlannedEdit {
  edit: PdfTextEdit
  match: TextMatch
}

/** An object takes part in one edit. */
function planEdits(
  objects: readonly PageTextObject[],
  edits: readonly PdfTextEdit[],
  skip: (edit: PdfTextEdit, refusal: PdfRefusal) => [],
): PlannedEdit[] {
  // The first edit to match an object has it: a later one that matches even one of the same
  // objects is skipped as a whole.
  const claimed = new Set<PageTextObject>()
  const planned = edits.flatMap(edit => {
    const match = matchEdit(objects, edit)
    if ('reason' in match) return skip(edit, match)
    if (match.matches.some(object => claimed.has(object))) return skip(edit, { reason: 'overlaps another pending text edit' })
    for (const object of match.matches) claimed.add(object)
    return { edit, match }
  })
  // This is a second pass, since a blank may turn out to be what another edit has matched. A blank
  // that two edits could take goes to the first of them, so that it is not moved or removed twice.
  for (const plan of planned) {
    const blanks = plan.match.blanks.filter(blank => !claimed.has(blank))
    for (const blank of blanks) claimed.add(blank)
    plan.match = { ...plan.match, blanks }
  }
  // The lines of one paragraph go to letterSources together. An edit without a paragraph is its
  // own key and so stays alone, and edits that only move their text need no sources.
  const texts = groupedBy(
    planned.filter(({ edit }) => !edit.translate),
    plan => plan.edit.paragraph ?? plan,
  )
  for (const lines of texts.values()) {
    const sources = letterSources(
      lines.map(({ edit: { oldText }, match: { matches, newText } }) => ({ matches: readingOrder(matches), oldText, newText })),
    )
    for (const [line, plan] of lines.entries()) plan.match = { ...plan.match, sources: sources[line]! }
  }
  return planned
}

export const CANNOT_MOVE = 'the text block cannot be moved as one unit'

function applyEdit(texts: PageTexts, fonts: PageFonts, edit: PdfTextEdit, match: TextMatch): void {
  const { page } = texts
  const { newText, whole } = match
  const all = [...drawnBy(match), ...match.blanks.map(({ obj }) => obj)]
  if (edit.translate) {
    // Checked before the first object moves: objects that draw more than the old text would drag
    // the rest along.
    if (!whole) throw new Error(CANNOT_MOVE)
    for (const obj of all) transformObject(page, obj, 1, 0, 0, 1, ...edit.translate)
    page.changed?.shiftLine(page.pageIndex, rectOf(edit.rect), edit.translate)
    return
  }
  // When only a part of an object's text goes, matchEdit leaves the rest in `newText`, so objects
  // are removed here just when they have nothing else to draw.
  if (BLANK.test(newText)) {
    removeObjects(page, all)
    return
  }
  refuseShapedText(newText)
  const oldEnd = matchBounds(match.matches).x1
  // Read before drawText, which may move these objects: shiftWords needs both places to tell how
  // far each has gone.
  const before = readingOrder(match.matches).map(object => ({ object, at: placeOf(page, object) }))
  const drawn = drawText(texts, fonts, edit, match)
  if (edit.shift) for (const obj of drawn) transformObject(page, obj, 1, 0, 0, 1, ...edit.shift)
  if (edit.keeps && whole) {
    // Growth to the right is taken back, wholly or by half: when the end went from 200 to 212,
    // everything moves by -12 to keep the end, or else by -6 to keep the middle.
    const boxes = drawn.flatMap(obj => objectBounds(page.pdfium, obj) ?? [])
    const grown = boxes.length > 0 ? Math.max(...boxes.map(({ x1 }) => x1)) - oldEnd : 0
    for (const obj of drawn) transformObject(page, obj, 1, 0, 0, 1, edit.keeps === 'end' ? -grown : -grown / 2, 0)
  }
  shiftWords(
    page,
    rectOf(edit.rect),
    before.filter(({ object }) => drawn.includes(object.obj)),
  )
  if (edit.shift) page.changed?.shiftLine(page.pageIndex, rectOf(edit.rect), edit.shift)
}

interface OldPlace {
  object: PageTextObject
  at: PdfPoint
}

function placeOf({ pdfium }: EditedPage, { obj }: PageTextObject): PdfPoint {
  const { e, f } = objectMatrix(pdfium, obj)!
  return [e, f]
}

/** Words that have made room for others take what underlines them along, and their links. */
function shiftWords(page: EditedPage, { y0, y1 }: Rect, words: readonly OldPlace[]): void {
  // Neighbours that have gone equally far become one stretch, so that the gap between them is
  // covered too: words at 10 to 40 and 44 to 80, both moved by 6, give 10 to 80. The words must
  // come in reading order, and their bounds are those from before the move.
  const moves: { x0: number; x1: number; by: PdfPoint }[] = []
  for (const { object, at } of words) {
    const now = placeOf(page, object)
    const by: PdfPoint = [now[0] - at[0], now[1] - at[1]]
    const last = moves.at(-1)
    const isSame = last && by.every((way, axis) => Math.abs(way - last.by[axis]!) < HARDLY_PT)
    const { x0, x1 } = object.bounds
    if (isSame) last.x1 = x1
    else moves.push({ x0, x1, by })
  }
  for (const { x0, x1, by } of moves) {
    if (by.some(way => Math.abs(way) > HARDLY_PT)) page.changed?.shiftLine(page.pageIndex, { x0, y0, x1, y1 }, by, true)
  }
}

/** A part of an object stays where it is. */
const IN_ITS_LINE = { origin: undefined, lineLeading: undefined, lineXOffsets: undefined, lineWidths: undefined }

/** Answers the objects that draw it from now on. */
function drawText(texts: PageTexts, fonts: PageFonts, edit: PdfTextEdit, match: TextMatch): readonly number[] {
  const { pdfium } = texts.page
  const { matches, newText, whole } = match
  if (canReuseFont(texts, edit, match)) {
    const { obj } = matches[0]!
    forgetWords(texts.page, obj)
    if (!withUtf16(pdfium, withPlainBlanks(newText), words => pdfium.FPDFText_SetText(obj, words)))
      throw new Error('FPDFText_SetText failed')
    return [obj]
  }
  // An edit's origin and line measures belong to the old text, not to an object that draws more.
  // Without them, matrixOf starts at the object's own place.
  return rebuildRun(texts, fonts, whole ? edit : { ...edit, ...IN_ITS_LINE }, match)
}

/** One object that keeps its looks can take the new text as it is. */
function canReuseFont({ page, letters }: PageTexts, edit: PdfTextEdit, match: TextMatch): boolean {
  const { matches, newText, sources = [] } = match
  const { newFontSize, newColor, newFont, newBold, newItalic, lineXOffsets, lineWidths } = edit
  // `false` for bold or italic asks for nothing new and has to become undefined, or it would count
  // as a new look.
  const hasNewLooks = [newFontSize, newColor, newFont, newBold || undefined, newItalic || undefined, lineXOffsets, lineWidths].some(
    looks => looks !== undefined,
  )
  const [{ font }] = matches as [PageTextObject]
  // A blank needs proof: it is accepted only when this font has drawn one on the page, since
  // embedded fonts often come without.
  const known = letters.ofFont.get(font)
  return (
    drawnBy(match).length === 1 &&
    !hasNewLooks &&
    sources.every(source => source === undefined || (source.font === font && isSameSize(source, matches[0]!))) &&
    !ownColors(page.pdfium, sources, matches[0]!) &&
    editStyleRuns(edit).length === 0 &&
    !newText.includes('\n') &&
    (!/\s/.test(newText) || known?.has(' ') === true) &&
    hasLetters(page, font, known, newText)
  )
}
