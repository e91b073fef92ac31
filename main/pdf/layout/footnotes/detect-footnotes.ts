// Notes below a short rule at the foot of a page, and the small raised numbers in the text that refer to them.

import { isRtlScript, median, rectCenterY, rectWidth } from '../measures'
import type { ExtractedChar, IrFootnote, IrTextBlock, PageShapes, RawLine, ShapeStroke } from '../records'
import { analyzeChars, groupIntoBlocks, groupIntoLines } from '../text'
import { isPrintable } from '../units'
import { digitValue, isDigit, romanNumber } from './note-numbers'

const SEP_MAX_WIDTH_PT = 2
const SEP_MIN_LEN_PT = 36
/** A share of the page's width. */
const SEP_MAX_LEN_RATIO = 0.5
const SEP_LEFT_TOL_RATIO = 0.15
const SEP_MAX_Y_RATIO = 0.9
/** A share of the size of the text beside the number. */
const MARKER_FONT_RATIO = 0.85
const ANCHOR_FONT_RATIO = 0.85
/** A share of the text's size, for notes that no rule parts from it. */
const NOTE_FONT_RATIO = 0.95
/** In font sizes of the text beside it. */
const ANCHOR_RAISE_RATIO = 0.12
/** From the rule to where the lines of notes below it begin. */
const COLUMN_TOL_PT = 2
const NOTE_INDENT_MAX_EMS = 3
const BRACKETS = '()[]'
const LOWER_CASE = /^\p{Ll}/u
const MARKER_MAX_START = 150
const SAME_SIZE_TOL = 0.05
const MAX_PITCH_EMS = 2
const MARKER_MAX_NOTES = 30
const MARKER_MAX_DIGITS = 3

interface Note {
  num: number
  /** Without the number. */
  chars: ExtractedChar[]
}

interface Notes {
  notes: Note[]
  /** The rest of the last note of the page before. */
  rest: ExtractedChar[]
}

export interface FoundNotes {
  bodyChars: ExtractedChar[]
  footnotes: IrFootnote[]
  /** What did not fit on the page before. */
  noteRest: IrTextBlock[]
}

/**
 * The notes, and the characters without them, in which a character with `noteRef` stands for each reference. Those characters are changed,
 * and the rule goes from the page's strokes.
 */
export function detectFootnotes(
  chars: ExtractedChar[],
  shapes: PageShapes,
  pageIndex: number,
  widthPt: number,
  heightPt: number,
): FoundNotes {
  const none = { bodyChars: chars, footnotes: [], noteRest: [] }
  const printable = chars.filter(isPrintable)
  if (printable.length === 0) return none
  const bodyFont = median(printable.map(char => char.fontSize)) || 12
  const rules = separatorsOf(shapes.strokes, Math.min(...printable.map(char => char.box.x0)), widthPt, heightPt)
  const mayHaveNotes = rules.length > 0 || printable.some(char => isDigit(char) && char.fontSize <= MARKER_FONT_RATIO * bodyFont)
  if (!mayHaveNotes) return none
  const inColumns = notesInColumns(chars, shapes, pageIndex, widthPt, bodyFont)
  if (inColumns) return inColumns
  const highest = rules[0] ? rectCenterY(rules[0].box) : heightPt / 2
  const lines = groupIntoLines(chars.filter(char => char.originY < highest)).toSorted((a, b) => b.baseline - a.baseline)
  const noteLines = rules.map((rule): NoteLines => ({ rule, lines: lines.filter(line => line.baseline < rectCenterY(rule.box)) }))
  for (const { rule, lines: below } of [...noteLines, { lines: smallLinesBelow(lines, bodyFont) }]) {
    const taken = new Set(below.flatMap(line => line.chars))
    const body = chars.filter(char => !taken.has(char))
    // Some programs set the number as large as the note, or draw no rule. Then the marks in the text must prove it.
    const isReferredTo = (note: Note) => findAnchor(body, note.num).length > 0
    // The note to a mark at the end of a page may stand on the next one.
    const isProven = ({ notes: [first, ...others] }: Notes) => others.every(isReferredTo) && (isReferredTo(first!) || others.length > 0)
    const small = parseNotes(below, bodyFont, true)
    const found = small && ((rule && small.rest.length === 0) || isProven(small)) ? small : parseNotes(below, bodyFont, false)
    if (!found || (found !== small && !isProven(found)) || (!rule && found.rest.length > 0)) continue
    const { notes, rest } = found
    if (!body.some(isPrintable)) return none
    if (rule) shapes.strokes.splice(shapes.strokes.indexOf(rule), 1)
    const footnotes = footnotesOf(notes, pageIndex)
    return { bodyChars: withReferences(body, footnotes), footnotes, noteRest: groupIntoBlocks(analyzeChars(rest)) }
  }
  // Below the rules of a table come others.
  const last = noteLines.at(-1)
  const isLowest = shapes.strokes.every(({ box }) => !last?.rule || box.y0 >= last.rule.box.y0)
  if (!last?.rule || !isLowest || !isMiddleOfNote(last.lines, bodyFont)) return none
  const rest = last.lines.flatMap(line => line.chars)
  const taken = new Set(rest)
  shapes.strokes.splice(shapes.strokes.indexOf(last.rule), 1)
  return { bodyChars: chars.filter(char => !taken.has(char)), footnotes: [], noteRest: groupIntoBlocks(analyzeChars(rest)) }
}

/** A page may hold nothing of notes but the end of one. */
function isMiddleOfNote(lines: readonly RawLine[], bodyFont: number): boolean {
  const first = lines[0]?.chars.find(isPrintable)
  return first !== undefined && LOWER_CASE.test(first.text) && lines.every(line => sizeOf(line) <= NOTE_FONT_RATIO * bodyFont)
}

/** Each column of a page may end with notes of its own. Beside them goes on the text of another, so the marks have to prove them. */
function notesInColumns(
  chars: readonly ExtractedChar[],
  shapes: PageShapes,
  pageIndex: number,
  widthPt: number,
  bodyFont: number,
): FoundNotes | undefined {
  const rules = shapes.strokes.filter(({ box, orientation }) => {
    const length = rectWidth(box)
    return orientation === 'h' && length >= SEP_MIN_LEN_PT && length <= SEP_MAX_LEN_RATIO * widthPt
  })
  if (rules.length === 0) return undefined
  const lines = groupIntoLines(chars).toSorted((a, b) => b.baseline - a.baseline)
  const taken = new Set<ExtractedChar>()
  const found: Note[] = []
  for (const rule of rules.toSorted((a, b) => a.box.x0 - b.box.x0)) {
    const { x0 } = rule.box
    const lower = lines.filter(line => line.baseline < rectCenterY(rule.box))
    const below = lower.filter(({ box }) => box.x0 >= x0 - COLUMN_TOL_PT && box.x0 <= x0 + NOTE_INDENT_MAX_EMS * bodyFont)
    if (below.length === lower.length) continue
    const own = new Set(below.flatMap(line => line.chars))
    const body = chars.filter(char => !own.has(char))
    const parsed = parseNotes(below, bodyFont, true) ?? parseNotes(below, bodyFont, false)
    const areSmall = below.every(line => sizeOf(line) <= NOTE_FONT_RATIO * bodyFont)
    if (!parsed || !areSmall || parsed.rest.length > 0 || !parsed.notes.every(note => findAnchor(body, note.num).length > 0)) continue
    found.push(...parsed.notes)
    for (const char of own) taken.add(char)
    shapes.strokes.splice(shapes.strokes.indexOf(rule), 1)
  }
  if (found.length === 0) return undefined
  const footnotes = footnotesOf(found, pageIndex)
  const body = chars.filter(char => !taken.has(char))
  return { bodyChars: withReferences(body, footnotes), footnotes, noteRest: [] }
}

function footnotesOf(notes: readonly Note[], pageIndex: number): IrFootnote[] {
  return notes.map((note, index) => ({
    id: String((pageIndex + 1) * 100 + index + 1),
    marker: String(note.num),
    blocks: groupIntoBlocks(analyzeChars(note.chars)),
  }))
}

interface NoteLines {
  rule?: ShapeStroke
  lines: readonly RawLine[]
}

/** All lines at the foot of the page that are smaller than its text. */
function smallLinesBelow(lines: readonly RawLine[], bodyFont: number): readonly RawLine[] {
  const isSmall = (line: RawLine) => sizeOf(line) <= NOTE_FONT_RATIO * bodyFont
  return lines.slice(lines.findLastIndex(line => !isSmall(line)) + 1)
}

function sizeOf({ chars }: RawLine): number {
  return median(chars.filter(isPrintable).map(char => char.fontSize))
}

/** From the top. */
function separatorsOf(strokes: readonly ShapeStroke[], textLeft: number, widthPt: number, heightPt: number): ShapeStroke[] {
  return strokes
    .filter(({ box, orientation, widthPt: thickness }) => {
      const length = rectWidth(box)
      return (
        orientation === 'h' &&
        thickness <= SEP_MAX_WIDTH_PT &&
        length >= SEP_MIN_LEN_PT &&
        length <= SEP_MAX_LEN_RATIO * widthPt &&
        box.x0 <= textLeft + SEP_LEFT_TOL_RATIO * widthPt &&
        rectCenterY(box) < SEP_MAX_Y_RATIO * heightPt
      )
    })
    .toSorted((a, b) => b.box.y1 - a.box.y1)
}

/** Nothing when the lines are no notes. */
function parseNotes(lines: readonly RawLine[], bodyFont: number, hasSmallNumbers: boolean): Notes | undefined {
  const notes: Note[] = []
  const rest: ExtractedChar[] = []
  for (const line of lines) {
    const chars = withNumberFirst(line.chars)
    const open = notes.at(-1)
    const alone = loneMarker(chars, bodyFont)
    const inline = alone === undefined ? inlineMarker(chars, hasSmallNumbers) : undefined
    if (alone !== undefined) notes.push({ num: alone, chars: [] })
    else if (inline && (!open || mayFollow(open.num, inline.num))) notes.push(inline)
    else if (open) open.chars.push(...chars)
    else rest.push(...chars)
  }
  const isInOrder = notes.every((note, index) => index === 0 || mayFollow(notes[index - 1]!.num, note.num))
  const [first] = notes
  const isNotes =
    first !== undefined &&
    notes.length <= MARKER_MAX_NOTES &&
    first.num >= 1 &&
    first.num <= MARKER_MAX_START &&
    isInOrder &&
    notes.every(note => note.chars.some(isPrintable)) &&
    (rest.length === 0 || isNoteText(rest, first.chars, bodyFont))
  return isNotes ? { notes, rest } : undefined
}

/** Text from the right has its number at the right, wherever that comes among the characters. */
function withNumberFirst(line: ExtractedChar[]): ExtractedChar[] {
  if (!line.some(char => isRtlScript(char.script))) return line
  const edge = Math.max(...line.filter(char => isPrintable(char) && !isDigit(char)).map(char => char.box.x1))
  const isNumber = (char: ExtractedChar) => isDigit(char) && char.box.x0 >= edge
  return [...line.filter(isNumber), ...line.filter(char => !isNumber(char))]
}

/** As small as the notes, and just above them. */
function isNoteText(rest: readonly ExtractedChar[], note: readonly ExtractedChar[], bodyFont: number): boolean {
  const size = median(note.filter(isPrintable).map(char => char.fontSize))
  const isAlike = rest.every(char => !isPrintable(char) || Math.abs(char.fontSize - size) <= SAME_SIZE_TOL * size)
  const gap = Math.min(...rest.map(char => char.originY)) - Math.max(...note.map(char => char.originY))
  return isAlike && size < bodyFont && gap <= MAX_PITCH_EMS * size
}

/** Notes may begin anew, and one number may stand for several. */
function mayFollow(previous: number, next: number): boolean {
  return next === previous + 1 || next === previous || next === 1
}

/** The number of a line that holds nothing else. */
function loneMarker(line: readonly ExtractedChar[], bodyFont: number): number | undefined {
  const printable = line.filter(isPrintable)
  const isMarker = printable.length <= MARKER_MAX_DIGITS && printable.every(char => char.fontSize <= MARKER_FONT_RATIO * bodyFont)
  if (!isMarker) return undefined
  return printable.every(isDigit) ? digitValue(printable) : romanNumber(printable.map(char => char.text).join(''))
}

/** The number that a line begins with. */
function inlineMarker(line: readonly ExtractedChar[], isSmall: boolean): Note | undefined {
  const start = line.findIndex(isPrintable)
  const length = line.slice(start).findIndex(char => !isDigit(char))
  const digits = line.slice(start, start + length)
  const rest = line.slice(start + length)
  const text = rest.filter(isPrintable)
  if (length < 1 || length > MARKER_MAX_DIGITS || text.length === 0) return undefined
  const maxSize = isSmall ? MARKER_FONT_RATIO * median(text.map(char => char.fontSize)) : Infinity
  return digits.every(char => char.fontSize <= maxSize) ? { num: digitValue(digits), chars: rest } : undefined
}

/** Notes without a mark in the text are referred to at its end. */
function withReferences(body: ExtractedChar[], notes: readonly IrFootnote[]): ExtractedChar[] {
  const last = body.findLast(isPrintable)!
  const gone = new Set<ExtractedChar>()
  const added: ExtractedChar[] = []
  for (const { id, marker } of notes) {
    const [mark, ...others] = findAnchor(body, Number(marker))
    if (mark) Object.assign(mark, { noteRef: id, text: '' })
    else added.push(referenceAfter(last, id))
    for (const char of others) gone.add(char)
  }
  return body.flatMap(char => (gone.has(char) ? [] : char === last ? [char, ...added] : char))
}

function findAnchor(body: readonly ExtractedChar[], num: number): ExtractedChar[] {
  const length = String(num).length
  for (const [index, first] of body.entries()) {
    if (!isFreeDigit(first)) continue
    const digits = [first]
    while (digits.length < length && isFreeDigit(body[index + digits.length])) digits.push(body[index + digits.length]!)
    if (digitValue(digits) !== num) continue
    // In text from the right what stands beside the mark may come before or after it. The marks of some publishers are in brackets.
    const beside = [body.slice(0, index).findLast(isLetter), body.slice(index + digits.length).find(isLetter)]
    const isMark = beside.some(
      char =>
        char !== undefined &&
        first.originY >= char.originY + ANCHOR_RAISE_RATIO * char.fontSize &&
        first.originY < char.originY + char.fontSize &&
        first.fontSize <= ANCHOR_FONT_RATIO * char.fontSize,
    )
    if (isMark) return digits
  }
  return []
}

function isLetter(char: ExtractedChar): boolean {
  return isPrintable(char) && !BRACKETS.includes(char.text)
}

function isFreeDigit(char: ExtractedChar | undefined): boolean {
  return char !== undefined && char.noteRef === undefined && isDigit(char)
}

function referenceAfter(char: ExtractedChar, noteRef: string): ExtractedChar {
  const { box, looseBox } = char
  return {
    ...char,
    text: '',
    noteRef,
    box: { ...box, x0: box.x1 },
    looseBox: { ...looseBox, x0: looseBox.x1 },
    originX: looseBox.x1,
    isGenerated: true,
  }
}
