// From a paragraph that was clicked to its change.

import type { PdfDesk } from '../view/desk'
import type { PageText } from '../engine/messages'
import type { PdfKey } from '../strings'
import { textEditsOf, type EditableText, type TextChange, type TextLooks } from './content-changes'
import type { TextBlock } from './text-blocks'
import { joinLines, wrapAnew, wrapText, type LineRoom } from './wrap-text'

const FAMILIES: Readonly<Record<string, string>> = {
  arial: "Arial, Helvetica, 'Liberation Sans', sans-serif",
  times: "'Times New Roman', Times, 'Liberation Serif', serif",
  courier: "'Courier New', Courier, 'Liberation Mono', monospace",
}
/** Looks in which letters have other widths. */
const WIDENING = ['font', 'sizePt', 'bold', 'italic'] as const
/** Between a text that grows and the page's edge. */
const MARGIN_PT = 24

/** Why the host refuses an edit, in its words, and what the user reads. */
const REASONS: readonly (readonly [start: string, text: PdfKey])[] = [
  ['the edited text could not be located', 'textNotFound'],
  ['text in this script', 'scriptNotWritten'],
  ['the replacement contains characters', 'lettersMissing'],
  ['the picture', 'pictureNotRead'],
]

export function reasonText(reason: string): PdfKey {
  return REASONS.find(([start]) => reason.startsWith(start))?.[1] ?? 'notChangeable'
}

/** The paragraph with its looks; or why it cannot be changed. */
export async function readText(desk: PdfDesk, page: number, text: PageText, block: TextBlock): Promise<EditableText | { reason: string }> {
  const [left, top, , bottom] = block.lines[0]!.box
  const sizePt = (bottom - top) * 0.9
  const looks: TextLooks = { font: 'arial', sizePt, bold: false, italic: false, color: [0, 0, 0] }
  const found: EditableText = { id: `${page} ${left} ${top}`, page, toView: text.toView, lines: block.lines, looks }
  const edits = textEditsOf({ ...unchanged(found), newLines: [] })
  const checks = await desk.api.checkTextEdits(edits)
  const refused = checks.find(({ reason }) => reason !== null)
  if (refused) return { reason: refused.reason! }
  const { looks: own, baseColor = [0, 0, 0] } = checks[0]!
  const color = baseColor.map(part => part / 255) as TextLooks['color']
  return { ...found, looks: { ...looks, ...own, color } }
}

export function unchanged(text: EditableText): TextChange {
  return { ...text, newText: joinLines(text.lines.map(line => line.text)), newLines: [], newLooks: {} }
}

/** With the lines that the new text takes. */
export function rewritten(desk: PdfDesk, change: TextChange, newText: string, newLooks = change.newLooks): TextChange {
  const written = newText.trim() === '' ? '' : newText
  const lines = change.lines.map(({ text }) => text)
  const room = roomOf(desk, { ...change, newLooks })
  const isSetAnew = WIDENING.some(name => newLooks[name] !== undefined)
  return { ...change, newText: written, newLines: isSetAnew ? wrapAnew(written, room) : wrapText(lines, written, room), newLooks }
}

/** Nothing is left of a change that leads back to the document. */
export function keepText({ marking }: PdfDesk, change: TextChange): void {
  const others = marking.changes.texts.filter(({ id }) => id !== change.id)
  const isChanged = textEditsOf(change).length > 0
  if (isChanged || others.length < marking.changes.texts.length) marking.change({ texts: isChanged ? [...others, change] : others })
}

export function fontOf({ font, sizePt, bold, italic }: TextLooks, scale = 1): string {
  return `${italic ? 'italic ' : ''}${bold ? 'bold ' : ''}${sizePt * scale}px ${FAMILIES[font] ?? FAMILIES.arial}`
}

/** How much wider than in the browser's font the page sets each letter, in points. */
export function spacingOf({ lines, looks }: EditableText): number {
  const [longest] = lines.toSorted((a, b) => b.text.length - a.text.length)
  const [left, , right] = longest!.box
  return (right - left - widthIn(looks, longest!.text)) / longest!.text.length
}

function roomOf({ pdf }: PdfDesk, change: TextChange): LineRoom {
  const spacing = spacingOf(change)
  const { lines, page } = change
  const looks = { ...change.looks, ...change.newLooks }
  const width = Math.max(...lines.map(({ box }) => box[2] - box[0]))
  const toEdge = pdf.pages[page]!.width - MARGIN_PT - lines[0]!.box[0]
  return { widthOf: text => widthIn(looks, text) + spacing * text.length, most: lines.length > 1 ? width : Math.max(width, toEdge) }
}

let context: OffscreenCanvasRenderingContext2D | undefined

function widthIn(looks: TextLooks, text: string): number {
  context ??= new OffscreenCanvas(1, 1).getContext('2d')!
  // Browsers round small sizes.
  context.font = fontOf(looks, 10)
  return context.measureText(text).width / 10
}
