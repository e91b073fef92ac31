// Texts and pictures of the document as the user wants them, and how a save asks for it.

import type { PdfColor, PdfImageEdit, PdfRect, PdfTextEdit } from '../../../main/pdf/edit/channels'
import type { Box, Matrix } from '../engine/messages'
import { inverse, mapBox } from '../engine/places'
import type { TextLine } from './text-blocks'
import { goingOn, shownLine } from './wrap-text'

export interface TextLooks {
  /** One of the fonts for edits. */
  font: string
  sizePt: number
  bold: boolean
  italic: boolean
  color: PdfColor
}

/** A paragraph of the document. */
export interface EditableText {
  id: string
  page: number
  toView: Matrix
  /** As the document has them. */
  lines: readonly TextLine[]
  /** Where full lines end, in a text that is stretched to its column's edge. */
  fullTo?: number
  /** Where the next text of its line begins. */
  roomTo?: number
  keeps?: PdfTextEdit['keeps']
  /** The way it runs, where that is along the side of the page. */
  turn?: 'up' | 'down'
  looks: TextLooks
}

export interface TextChange extends EditableText {
  /** As one text; empty for one that is deleted. */
  newText: string
  newLines: readonly string[]
  /** What the user has chosen; else the page's own looks stay. */
  newLooks: Partial<TextLooks>
  /** How far the text has made room for one above it. */
  downPt?: number
}

/** A picture of the document. */
export interface EditablePicture {
  id: string
  page: number
  toView: Matrix
  /** In the page's own space: by this it is found. */
  rect: PdfRect
}

export interface PictureChange extends EditablePicture {
  /** As the page is shown; nothing for one that is deleted. */
  box?: Box
  quarterTurns: number
  /** A data URL, in the place of the old one. */
  picture?: string
  isBelowText?: boolean
}

/** What is edited inside of a page: one thing at a time. `isWriting`: its letters, not its looks. */
export type Editing =
  | {
      kind: 'text'
      text: TextChange
      /** As it would be if the user stopped writing now. */
      written?: TextChange
      isWriting: boolean
      selected?: readonly [from: number, to: number]
    }
  | { kind: 'picture'; picture: PictureChange }

/** For each line by itself, so that the others keep their letters. Lines that are too many go below the last one. */
export function textEditsOf(change: TextChange): PdfTextEdit[] {
  const { id, page, toView, lines, fullTo, keeps, looks, newText: allText, newLines, newLooks, downPt = 0 } = change
  const { font, sizePt, bold, italic, color } = newLooks
  const hasNewLooks = Object.keys(newLooks).length > 0
  const [, , across, down] = inverse(toView)
  const way: [number, number] = [across * downPt, down * downPt]
  // All lines lie otherwise in another size.
  const last = sizePt === undefined ? lines.length - 1 : 0
  const isFull = fullTo === undefined ? [] : goingOn(allText, newLines)
  return lines.flatMap(({ text, drawn = text, box }, at) => {
    const own = at > last ? [] : at === last ? newLines.slice(at) : newLines.slice(at, at + 1)
    const newText = own.join('\n')
    const old = { pageIndex: page, paragraph: id, oldText: drawn, newText, rect: rectOf(toView, box), fontSize: looks.sizePt }
    if (newText === shownLine(text) && !hasNewLooks) return downPt === 0 ? [] : { ...old, translate: way }
    const lefts = own.map((_, line) => (line > 0 ? bodyLeft(lines) : box[0]))
    const lineWidths = lefts.map((left, line) => (isFull[at + line] ? fullTo! - left : 0))
    return {
      ...old,
      ...(downPt !== 0 && { shift: way }),
      ...(own.length > 1 && {
        lineLeading: leadingOf(change),
        lineXOffsets: lefts.map(left => left - box[0]),
      }),
      ...(keeps && newLines.length === 1 && { keeps }),
      ...(lineWidths.some(width => width > 0) && { lineWidths }),
      ...(sizePt !== undefined && { newFontSize: sizePt }),
      ...(font !== undefined && { newFont: font }),
      ...(bold !== undefined && { newBold: bold }),
      ...(italic !== undefined && { newItalic: italic }),
      ...(color && { newColor: color.map(part => Math.round(part * 255)) as [number, number, number] }),
    }
  })
}

export function imageEditOf({
  page: pageIndex,
  toView,
  rect: oldRect,
  box,
  quarterTurns,
  picture,
  isBelowText,
}: PictureChange): PdfImageEdit {
  if (!box) return { kind: 'deleteImage', pageIndex, oldRect }
  const place = { pageIndex, oldRect, rect: rectOf(toView, box), quarterTurns, ...(isBelowText && { layer: 'belowText' as const }) }
  return picture === undefined ? { kind: 'transformImage', ...place } : { kind: 'replaceImage', ...place, image: bytesOf(picture) }
}

/** Where each of the new lines is, as the page is shown. */
export function newBoxesOf(change: TextChange): Box[] {
  const { lines: drawn, newLines, newLooks, downPt = 0 } = change
  const lines = drawn.map(line => ({ ...line, box: lowered(line.box, downPt) }))
  const [first, leading] = [lines[0]!.box, leadingOf(change)]
  const kept = newLooks.sizePt === undefined ? lines.map(({ box }) => box) : [first]
  const [, top, , bottom] = kept.at(-1)!
  const right = Math.max(...kept.map(box => box[2]))
  return newLines.map((_, at) => {
    const below = (at - kept.length + 1) * leading
    return kept[at] ?? [bodyLeft(lines), top + below, right, bottom + below]
  })
}

/** Around the old text and the new one. */
export function boxOfText(change: TextChange): Box {
  const boxes = [...change.lines.map(({ box }) => lowered(box, change.downPt)), ...newBoxesOf(change)]
  const edges = (at: number): number[] => boxes.map(box => box[at]!)
  return [Math.min(...edges(0)), Math.min(...edges(1)), Math.max(...edges(2)), Math.max(...edges(3))]
}

export function lowered([left, top, right, bottom]: Box, downPt = 0): Box {
  return [left, top + downPt, right, bottom + downPt]
}

/** The text's words and looks are those of the document. */
export function isOnlyMoved(change: TextChange): boolean {
  return change.downPt !== undefined && textEditsOf(change).every(({ translate }) => translate)
}

/** Of a font's size. */
const MOST_LEADING = 1.4

/** From one line's top to the next. */
export function leadingOf({ lines, looks, newLooks }: TextChange): number {
  const [first, second] = lines as [TextLine, TextLine?]
  // A sign of another font, such as a box to tick, may be much higher than the letters.
  const leading = second ? second.box[1] - first.box[1] : Math.min(first.box[3] - first.box[1], MOST_LEADING * looks.sizePt)
  return newLooks.sizePt === undefined ? leading : (leading * newLooks.sizePt) / looks.sizePt
}

/** The first line may be indented. */
export function bodyLeft(lines: readonly TextLine[]): number {
  return (lines[1] ?? lines[0]!).box[0]
}

function rectOf(toView: Matrix, box: Box): PdfRect {
  return [...mapBox(inverse(toView), box)] as PdfRect
}

export function bytesOf(dataUrl: string): Uint8Array {
  return Uint8Array.from(atob(dataUrl.slice(dataUrl.indexOf(',') + 1)), letter => letter.charCodeAt(0))
}
