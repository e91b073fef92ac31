// A changed text or picture takes the place of the old one in the drawing of its page. Every other word of the drawing stays as it is, and
// means what it meant.

import {
  IDENTITY,
  composeMatrix,
  mapPoint,
  rectCenterY,
  rectHeight,
  rectUnionAll,
  rectWidth,
  type Matrix,
  type Point,
  type Rect,
} from '../../layout/measures'
import {
  movedTo,
  type DrawingState,
  type Gap,
  type ReadDrawing,
  type ShapeMark,
  type Tag,
  type TextMark,
  type Word,
} from './drawing-reader'

/** What becomes of a text or a picture of the page. */
export interface MarkFate {
  /** Where it begins on the page. */
  at: Point
  /** How it moves; 'gone' when it is drawn no more, and 'redrawn' when something takes its place that says the same. */
  fate: 'stays' | 'gone' | 'redrawn' | Point
}

/** Something new on the page. */
export interface AddedPiece {
  /** The mark beside which it is drawn; nothing for what lies over all others. */
  beside?: number
  isBefore?: boolean
  /** What it covers. */
  box: Rect
  /** A text with all that it needs, or other drawing, which keeps to itself and is drawn with the page's own numbers. */
  drawn: NewText | string
}

export interface NewText {
  matrix: Matrix
  state: DrawingState
  shown: string
}

/** A line of text that goes elsewhere, with its bullet and its rules. */
export interface LineShift {
  line: Rect
  by: Point
  /** Only some of its words: the bullet is none of theirs. */
  isPart?: boolean
}

interface DrawingChanges {
  fates: readonly MarkFate[]
  added: readonly AddedPiece[]
  shifts: readonly LineShift[]
}

/** The words of the drawing do not fit what is on the page. */
export class SpliceError extends Error {}

interface Splice extends Word {
  insert: string
}

/** A box may be a little larger than what it holds. */
const CLIP_TOLERANCE_PT = 1
/** Letters that leave their line cannot be followed. */
const MOST_OFF_LINE = 0.1
const HARDLY_TURNED = 0.0001
// Shares of a line's height.
const BELOW_LINE = 0.2
const HARDLY_OVER = 0.2
const MOST_HEIGHT = 1.3
const BULLET_GAP = 3

/** `withoutWords` gives a tag without the words that readers take for those of the page. */
export function spliceDrawing(
  content: Uint8Array,
  drawing: ReadDrawing,
  { fates, added, shifts }: DrawingChanges,
  withoutWords: (tag: string) => string,
): Uint8Array {
  const text = Buffer.from(content.buffer, content.byteOffset, content.length).toString('latin1')
  const { inText, between, above } = placesOf(added, drawing)
  const splices = [
    ...between,
    ...drawing.shapes.flatMap(shape => moveShape(shape, shifts)),
    ...drawing.marks.flatMap((_, index) => changeMark(drawing.marks, index, fates, inText.get(index))),
    ...tagsOfGone(drawing.marks, fates).map(({ from, to }) => ({ from, to, insert: withoutWords(text.slice(from, to)) })),
    ...(above.length > 0 ? drawAbove(drawing, text.length, above) : []),
  ]
  return Buffer.from(applied(text, splices), 'latin1')
}

/** Texts that are drawn by the text object of a mark. */
interface BesideMark {
  before: NewText[]
  after: NewText[]
}

/** A new text goes into the text object beside it, if nothing cuts it off there; else between two objects, or above all. */
function placesOf(
  added: readonly AddedPiece[],
  { marks, gaps }: ReadDrawing,
): { inText: ReadonlyMap<number, BesideMark>; between: Splice[]; above: string[] } {
  const inText = new Map<number, BesideMark>()
  const between: Splice[] = []
  const above: string[] = []
  for (const { beside, isBefore = false, box, drawn } of added) {
    const mark = beside === undefined ? undefined : marks[beside]!
    if (mark?.kind === 'text' && typeof drawn !== 'string' && hasRoom(mark.state, box)) {
      const pieces = inText.get(beside!) ?? { before: [], after: [] }
      pieces[isBefore ? 'before' : 'after'].push(drawn)
      inText.set(beside!, pieces)
      continue
    }
    const gap = mark && gapFor(gaps, box, isBefore ? { to: mark.begin } : { from: mark.end })
    const written = writeAlone(drawn, gap?.state)
    if (gap) between.push({ from: gap.at, to: gap.at, insert: `\n${written}\n` })
    else above.push(written)
  }
  return { inText, between, above }
}

function moveShape({ from, to, box, matrix }: ShapeMark, shifts: readonly LineShift[]): Splice[] {
  const by = shiftOf(box, shifts)
  const back = by && inverseOf(matrix)
  if (!back) return []
  const moved = composeMatrix(back, composeMatrix({ ...IDENTITY, e: by.x, f: by.y }, matrix))
  return [
    { from, to: from, insert: `q ${matrixText(moved)} cm ` },
    { from: to, to, insert: ' Q ' },
  ]
}

function changeMark(marks: ReadDrawing['marks'], index: number, fates: readonly MarkFate[], beside: BesideMark | undefined): Splice[] {
  const mark = marks[index]!
  const { at, fate } = fates[index]!
  if (fate === 'stays' && !beside) return []
  if (mark.kind === 'image') {
    if (fate !== 'gone' && fate !== 'redrawn') throw new SpliceError('a picture is drawn anew when it moves')
    return [{ from: mark.from, to: mark.to, insert: '' }]
  }
  // What others only follow is written as it was, to the last digit.
  const isSame = fate === 'stays' && beside?.before.length === 0
  const isLeft = isSame || fate === 'gone' || fate === 'redrawn'
  const own = isLeft ? [] : [ownText(mark, at, fate === 'stays' ? { x: 0, y: 0 } : fate)]
  const drawn = [...(beside?.before ?? []), ...own, ...(beside?.after ?? [])]
  const next = marks[index + 1]
  const goesOn = next?.kind === 'text' && next.goesOn && next.begin === mark.begin
  const insert = [
    mark.rest,
    ...(isSame ? [mark.shown] : []),
    ...drawn.map(piece => writeInText(piece, mark.state)),
    // The place where the line begins, from which other lines count theirs.
    drawn.every(piece => alongLine(piece, mark.state)) ? '0 0 Td' : `${matrixText(mark.state.line)} Tm`,
    ...(goesOn ? [advanceTo(mark.state, next, fates[index + 1]!.at)] : []),
  ]
  return [{ from: mark.from, to: mark.to, insert: ` ${insert.join(' ')} ` }]
}

function tagsOfGone(marks: ReadDrawing['marks'], fates: readonly MarkFate[]): Tag[] {
  const tags = new Set<Tag>()
  for (const [index, mark] of marks.entries()) {
    if (fates[index]!.fate !== 'gone') continue
    for (let { tag } = mark; tag && !tags.has(tag); tag = tag.outer) tags.add(tag)
  }
  return [...tags]
}

/** With the page's own numbers, whatever the drawing has left open or closed too often. */
function drawAbove({ open, isInText, surplus }: ReadDrawing, end: number, above: readonly string[]): Splice[] {
  return [
    ...surplus.map(({ from, to }) => ({ from, to, insert: '' })),
    { from: 0, to: 0, insert: 'q\n' },
    { from: end, to: end, insert: `\n${isInText ? 'ET ' : ''}${'Q '.repeat(open + 1)}\n${above.join('\n')}\n` },
  ]
}

function applied(text: string, splices: readonly Splice[]): string {
  let at = 0
  const parts: string[] = []
  for (const { from, to, insert } of splices.toSorted((one, other) => one.from - other.from || one.to - other.to)) {
    if (from < at) throw new SpliceError('two changes meet')
    parts.push(text.slice(at, from), insert)
    at = to
  }
  return [...parts, text.slice(at)].join('')
}

/** Nothing for what belongs to none of the lines. */
export function shiftOf(box: Rect, shifts: readonly LineShift[]): Point | undefined {
  return shifts.find(shift => goesWith(box, shift))?.by
}

/** A bullet before the line, or a rule under, through or behind its words. Those of tables are longer. */
function goesWith(box: Rect, { line, isPart }: LineShift): boolean {
  const height = rectHeight(line)
  const y = rectCenterY(box)
  if (y < line.y0 - BELOW_LINE * height || y > line.y1 || rectHeight(box) > MOST_HEIGHT * height) return false
  const isBullet = !isPart && rectWidth(box) < height && box.x1 <= line.x0 + HARDLY_OVER * height && box.x0 > line.x0 - BULLET_GAP * height
  return isBullet || (box.x0 >= line.x0 - HARDLY_OVER * height && box.x1 <= line.x1 + HARDLY_OVER * height)
}

function hasRoom({ clip }: DrawingState, box: Rect): boolean {
  if (!clip) return true
  const all = rectUnionAll([clip, box])
  return (
    clip.x0 - all.x0 < CLIP_TOLERANCE_PT &&
    clip.y0 - all.y0 < CLIP_TOLERANCE_PT &&
    all.x1 - clip.x1 < CLIP_TOLERANCE_PT &&
    all.y1 - clip.y1 < CLIP_TOLERANCE_PT
  )
}

/** The nearest place that lets all of it be seen. */
function gapFor(gaps: readonly Gap[], box: Rect, { from = 0, to = Infinity }: { from?: number; to?: number }): Gap | undefined {
  const isOpen = ({ at, state }: Gap): boolean => at >= from && at <= to && hasRoom(state, box) && inverseOf(state.matrix) !== undefined
  return to === Infinity ? gaps.find(isOpen) : gaps.findLast(isOpen)
}

/** As it was, with its first letter at its old place and then moved. */
function ownText({ state, shown, ownLead }: TextMark, { x, y }: Point, by: Point): NewText {
  const axes = composeMatrix(state.matrix, state.line)
  return { matrix: movedTo({ ...axes, e: x + by.x, f: y + by.y }, -ownLead, -state.rise), state, shown }
}

/** Over what a text object has drawn so far. Its fonts and colours count for the texts after it, so they are chosen again. */
function writeInText(piece: NewText, here: DrawingState): string {
  const { matrix, state, shown } = piece
  const along = alongLine(piece, here)
  if (!along) return [...changes(here, state), `${placed(matrix, here)} Tm`, shown, ...changes(state, here)].join(' ')
  return [...changes(here, along.state), '0 0 Td', advance(along.state, along.x), shown, ...changes(along.state, here)].join(' ')
}

/**
 * How a text is drawn from the start of the line in which it stands; nothing for one that is turned against it. The line itself stays where
 * it is then, to the last digit: rounded, whole paragraphs below it would look a hair different.
 */
function alongLine({ matrix, state }: NewText, here: DrawingState): { state: DrawingState; x: number } | undefined {
  const back = inverseOf(composeMatrix(here.matrix, here.line))
  if (!back) throw new SpliceError('the line has no room for letters')
  const { a, b, c, d, e, f } = composeMatrix(back, matrix)
  if (a <= 0 || d <= 0 || Math.abs(b) > HARDLY_TURNED * d || Math.abs(c) > HARDLY_TURNED * d || state.sizePt === 0) return undefined
  const { sizePt, letterGap, wordGap, rise, width } = state
  const scaled = {
    sizePt: sizePt * d,
    letterGap: letterGap * d,
    wordGap: wordGap * d,
    rise: rounded(rise * d + f),
    width: rounded((width * a) / d),
  }
  return { state: { ...state, ...scaled }, x: e }
}

/** PDFium's numbers have seven digits. */
function rounded(value: number): number {
  return Math.round(value * 1000) / 1000
}

function advance({ sizePt, width }: DrawingState, x: number): string {
  const unit = sizePt * (width / 100)
  if (unit === 0) throw new SpliceError('the letters have no size')
  // Most pages have whole numbers here, which PDFium's are no longer.
  return `[${numberText(Math.round((-100_000 * x) / unit) / 100)}] TJ`
}

function writeAlone(drawn: NewText | string, here?: DrawingState): string {
  if (typeof drawn !== 'string') {
    const { matrix, state, shown } = drawn
    const looks = here ? changes(here, state) : allOf(state)
    return ['q BT', ...looks, `${here ? placed(matrix, here) : matrixText(matrix)} Tm`, shown, 'ET Q'].join(' ')
  }
  const back = here && inverseOf(here.matrix)
  return back ? `q ${matrixText(back)} cm ${drawn} Q` : `q ${drawn} Q`
}

function placed(matrix: Matrix, { matrix: outer }: DrawingState): string {
  const back = inverseOf(outer)
  if (!back) throw new SpliceError('the drawing has no room for letters')
  return matrixText(composeMatrix(back, matrix))
}

const LOOKS: readonly ((state: DrawingState) => string)[] = [
  ({ fill }) => fill,
  ({ stroke }) => stroke,
  ({ font, sizePt }) => (font === '' ? '' : `${font} ${numberText(sizePt)} Tf`),
  ({ letterGap }) => `${numberText(letterGap)} Tc`,
  ({ wordGap }) => `${numberText(wordGap)} Tw`,
  ({ width }) => `${numberText(width)} Tz`,
  ({ rise }) => `${numberText(rise)} Ts`,
  ({ mode }) => `${mode} Tr`,
]

/** What leads from one to the other. */
function changes(from: DrawingState, to: DrawingState): string[] {
  return LOOKS.flatMap(write => (write(from) === write(to) ? [] : write(to)))
}

function allOf(state: DrawingState): string[] {
  return LOOKS.map(write => write(state))
}

/** From the start of the line to where the next text begins, before its own gap. */
function advanceTo(here: DrawingState, { lead, state: { rise } }: TextMark, at: Point): string {
  const back = inverseOf(composeMatrix(here.matrix, here.line))
  if (!back) throw new SpliceError('the line has no room for letters')
  const { x, y } = mapPoint(back, at)
  if (Math.abs(y - rise) > MOST_OFF_LINE * Math.abs(here.sizePt)) throw new SpliceError('a text leaves its line')
  return advance(here, x - lead)
}

function inverseOf({ a, b, c, d, e, f }: Matrix): Matrix | undefined {
  const size = a * d - b * c
  if (!Number.isFinite(1 / size)) return undefined
  return { a: d / size, b: -b / size, c: -c / size, d: a / size, e: (c * f - d * e) / size, f: (b * e - a * f) / size }
}

function matrixText({ a, b, c, d, e, f }: Matrix): string {
  return [a, b, c, d, e, f].map(numberText).join(' ')
}

/** Readers know no powers of ten. */
function numberText(value: number): string {
  if (!Number.isFinite(value)) throw new SpliceError('a place is not known')
  return String(Number(value.toFixed(6))).includes('e') ? value.toFixed(6) : String(Number(value.toFixed(6)))
}
