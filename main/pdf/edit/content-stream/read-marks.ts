// What a drawing puts on its page in texts and pictures: where in the drawing each of them stands, and what holds there.

import { ownEntry } from '../../../../common'
import { composeMatrix, type Matrix } from '../../layout/measures'
import { DrawingReader, type ReadDrawing } from './drawing-reader'
import { readTokens } from './read-tokens'

/** What an operator does; `from` is where its operands begin. */
type Operator = (drawing: DrawingReader, from: number, to: number) => void

/**
 * Curves give their control points too, so the box may reach a little beyond what is painted, but
 * never cuts into it.
 */
const addPoints: Operator = (drawing, from) => drawing.addToPath(from, drawing.numbers())
const paint: Operator = (drawing, _, to) => drawing.paint(to)
/**
 * Only noted here, as the path still waits for the operator that ends it: in "W n", `n` narrows
 * the clip to the path's box.
 */
const clip: Operator = drawing => void (drawing.clips = true)
/**
 * Tags form a chain, innermost first, so a mark needs to keep only one of them; EMC goes back one
 * link.
 */
const beginTag: Operator = (drawing, from, to) => void (drawing.tag = { from, to, outer: drawing.tag })
const nextLine = (drawing: DrawingReader): void => drawing.moveLine(0, -drawing.state.leading)
const setFill: Operator = (drawing, from, to) => drawing.set({ fill: drawing.words({ from, to }) })
const setStroke: Operator = (drawing, from, to) => drawing.set({ stroke: drawing.words({ from, to }) })
// A colour space is chosen first, and then a colour in it.
const setFillInSpace: Operator = (drawing, from, to) =>
  drawing.set({ fill: `${spaceOf(drawing.state.fill)} ${drawing.words({ from, to })}` })
const setStrokeInSpace: Operator = (drawing, from, to) =>
  drawing.set({ stroke: `${spaceOf(drawing.state.stroke)} ${drawing.words({ from, to })}` })

const OPERATORS: Readonly<Record<string, Operator>> = {
  // Keeping the object itself is enough, because `set` puts a new state in its place and never
  // alters the old one.
  q: ({ kept, state }) => void kept.push(state),
  Q: (drawing, from, to) => drawing.restore(from, to),
  // The new matrix works inside the one that holds already: points go through it first. With fewer
  // than six numbers nothing changes.
  cm(drawing) {
    const given = drawing.numbers()
    if (given.length >= 6) drawing.set({ matrix: composeMatrix(drawing.state.matrix, matrixOf(given)) })
  },
  Do: (drawing, from, to) => drawing.call(from, to),
  BI: (drawing, from) => void (drawing.inlinePicture = from),

  // Texts.
  BT: (drawing, from) => drawing.beginText(from),
  ET: (drawing, _, to) => drawing.endText(to),
  // The name keeps its slash, so font and size can be written back as they are. Whichever is
  // missing stays as it was.
  Tf: drawing => drawing.set({ font: drawing.name() || drawing.state.font, sizePt: drawing.numbers().at(-1) ?? drawing.state.sizePt }),
  Tc: drawing => drawing.set({ letterGap: drawing.numbers().at(-1) ?? 0 }),
  Tw: drawing => drawing.set({ wordGap: drawing.numbers().at(-1) ?? 0 }),
  Tz: drawing => drawing.set({ width: drawing.numbers().at(-1) ?? 100 }),
  TL: drawing => drawing.set({ leading: drawing.numbers().at(-1) ?? 0 }),
  Ts: drawing => drawing.set({ rise: drawing.numbers().at(-1) ?? 0 }),
  Tr: drawing => drawing.set({ mode: drawing.numbers().at(-1) ?? 0 }),
  Td(drawing) {
    const [x = 0, y = 0] = drawing.numbers().slice(-2)
    drawing.moveLine(x, y)
  },
  TD(drawing) {
    const [x = 0, y = 0] = drawing.numbers().slice(-2)
    // Later lines use this leading: after "0 -14 TD" it is 14, and T* goes down by 14 again.
    drawing.set({ leading: -y })
    drawing.moveLine(x, y)
  },
  Tm(drawing) {
    const given = drawing.numbers()
    if (given.length >= 6) drawing.beginLine(matrixOf(given))
  },
  'T*': nextLine,
  Tj: (drawing, from, to) => drawing.show(from, to),
  TJ: (drawing, from, to) => drawing.show(from, to),
  "'"(drawing, from, to) {
    // The line has to move first: this resets the lead, and the text then no longer counts as
    // going on from the one before it. "T* " is handed on so that the move outlasts a rewritten
    // text.
    nextLine(drawing)
    drawing.show(from, to, 'T* ')
  },
  '"'(drawing, from, to) {
    const [wordGap = 0, letterGap = 0] = drawing.numbers()
    drawing.set({ wordGap, letterGap })
    nextLine(drawing)
    drawing.show(from, to, `${wordGap} Tw ${letterGap} Tc T* `)
  },

  // Outlines.
  re(drawing, from) {
    const [x = 0, y = 0, width = 0, height = 0] = drawing.numbers().slice(-4)
    // All four corners are given, since a turned matrix maps two opposite ones to too small a box.
    drawing.addToPath(from, [x, y, x + width, y, x, y + height, x + width, y + height])
  },
  ...named('m l c v y', addPoints),
  ...named('S s f F f* B B* b b*', paint),
  n: drawing => drawing.endPath(),
  ...named('W W*', clip),

  // Colours.
  ...named('g rg k cs', setFill),
  ...named('G RG K CS', setStroke),
  ...named('sc scn', setFillInSpace),
  ...named('SC SCN', setStrokeInSpace),

  // Parts that are marked.
  ...named('BDC BMC', beginTag),
  EMC: drawing => void (drawing.tag = drawing.tag?.outer),
}

function named(names: string, operator: Operator): Record<string, Operator> {
  return Object.fromEntries(names.split(' ').map(name => [name, operator]))
}

/** `isPicture` tells pictures among the drawings that are called by name. */
export function readMarks(content: Uint8Array, isPicture: (name: string) => boolean): ReadDrawing {
  // Latin-1 makes one character of each byte, so the places of the tokens are also places in this
  // string.
  const drawing = new DrawingReader(Buffer.from(content.buffer, content.byteOffset, content.length).toString('latin1'), isPicture)
  readTokens(content, (kind, from, to) => {
    if (kind !== 'operator' && kind !== 'image') {
      drawing.operands.push({ kind, from, to })
      return
    }
    if (kind === 'image') drawing.endInlinePicture(to)
    else {
      // Returning early keeps the operands gathered so far; otherwise a `true` within the
      // properties of a BDC would make its tag begin too late.
      const name = drawing.words({ from, to })
      // These are values.
      if (name === 'true' || name === 'false' || name === 'null') return
      // The span starts at the first operand: for "1 0 0 rg" it covers all four words. Unknown
      // operators do nothing, but their operands are dropped below all the same.
      ownEntry(OPERATORS, name)?.(drawing, drawing.operands[0]?.from ?? from, to)
    }
    drawing.operands = []
  })
  const { marks, shapes, calls, gaps, kept, begin, surplus } = drawing
  return { marks, shapes, calls, gaps, open: kept.length, isInText: begin >= 0, surplus }
}

/** The words that choose a colour space; a colour of a space that needs no choice takes its place. */
function spaceOf(color: string): string {
  // From "/Cs1 cs 0.5 sc" only "/Cs1 cs" is kept, so a following "1 sc" replaces the colour rather
  // than being added to it.
  return /^\/\S+\s+(?:cs|CS)/.exec(color)?.[0] ?? color
}

/**
 * Callers make sure that there are at least six numbers; the cast relies on it.
 */
function matrixOf(numbers: readonly number[]): Matrix {
  const [a, b, c, d, e, f] = numbers.slice(-6) as [number, number, number, number, number, number]
  return { a, b, c, d, e, f }
}
