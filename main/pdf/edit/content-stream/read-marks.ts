// What a drawing puts on its page in texts and pictures: where in the drawing each of them stands, and what holds there.

import { ownEntry } from '../../../../common'
import { IDENTITY, composeMatrix, mapPoint, rectAround, rectUnionAll, type Matrix, type Point, type Rect } from '../../layout/measures'
import { readTokens } from './read-tokens'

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

/** `isPicture` tells pictures among the drawings that are called by name. */
export function readMarks(content: Uint8Array, isPicture: (name: string) => boolean): ReadDrawing {
  const text = Buffer.from(content.buffer, content.byteOffset, content.length).toString('latin1')
  const marks: (TextMark | PictureMark)[] = []
  const shapes: ShapeMark[] = []
  const calls: Call[] = []
  const gaps: Gap[] = [{ at: 0, state: START }]
  const surplus: Word[] = []
  const kept: DrawingState[] = []
  let tag: Tag | undefined
  let state = START
  let operands: Operand[] = []
  let path: Rect[] = []
  let pathFrom = 0
  let clips = false
  /** The start of the text object that is open. */
  let begin = -1
  let inObject: TextMark[] = []
  let goesOn = false
  let lead = 0
  let inlinePicture = -1

  const raw = ({ from, to }: Operand): string => text.slice(from, to)
  const numbers = (): number[] => operands.flatMap(operand => (operand.kind === 'number' ? Number.parseFloat(raw(operand)) || 0 : []))
  const set = (change: Partial<DrawingState>): void => void (state = { ...state, ...change })
  const beginLine = (line: Matrix): void => {
    set({ line })
    goesOn = false
    lead = 0
  }
  const nextLine = (): void => beginLine(movedTo(state.line, 0, -state.leading))
  const addToPath = (from: number, ...points: number[]): void => {
    if (path.length === 0) pathFrom = from
    const corners: Point[] = []
    for (let at = 0; at + 1 < points.length; at += 2) corners.push(mapPoint(state.matrix, { x: points[at]!, y: points[at + 1]! }))
    const box = rectAround(corners)
    if (box) path.push(box)
  }
  const endPath = (): void => {
    if (clips && path.length > 0) set({ clip: common(state.clip, rectUnionAll(path)) })
    path = []
    clips = false
  }
  const paint = (_: number, to: number): void => {
    // What clips the rest has to stay.
    if (path.length > 0 && !clips) shapes.push({ from: pathFrom, to, box: rectUnionAll(path), matrix: state.matrix })
    endPath()
  }
  const show = (from: number, to: number, before = ''): void => {
    const pieces = operands.filter(({ kind }) => kind === 'string')
    const isList = operands[0]?.kind === 'open'
    let ownLead = 0
    let hasWords = false
    for (const operand of isList ? operands : pieces.slice(-1)) {
      if (operand.kind === 'string') hasWords ||= !isEmptyString(raw(operand))
      else if (operand.kind === 'number' && !hasWords)
        ownLead -= ((Number.parseFloat(raw(operand)) || 0) / 1000) * state.sizePt * (state.width / 100)
    }
    lead += ownLead
    if (!hasWords || state.font === '') return
    const shown = isList ? `${text.slice(operands[0]!.from, operands.at(-1)!.to)} TJ` : `${raw(pieces.at(-1)!)} Tj`
    const mark: TextMark = {
      kind: 'text',
      from,
      to,
      state,
      shown,
      rest: before,
      goesOn,
      lead,
      ownLead,
      begin,
      end: to,
      tag,
    }
    marks.push(mark)
    inObject.push(mark)
    goesOn = true
    lead = 0
  }
  const gapAt = (at: number): void => {
    if (begin < 0) gaps.push({ at, state })
  }

  const operators: Record<string, (from: number, to: number) => void> = {
    q: () => void kept.push(state),
    Q(from, to) {
      const before = kept.pop()
      if (before) state = before
      else surplus.push({ from, to })
      gapAt(to)
    },
    cm() {
      const given = numbers()
      if (given.length >= 6) set({ matrix: composeMatrix(state.matrix, matrixOf(given)) })
    },
    BT(from) {
      begin = from
      inObject = []
      beginLine(IDENTITY)
    },
    ET(_, to) {
      for (const mark of inObject) mark.end = to
      inObject = []
      begin = -1
      gapAt(to)
    },
    Tf() {
      const name = operands.find(({ kind }) => kind === 'name')
      set({ font: name ? raw(name) : state.font, sizePt: numbers().at(-1) ?? state.sizePt })
    },
    Tc: () => set({ letterGap: numbers().at(-1) ?? 0 }),
    Tw: () => set({ wordGap: numbers().at(-1) ?? 0 }),
    Tz: () => set({ width: numbers().at(-1) ?? 100 }),
    TL: () => set({ leading: numbers().at(-1) ?? 0 }),
    Ts: () => set({ rise: numbers().at(-1) ?? 0 }),
    Tr: () => set({ mode: numbers().at(-1) ?? 0 }),
    Td() {
      const [x = 0, y = 0] = numbers().slice(-2)
      beginLine(movedTo(state.line, x, y))
    },
    TD() {
      const [x = 0, y = 0] = numbers().slice(-2)
      set({ leading: -y })
      beginLine(movedTo(state.line, x, y))
    },
    Tm() {
      const given = numbers()
      if (given.length >= 6) beginLine(matrixOf(given))
    },
    'T*': nextLine,
    Tj: (from, to) => show(from, to),
    TJ: (from, to) => show(from, to),
    "'"(from, to) {
      nextLine()
      show(from, to, 'T* ')
    },
    '"'(from, to) {
      const [wordGap = 0, letterGap = 0] = numbers()
      set({ wordGap, letterGap })
      nextLine()
      show(from, to, `${wordGap} Tw ${letterGap} Tc T* `)
    },
    re(from) {
      const [x = 0, y = 0, width = 0, height = 0] = numbers().slice(-4)
      addToPath(from, x, y, x + width, y, x, y + height, x + width, y + height)
    },
    W: () => void (clips = true),
    'W*': () => void (clips = true),
    BDC: (from, to) => void (tag = { from, to, outer: tag }),
    BMC: (from, to) => void (tag = { from, to, outer: tag }),
    EMC: () => void (tag = tag?.outer),
    BI: from => void (inlinePicture = from),
    Do(from, to) {
      const operand = operands.findLast(({ kind }) => kind === 'name')
      const name = operand ? raw(operand).slice(1) : ''
      if (isPicture(name)) picture(from, to)
      else if (begin < 0) calls.push({ name, from, to, state })
    },
  }
  const picture = (from: number, to: number): void => {
    marks.push({ kind: 'image', from, to, state, begin: begin < 0 ? from : begin, end: to, tag })
    gapAt(to)
  }
  for (const name of ['m', 'l', 'c', 'v', 'y']) operators[name] = from => addToPath(from, ...numbers())
  for (const name of ['S', 's', 'f', 'F', 'f*', 'B', 'B*', 'b', 'b*']) operators[name] = paint
  operators['n'] = endPath
  for (const name of ['g', 'rg', 'k']) operators[name] = (from, to) => set({ fill: text.slice(from, to) })
  for (const name of ['G', 'RG', 'K']) operators[name] = (from, to) => set({ stroke: text.slice(from, to) })
  // A colour space is chosen first, and then a colour in it.
  operators['cs'] = (from, to) => set({ fill: text.slice(from, to) })
  operators['CS'] = (from, to) => set({ stroke: text.slice(from, to) })
  for (const name of ['sc', 'scn']) operators[name] = (from, to) => set({ fill: `${spaceOf(state.fill)} ${text.slice(from, to)}` })
  for (const name of ['SC', 'SCN']) operators[name] = (from, to) => set({ stroke: `${spaceOf(state.stroke)} ${text.slice(from, to)}` })

  readTokens(content, (kind, from, to) => {
    if (kind === 'image') {
      if (inlinePicture >= 0) picture(inlinePicture, to)
      inlinePicture = -1
      operands = []
    } else if (kind === 'operator') {
      const name = text.slice(from, to)
      // These are values.
      if (name === 'true' || name === 'false' || name === 'null') return
      ownEntry(operators, name)?.(operands[0]?.from ?? from, to)
      operands = []
    } else operands.push({ kind, from, to })
  })
  return { marks, shapes, calls, gaps, open: kept.length, isInText: begin >= 0, surplus }
}

/** The words that choose a colour space; a colour of a space that needs no choice takes its place. */
function spaceOf(color: string): string {
  return /^\/\S+\s+(?:cs|CS)/.exec(color)?.[0] ?? color
}

function matrixOf(numbers: readonly number[]): Matrix {
  const [a, b, c, d, e, f] = numbers.slice(-6) as [number, number, number, number, number, number]
  return { a, b, c, d, e, f }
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
