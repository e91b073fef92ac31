// Draws a changed text anew in the looks that it had. Whatever fails does so before anything on the page has changed.

import { fillColor, fontSizeOf, objectMatrix, topObjects, type ObjectMatrix } from '../../pdfium'
import type { PdfTextEdit } from '../channels'
import { removeObjects, transformObject, type EditedPage } from '../page-content'
import { overlayStyles, plannedCharStyles, type CharStyles } from './char-styles'
import { UNSPACED, commonEnds, foldMap } from './fold-text'
import type { PageFonts } from './fonts'
import { buildKeepPlan, type KeepEntry, type TextPlace } from './keep-plan'
import { layAnew, layAround, type Lines, type Move, type Piece } from './lay-text'
import { ownColors, type LetterSources } from './letter-sources'
import { drawnBy, type TextMatch } from './match-edit'
import { writeText, type NewText, type TextLooks } from './new-text'
import { letterSpacing } from './letter-spacing'
import { placeOfText } from './page-letters'
import type { PageTexts } from './page-texts'
import { runFonts, withLookalikes, type RunFonts } from './run-fonts'
import { isSameSize, readingOrder, rowsOf, type PageTextObject } from './text-objects'

/** From one baseline to the next, for each point of the size. */
export const LINE_GAP = 1.2
const UPRIGHT_MAX = 0.0001
/**
 * Both can match nothing at all, next to a blank or at the text's edge, so `exec` never answers
 * null and isTorn may read the match unchecked. In "two words", the part before offset 6 ends in
 * "wo" and the part from there on begins with "rds".
 */
const [WORD_END, WORD_START] = [`[^\\s${UNSPACED}]*$`, `^[^\\s${UNSPACED}]*`].map(word => new RegExp(word, 'u')) as [RegExp, RegExp]
const NO_WORD = new RegExp(`[\\s${UNSPACED}]`, 'u')
const LETTERS = /[\p{L}\p{N}]/gu
const BLACK = { red: 0, green: 0, blue: 0, alpha: 255 }

/**
 * An old object that goes on being drawn has to be among `moves`, even when it moves by nothing:
 * replaceObjects removes the others.
 */
interface LaidRun {
  pieces: Piece[]
  moves: Move[]
  fonts: RunFonts
}

/** Answers the objects that draw the text from now on. */
export function rebuildRun(texts: PageTexts, fonts: PageFonts, edit: PdfTextEdit, match: TextMatch): number[] {
  const { matches, newText, sources = [] } = match
  const { page, letters } = texts
  // The order counts: modelOf walks through the texts as they are read, and matrixOf starts the
  // new text at the first object.
  const drawn = inTheirOrder(page, matches)
  const places = placesOf(texts, matches)
  const model = modelOf(drawn, newText)
  const seen = uppermost(page, drawnBy(match, [model]))
  const matrix = matrixOf(page, edit, drawn, places, objectMatrix(page.pdfium, model.obj)!)
  // It enlarges sizes and heights, and the user sees what comes of them.
  const scale = Math.hypot(matrix.c, matrix.d)
  // With a matrix that doubles heights, `scale` is 2: a new size of 24 is set as 12 and a leading
  // of 30 as a height of 15, and the matrix brings both back to what was asked for.
  const looks = looksOf(page, edit, seen, scale)
  const face = { font: edit.newFont, bold: edit.newBold, italic: edit.newItalic }
  const hasNewLooks = [edit.newFontSize, ...Object.values(face)].some(Boolean)
  const hasNewFace = Object.values(face).some(Boolean)
  const colors = edit.newColor ? undefined : ownColors(page.pdfium, sources, model)
  const colored = overlayStyles(colors, plannedCharStyles(edit, newText), newText)
  // Letters keep the font and size that they came with only while the edit sets neither a face nor
  // a size. A new colour alone leaves them.
  const given = inOwnLooks(colored, hasNewFace || edit.newFontSize ? [] : sources, model, scale)
  const height = edit.lineLeading === undefined ? looks.size * LINE_GAP : edit.lineLeading / scale

  const spacing = isUpright(matrix) && !hasNewLooks ? letterSpacing(texts, matches) : undefined
  // Undefined only when there is something to keep and layAround finds no way to lay the text
  // around it. With nothing kept, layAnew takes over, so the second attempt below has a result for
  // certain.
  const layBeside = (kept: readonly KeepEntry[]): LaidRun | undefined => {
    const run = { page, fonts, letters, ownFont: model.font, face, size: looks.size, spacing, text: newText, styles: given, kept }
    const styles = hasNewLooks ? given : withLookalikes(run)
    const used = runFonts({ ...run, styles })
    const lines: Lines = { text: newText, styles, matrix, height, offsets: edit.lineXOffsets ?? [], widths: edit.lineWidths ?? [] }
    const isAround = kept.length > 0 || (lines.widths.length > 0 && isUpright(matrix))
    const around = isAround ? layAround(lines, kept, used.advance) : undefined
    const laid = around ?? (kept.length === 0 ? { pieces: layAnew(lines, used.advance), moves: [] } : undefined)
    return laid && { ...laid, fonts: used }
  }
  const canKeep = isUpright(matrix) && !hasNewLooks
  const objects = drawn.map(object => ({ object, place: places.get(object) }))
  const planned = canKeep
    ? buildKeepPlan({ drawn: objects, plannedText: newText, styles: given, sources, edit, hasOwnBlanks: match.blanks.length > 0 })
    : []
  const kept = planned.filter(entry => !isTorn(entry, planned, newText, letters.ofFont.get(entry.src.font)))
  const laid = layBeside(kept) ?? layBeside([])!

  const added = laid.pieces.flatMap(piece => writeText(page, piece, looks, matrix, laid.fonts))
  for (const { obj, piece } of edit.newColor ? [] : added) if (!piece.style?.color) page.changed?.colorLike(obj, seen)
  const blanks = match.blanks.map(({ obj }) => obj)
  const staying = blanksThatStay(match, laid)
  replaceObjects(page, match, added, laid.moves)
  removeObjects(
    page,
    blanks.filter(blank => !staying.includes(blank)),
  )
  // Old objects keep their handles through a move, and by these applyEdit tells the words that are
  // still there from the new ones.
  return [...added.map(({ obj }) => obj), ...laid.moves.flatMap(({ object }) => drawnBy(match, [object])), ...staying]
}

/** Whether it is a part of a word whose new letters its font lacks: they would have another face. */
function isTorn({ startK, endK }: KeepEntry, all: readonly KeepEntry[], text: string, known: ReadonlySet<string> | undefined): boolean {
  if (NO_WORD.test(text.slice(startK, endK))) return false
  const start = startK - WORD_END.exec(text.slice(0, startK))![0].length
  const word = text.slice(start, endK) + WORD_START.exec(text.slice(endK))![0]
  const isNew = (at: number): boolean => !all.some(entry => entry.startK <= start + at && start + at < entry.endK)
  // If "wor" is kept and "ds" is new, the font must be known to have both "d" and "s", or the kept
  // part is given up. A font without known letters lacks them all. Signs that are neither letters
  // nor digits do not matter.
  return [...word.matchAll(LETTERS)].some(({ 0: letter, index }) => isNew(index) && known?.has(letter) !== true)
}

/** Turned text is read along its own lines. */
function inTheirOrder({ pdfium }: EditedPage, matches: readonly PageTextObject[]): PageTextObject[] {
  const axes = objectMatrix(pdfium, matches[0]!.obj)!
  if (isUpright(axes)) return readingOrder(matches)
  const along = ({ obj }: PageTextObject): number => {
    const { e, f } = objectMatrix(pdfium, obj)!
    // The distance along the text's own direction: where it runs straight up the page, `a` is 0
    // and `b` is above 0, so the object with the lowest `f` comes first.
    return e * axes.a + f * axes.b
  }
  return matches.toSorted((one, other) => along(one) - along(other))
}

/** The object whose looks the typed words get: the one that they change, or follow. */
function modelOf(drawn: readonly PageTextObject[], newText: string): PageTextObject {
  const units = drawn.map(({ text }) => foldMap(text).units)
  const old = units.flat()
  const { head, tail } = commonEnds(old, foldMap(newText).units)
  // Take old objects "ab" and "cd". For "abxd" the common ends are 2 and 1, 2 < 3 holds, and unit
  // 2 makes "cd" the model. For "abxcd" nothing old is replaced, 2 < 2 fails, and unit 1 makes it
  // "ab". Text put before everything gives -1, which leads to the first object.
  const changed = head < old.length - tail ? head : head - 1
  let end = 0
  return drawn.find((_, at) => changed < (end += units[at]!.length)) ?? drawn[0]!
}

/** What is drawn last is seen. */
function uppermost({ pdfium, page }: EditedPage, objects: readonly number[]): number {
  if (objects.length === 1) return objects[0]!
  return topObjects(pdfium, page).findLast(object => objects.includes(object))!
}

function looksOf({ pdfium }: EditedPage, edit: PdfTextEdit, model: number, scale: number): TextLooks {
  const { red, green, blue, alpha } = fillColor(pdfium, model) ?? BLACK
  // With `origin` the matrix enlarges nothing, so the edit's size holds as it stands. Otherwise
  // the object's own counts, and the edit's only where that is 0. An alpha of 0 becomes 255, and
  // PDFium's -1 for an unknown paint mode becomes 0, which is filled.
  return {
    size: edit.newFontSize ? edit.newFontSize / scale : edit.origin ? edit.fontSize : fontSizeOf(pdfium, model) || edit.fontSize,
    color: edit.newColor ? [...edit.newColor, 255] : [red, green, blue, alpha || 255],
    // The text behind a scanned page stays behind it, and letters with an outline stay thick.
    mode: Math.max(0, pdfium.FPDFTextObj_GetTextRenderMode(model)),
  }
}

/** Begins where the old text began, on the baseline of its line. */
function matrixOf(
  { pdfium }: EditedPage,
  { origin }: PdfTextEdit,
  drawn: readonly PageTextObject[],
  places: ReadonlyMap<PageTextObject, TextPlace>,
  axes: ObjectMatrix,
): ObjectMatrix {
  if (origin) return { a: 1, b: 0, c: 0, d: 1, e: origin[0], f: origin[1] }
  const first = drawn[0]!
  const { e, f } = objectMatrix(pdfium, first.obj)!
  // `rise` brings a raised first object down to its line: a note's number at height 703 with a
  // rise of 3 starts the new text at 700. An object without a known place counts as not raised.
  return { ...axes, e, f: f - (isUpright(axes) ? (places.get(first)?.rise ?? 0) : 0) }
}

function isUpright({ a, b, c, d }: ObjectMatrix): boolean {
  return Math.abs(b) < UPRIGHT_MAX && Math.abs(c) < UPRIGHT_MAX && a > 0 && d > 0
}

/** A line's baseline is that of its widest object, so that notes' numbers stay raised. */
function placesOf({ page, textPage, letters }: PageTexts, matches: readonly PageTextObject[]): Map<PageTextObject, TextPlace> {
  const places = rowsOf(matches).flatMap(row => {
    const found = row.flatMap(object => {
      const place = placeOfText(page, textPage, letters, object)
      return place ? [{ object, place }] : []
    })
    const [widest] = found.toSorted((a, b) => b.place.width - a.place.width)
    return found.map(({ object, place }) => [object, { ...place, rise: place.y - widest!.place.y }] as const)
  })
  return new Map(places)
}

function inOwnLooks(styles: CharStyles | undefined, sources: LetterSources, model: PageTextObject, scale: number): CharStyles | undefined {
  const looks = sources.map(source => ({
    ...(source && source.font !== model.font && { pageFont: source.font }),
    ...(source && !isSameSize(source, model) && { pageSize: source.sizePt / scale }),
  }))
  // Without sources, or when none differs from the model, `styles` goes back untouched, even if
  // undefined.
  if (looks.every(own => Object.keys(own).length === 0)) return styles
  return looks.map((own, at) => (Object.keys(own).length === 0 ? styles?.[at] : { ...styles?.[at], ...own }))
}

/** Those before all that has changed. */
function blanksThatStay({ matches, blanks }: TextMatch, { pieces, moves }: LaidRun): number[] {
  const still = new Set(moves.flatMap(({ object, by }) => (by[0] === 0 && by[1] === 0 ? object : [])))
  const changed = [...pieces.map(({ at }) => at[0]), ...matches.flatMap(one => (still.has(one) ? [] : one.bounds.x0))]
  // Only x is compared: if the first change is at 120, a blank at 80 stays and one at 150 goes.
  // When nothing is new, moved or removed, the least is Infinity and the blanks all stay.
  const start = Math.min(...changed)
  return blanks.flatMap(({ obj, bounds }) => (bounds.x0 < start ? obj : []))
}

/** New objects come after the one that they follow, else where the first of the old ones is. */
function replaceObjects(page: EditedPage, match: TextMatch, added: readonly NewText[], moves: readonly Move[]): void {
  const { matches } = match
  const { pdfium } = page
  const stays = new Set(moves.map(({ object }) => object))
  const order = topObjects(pdfium, page.page)
  const first = Math.min(...[...(stays.size > 0 ? stays : matches)].map(({ obj }) => order.indexOf(obj)))
  // Places count in the order from before the first insertion. Two pieces for index 5 keep their
  // order: the later one goes in first, and the earlier one, also put at 5, pushes it to 6.
  const places = added
    .map(({ obj, piece }) => ({ obj, at: piece.after ? order.indexOf(piece.after.obj) + 1 : first }))
    .toSorted((a, b) => a.at - b.at)
  // From the last on, so that no place moves before it is used.
  for (const { obj, at } of places.toReversed()) {
    if (!pdfium.FPDFPage_InsertObjectAtIndex(page.page, obj, at)) throw new Error('FPDFPage_InsertObjectAtIndex failed')
  }
  for (const { object, by, color } of moves) {
    for (const obj of drawnBy(match, [object])) transformObject(page, obj, 1, 0, 0, 1, ...by)
    if (!color) continue
    pdfium.FPDFPageObj_SetFillColor(object.obj, ...color, 255)
    page.changed?.redraw(object.obj)
  }
  // Removing comes last, since it would shift the indexes at which the new objects go in.
  const left = matches.filter(object => !stays.has(object))
  removeObjects(page, drawnBy(match, left))
}
