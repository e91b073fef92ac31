// From a paragraph that was clicked to its change.

import { failureText } from '../../../page/strings'
import { focusWhenActive, keepPressesUntilActive, refuseKeys } from '../../editor'
import type { PdfDesk } from '../desk/desk'
import type { PageText } from '../engine/messages'
import { reasonText } from '../content/reasons'
import type { PdfKey } from '../strings'
import { bodyLeft, isOnlyMoved, textEditsOf, type EditableText, type TextChange, type TextLooks } from '../content/content-changes'
import type { TextBlock, TextLine } from '../content/text-blocks'
import { placeInCell } from '../content/cells'
import { writingPlace } from '../content/writing-place'
import { joinLines, shownLine, wrapAnew, wrapText, type LineRoom } from '../content/wrap-text'

const FAMILIES: Readonly<Record<string, string>> = {
  arial: "Arial, Helvetica, 'Liberation Sans', sans-serif",
  times: "'Times New Roman', Times, 'Liberation Serif', serif",
  courier: "'Courier New', Courier, 'Liberation Mono', monospace",
}
/** Looks in which letters have other widths. */
const WIDENING = ['font', 'sizePt', 'bold', 'italic'] as const
/** Between a text that grows and the page's edge. */
const MARGIN_PT = 24

/** The text that the user has chosen last, until it is open. */
let awaited: object | undefined

/**
 * Opens a paragraph to be written in, unless the page does not allow it. What lies between the two places of the page's text is selected.
 * Keys that are pressed meanwhile wait for it: the text before it, still held, would take Backspace for its end.
 */
export async function openText(
  desk: PdfDesk,
  page: number,
  text: PageText,
  block: TextBlock,
  places: readonly [from: number, to: number],
): Promise<void> {
  const { view } = desk
  // What was typed for a text that never opened must not get into this one.
  if (awaited) refuseKeys()
  const own = (awaited = {})
  keepPressesUntilActive()
  try {
    const found = await textNow(desk, page, text, block)
    if (awaited !== own) return
    if ('reason' in found) {
      view.change({ editing: undefined, failure: { text: 'textNotEdited', reason: found.reason } })
      return refuseKeys()
    }
    const selected = places.map(at => writingPlace(text, found, at)) as [number, number]
    view.change({ editing: { kind: 'text', text: found, isWriting: true, selected }, failure: undefined })
    // The field takes the keyboard itself when it is drawn.
    focusWhenActive(() => undefined)
  } catch (error) {
    if (awaited !== own) return
    refuseKeys()
    view.change({ failure: { text: 'textNotEdited', error: failureText(error) } })
  } finally {
    if (awaited === own) awaited = undefined
  }
}

/** The paragraph as the user wants it by now, or why it cannot be written anew. */
export async function textNow(desk: PdfDesk, page: number, text: PageText, block: TextBlock): Promise<TextChange | { reason: PdfKey }> {
  const id = textId(page, block)
  const known = desk.marking.changes.texts.find(change => change.id === id)
  // Nobody knows the looks yet of a text that has only made room.
  if (known && !isOnlyMoved(known)) return known
  return readText(desk, await inItsCell(desk, editableText(page, text, block)), known?.downPt)
}

async function inItsCell({ reader }: PdfDesk, text: EditableText): Promise<EditableText> {
  const { page, lines, roomTo = Infinity, keeps: kept, ...others } = text
  if (lines.length > 1) return text
  const cell = placeInCell(lines[0]!.box, kept, await reader.ask<'readRules'>({ do: 'readRules', page }))
  const end = Math.min(roomTo, cell.roomTo)
  return { ...others, page, lines, ...(cell.keeps && { keeps: cell.keeps }), ...(end < Infinity && { roomTo: end }) }
}

export function editableText(page: number, { toView }: PageText, block: TextBlock): EditableText {
  const { lines, fullTo, roomTo, keeps, turn } = block
  return {
    id: textId(page, block),
    page,
    toView,
    lines,
    ...(fullTo !== undefined && { fullTo }),
    ...(roomTo !== undefined && { roomTo }),
    ...(keeps && { keeps }),
    ...(turn && { turn }),
    looks: looksOf(block),
  }
}

/** By its place in the document. */
export function textId(page: number, { box: [left, top] }: TextBlock): string {
  return `${page} ${left} ${top}`
}

/** Until the host has told more. */
function looksOf({ lines, turn }: TextBlock): TextLooks {
  const [left, top, right, bottom] = lines[0]!.box
  return { font: 'arial', sizePt: (turn ? right - left : bottom - top) * 0.9, bold: false, italic: false, color: [0, 0, 0] }
}

async function readText({ api }: PdfDesk, text: EditableText, downPt?: number): Promise<TextChange | { reason: PdfKey }> {
  const whole = { ...text, newText: joinLines(text.lines.map(line => line.text)), newLines: [], newLooks: {} }
  const checks = await api.checkTextEdits(textEditsOf(whole))
  const refused = checks.find(({ reason }) => reason !== null)
  if (refused) return { reason: reasonText(refused, whole.newText) }
  const { looks, baseColor = [0, 0, 0] } = checks[0]!
  const color = baseColor.map(part => part / 255) as TextLooks['color']
  const newLines = text.lines.map(line => shownLine(line.text))
  return { ...whole, newLines, looks: { ...text.looks, ...looks, color }, ...(downPt !== undefined && { downPt }) }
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

/** What is being written counts as it stands for whoever saves, prints or takes another tool: buttons leave the keyboard in the field. */
export function keepWritten(desk: PdfDesk): void {
  const { editing } = desk.view.snapshot
  if (editing?.kind !== 'text' || !editing.written) return
  const { written, ...others } = editing
  keepText(desk, written)
  desk.view.change({ editing: { ...others, text: written } })
}

/** Takes a step back or forth. Whoever is writing goes on with the words that he has then, unless something else has changed. */
export function stepWhileWriting({ marking, view }: PdfDesk, step: () => void): void {
  const { editing } = view.snapshot
  step()
  if (editing?.kind !== 'text' || !editing.isWriting) return view.change({ editing: undefined })
  const { lines, downPt: _, ...text } = editing.text
  const known = marking.changes.texts.find(({ id }) => id === text.id)
  const words = known ?? {
    newText: joinLines(lines.map(line => line.text)),
    newLines: lines.map(line => shownLine(line.text)),
    newLooks: {},
  }
  const now = { ...text, lines, ...words, looks: text.looks }
  const end = endOfChange(text.newText, now.newText)
  view.change({ editing: now.newText === text.newText ? undefined : { kind: 'text', text: now, isWriting: true, selected: [end, end] } })
}

function endOfChange(before: string, after: string): number {
  const least = Math.min(before.length, after.length)
  let same = 0
  while (same < least && before.at(-1 - same) === after.at(-1 - same)) same++
  return after.length - same
}

export function fontOf({ font, sizePt, bold, italic }: TextLooks, scale = 1): string {
  return `${italic ? 'italic ' : ''}${bold ? 'bold ' : ''}${sizePt * scale}px ${FAMILIES[font] ?? FAMILIES.arial}`
}

/** How much wider than in the browser's font the page sets each letter, in points. */
export function spacingOf({ lines, fullTo, turn, looks }: EditableText): number {
  // Lines that fill their column are stretched or squeezed, each in its own way; the last one is not.
  const own = fullTo === undefined ? lines : lines.slice(-1)
  const sum = (of: (line: TextLine) => number): number => own.reduce((all, line) => all + of(line), 0)
  const lengthOf = ([left, top, right, bottom]: TextLine['box']): number => (turn ? bottom - top : right - left)
  return sum(({ text, box }) => lengthOf(box) - widthIn(looks, text)) / sum(({ text }) => text.length)
}

/** The right edge of what its lines may fill. Text along the side of the page stays one line. */
export function endOfLines({ pdf }: PdfDesk, { lines, page, fullTo, roomTo = Infinity, turn }: EditableText): number {
  if (turn) return Infinity
  const widest = Math.max(...lines.map(({ box }) => box[2]))
  return fullTo ?? (lines.length > 1 ? widest : Math.max(widest, Math.min(roomTo, pdf.pages[page]!.width - MARGIN_PT)))
}

function roomOf(desk: PdfDesk, change: TextChange): LineRoom {
  const spacing = spacingOf(change)
  const { lines, fullTo } = change
  const looks = { ...change.looks, ...change.newLooks }
  const end = endOfLines(desk, change)
  return {
    widthOf: text => widthIn(looks, text) + spacing * text.length,
    roomIn: line => end - (line > 0 ? bodyLeft(lines) : lines[0]!.box[0]),
    isStretched: fullTo !== undefined,
  }
}

let context: OffscreenCanvasRenderingContext2D | undefined

function widthIn(looks: TextLooks, text: string): number {
  context ??= new OffscreenCanvas(1, 1).getContext('2d')!
  // Browsers round small sizes.
  context.font = fontOf(looks, 10)
  return context.measureText(text).width / 10
}
