// Goes through the drawing of a page as a reader does: what holds at each place, and what is put there. What the operators mean stands in
// `read-marks.ts`.

import { IDENTITY, mapPoint, rectAround, rectUnionAll, type Matrix, type Point, type Rect } from '../../layout/measures'

/** What holds at a place of the drawing. Colours and fonts are kept in the drawing's own words. */
export interface DrawingState {
  /** From the drawing's numbers to those of the page. */
  matrix: Matrix
  fill: string
  stroke: string
  font: string
  sizePt: number
  letterGap: number
  wordGap: number
  /** In percent. */
  width: number
  leading: number
  rise: number
  mode: number
  /** Where the line of text begins. */
  line: Matrix
  /** Nothing is drawn outside of it. */
  clip?: Rect
}

export interface TextMark {
  kind: 'text'
  /** With its operands. */
  from: number
  to: number
  state: DrawingState
  /** What is shown, with the operator "Tj" or "TJ". */
  shown: string
  /** What else the operator does. */
  rest: string
  /** The text begins where the one before it ends. */
  goesOn: boolean
  /** How far before it the drawing goes along the line, since the text before it or the start of the line. */
  lead: number
  /** The part of `lead` that belongs to the operator itself. */
  ownLead: number
  /** The start of the text object around it. */
  begin: number
  end: number
  /** The innermost one that marks its words. */
  tag: Tag | undefined
}

export interface PictureMark {
  kind: 'image'
  from: number
  to: number
  state: DrawingState
  begin: number
  end: number
  tag: Tag | undefined
}

/** What is painted by its outline: a rule, an area, a drawn bullet. */
export interface ShapeMark extends Word {
  box: Rect
  /** From the drawing's numbers to those of the page. */
  matrix: Matrix
}

/** A word of the drawing with its operands. */
export interface Word {
  from: number
  to: number
}

/** What begins a marked part. Thousands of marks may have thousands around them, so they share these. */
export interface Tag extends Word {
  outer: Tag | undefined
}

/** A drawing that is called by its name. */
export interface Call extends Word {
  name: string
  state: DrawingState
}

/** A place between two objects at which something else may be drawn. */
export interface Gap {
  at: number
  state: DrawingState
}

export interface ReadDrawing {
  marks: (TextMark | PictureMark)[]
  shapes: ShapeMark[]
  calls: Call[]
  gaps: Gap[]
  /** How many states are still kept at the end, and the places of words that take back one more than was kept. */
  open: number
  /** So is a text object. */
  isInText: boolean
  surplus: Word[]
}

const START: DrawingState = {
  matrix: IDENTITY,
  fill: '0 g',
  stroke: '0 G',
  font: '',
  sizePt: 0,
  letterGap: 0,
  wordGap: 0,
  width: 100,
  leading: 0,
  rise: 0,
  mode: 0,
  line: IDENTITY,
}

interface Operand {
  kind: 'number' | 'name' | 'string' | 'open' | 'close'
  from: number
  to: number
}

export class DrawingReader {
  readonly marks: (TextMark | PictureMark)[] = []
  readonly shapes: ShapeMark[] = []
  readonly calls: Call[] = []
  readonly gaps: Gap[] = [{ at: 0, state: START }]
  readonly surplus: Word[] = []
  readonly kept: DrawingState[] = []
  /** Of the next operator. */
  operands: Operand[] = []
  state = START
  tag: Tag | undefined
  /** The start of the text object that is open. */
  begin = -1
  clips = false
  /** The start of a picture that stands in the drawing itself. */
  inlinePicture = -1

  readonly #text: string
  readonly #isPicture: (name: string) => boolean
  #path: Rect[] = []
  #pathFrom = 0
  #inObject: TextMark[] = []
  #goesOn = false
  #lead = 0

  constructor(text: string, isPicture: (name: string) => boolean) {
    this.#text = text
    this.#isPicture = isPicture
  }

  /** The operands that are numbers. */
  numbers(): number[] {
    return this.operands.flatMap(operand => (operand.kind === 'number' ? this.#numberOf(operand) : []))
  }

  /** The last operand that is a name. */
  name(): string {
    const operand = this.operands.findLast(({ kind }) => kind === 'name')
    return operand ? this.words(operand) : ''
  }

  words({ from, to }: Word): string {
    return this.#text.slice(from, to)
  }

  set(change: Partial<DrawingState>): void {
    this.state = { ...this.state, ...change }
  }

  restore(from: number, to: number): void {
    const before = this.kept.pop()
    if (before) this.state = before
    else this.surplus.push({ from, to })
    this.#addGap(to)
  }

  beginText(at: number): void {
    this.begin = at
    this.#inObject = []
    this.beginLine(IDENTITY)
  }

  endText(at: number): void {
    for (const mark of this.#inObject) mark.end = at
    this.#inObject = []
    this.begin = -1
    this.#addGap(at)
  }

  beginLine(line: Matrix): void {
    this.set({ line })
    this.#goesOn = false
    this.#lead = 0
  }

  moveLine(x: number, y: number): void {
    this.beginLine(movedTo(this.state.line, x, y))
  }

  /** `before` is what else the operator does. */
  show(from: number, to: number, before = ''): void {
    const { state, begin, tag, operands } = this
    const pieces = operands.filter(({ kind }) => kind === 'string')
    const isList = operands[0]?.kind === 'open'
    let ownLead = 0
    let hasWords = false
    for (const operand of isList ? operands : pieces.slice(-1)) {
      if (operand.kind === 'string') hasWords ||= !isEmptyString(this.words(operand))
      else if (operand.kind === 'number' && !hasWords) ownLead -= (this.#numberOf(operand) / 1000) * state.sizePt * (state.width / 100)
    }
    this.#lead += ownLead
    if (!hasWords || state.font === '') return
    const shown = isList ? `${this.#text.slice(operands[0]!.from, operands.at(-1)!.to)} TJ` : `${this.words(pieces.at(-1)!)} Tj`
    const [goesOn, lead] = [this.#goesOn, this.#lead]
    const mark: TextMark = { kind: 'text', from, to, state, shown, rest: before, goesOn, lead, ownLead, begin, end: to, tag }
    this.marks.push(mark)
    this.#inObject.push(mark)
    this.#goesOn = true
    this.#lead = 0
  }

  /** By pairs of numbers. */
  addToPath(from: number, points: readonly number[]): void {
    if (this.#path.length === 0) this.#pathFrom = from
    const corners: Point[] = []
    for (let at = 0; at + 1 < points.length; at += 2) corners.push(mapPoint(this.state.matrix, { x: points[at]!, y: points[at + 1]! }))
    const box = rectAround(corners)
    if (box) this.#path.push(box)
  }

  paint(to: number): void {
    // What clips the rest has to stay.
    if (this.#path.length > 0 && !this.clips)
      this.shapes.push({ from: this.#pathFrom, to, box: rectUnionAll(this.#path), matrix: this.state.matrix })
    this.endPath()
  }

  endPath(): void {
    if (this.clips && this.#path.length > 0) this.set({ clip: common(this.state.clip, rectUnionAll(this.#path)) })
    this.#path = []
    this.clips = false
  }

  call(from: number, to: number): void {
    const name = this.name().slice(1)
    if (this.#isPicture(name)) this.#addPicture(from, to)
    else if (this.begin < 0) this.calls.push({ name, from, to, state: this.state })
  }

  endInlinePicture(at: number): void {
    if (this.inlinePicture >= 0) this.#addPicture(this.inlinePicture, at)
    this.inlinePicture = -1
  }

  #addPicture(from: number, to: number): void {
    const { state, begin, tag } = this
    this.marks.push({ kind: 'image', from, to, state, begin: begin < 0 ? from : begin, end: to, tag })
    this.#addGap(to)
  }

  #addGap(at: number): void {
    if (this.begin < 0) this.gaps.push({ at, state: this.state })
  }

  #numberOf(operand: Operand): number {
    return Number.parseFloat(this.words(operand)) || 0
  }
}

/** Begins there instead. */
export function movedTo(matrix: Matrix, x: number, y: number): Matrix {
  const { x: e, y: f } = mapPoint(matrix, { x, y })
  return { ...matrix, e, f }
}

function isEmptyString(written: string): boolean {
  return /^(?:\(\)|<\s*>)$/.test(written)
}

function common(one: Rect | undefined, other: Rect): Rect {
  if (!one) return other
  return { x0: Math.max(one.x0, other.x0), y0: Math.max(one.y0, other.y0), x1: Math.min(one.x1, other.x1), y1: Math.min(one.y1, other.y1) }
}
