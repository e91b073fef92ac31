// Text that does not run across the page as the rest does: stamps in the margin, marks across the page, narrow heads of tables.

import { isIdentity, isSlantOf, mapPoint, mapRect, normalizeAngle, type Matrix } from '../measures'
import type { ExtractedChar, IrLine } from '../records'

/** A turn of all that a page shows, with a shift. */
export interface PageTurn {
  matrix: Matrix
  /** What it adds to the angles of characters. */
  angle: number
}

export function turnChars({ matrix, angle }: PageTurn, chars: readonly ExtractedChar[]): void {
  // As nearly all pages are.
  if (isIdentity(matrix) && angle === 0) return
  for (const char of chars) {
    char.box = mapRect(matrix, char.box)
    char.looseBox = mapRect(matrix, char.looseBox)
    const origin = mapPoint(matrix, { x: char.originX, y: char.originY })
    char.originX = origin.x
    char.originY = origin.y
    char.angle = normalizeAngle(char.angle + angle)
  }
}

/** Each turned run holds characters of one direction. */
export function partTurnedText(chars: readonly ExtractedChar[]): { upright: readonly ExtractedChar[]; turned: ExtractedChar[][] } {
  if (chars.every(char => isSlantOf(char.angle, 0))) return { upright: chars, turned: [] }
  const upright: ExtractedChar[] = []
  const turned: ExtractedChar[][] = []
  let run = upright
  for (const char of chars) {
    // What PDFium adds has no direction of its own.
    if (!char.isGenerated) {
      if (isSlantOf(char.angle, 0)) run = upright
      else if (run === upright || !isSlantOf(char.angle, run[0]!.angle)) turned.push((run = []))
    }
    run.push(char)
  }
  return { upright, turned }
}

/** Reads a turned run as if it were upright. The lines keep their places on the page. */
export function readTurned(run: readonly ExtractedChar[], read: (chars: readonly ExtractedChar[]) => IrLine[]): IrLine[] {
  const { angle } = run[0]!
  const copies = run.map(char => ({ ...char }))
  turnChars({ matrix: rotation(angle), angle: -angle }, copies)
  const back = rotation(-angle)
  const isQuarter = Math.abs(Math.sin(2 * angle)) < 0.01
  return read(copies).map(line => {
    const box = mapRect(back, line.box)
    // Boxes of slanted letters are wider than the letters.
    const spans = line.spans.map(({ charSpacingPt, ...span }) => ({
      ...span,
      ...(isQuarter && charSpacingPt !== undefined && { charSpacingPt }),
      box: mapRect(back, span.box),
    }))
    return { ...line, box, baseline: box.y0, spans }
  })
}

/** Counterclockwise around the corner of the page. */
function rotation(angle: number): Matrix {
  const [sin, cos] = [Math.sin(angle), Math.cos(angle)]
  return { a: cos, b: sin, c: -sin, d: cos, e: 0, f: 0 }
}
