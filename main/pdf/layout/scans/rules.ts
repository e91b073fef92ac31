// The straight lines of a scan. They frame tables, and hinder whoever reads the letters between them.

import type { RgbaImage } from '../../pdfium'
import type { Rect } from '../measures'
import { brightnessOfPaper } from './pixels'

/** In points. */
const LEAST_LENGTH = 36
const MOST_THICKNESS = 3
/** Pages lie a little askew. */
const MOST_SLOPE = 0.03
/** In pixels. */
const GAP = 2
/** Rules stand alone, while areas go on beside what letters leave of them. */
const BESIDE = 3
const MOST_BESIDE = 0.5

export interface Rule {
  /** In pixels, from the upper-left corner. */
  box: Rect
  thickness: number
}

/** Ink in one row or column: `line` is its number, `from` and `to` the places in it. */
interface Run {
  line: number
  from: number
  to: number
}

/** Takes them out of the picture and of its ink. */
export function takeRules(picture: RgbaImage, ink: Uint8Array, pixelsPerPoint: number): Rule[] {
  const { rgba, width, height } = picture
  const paper = brightnessOfPaper(rgba)
  const found = [false, true].flatMap(isUpright => {
    const [lines, length, step, next] = isUpright ? [width, height, width, 1] : [height, width, 1, width]
    const runs = runsIn(ink, { lines, length, step, next }, LEAST_LENGTH * pixelsPerPoint)
    return strokesOf(runs).flatMap(stroke => {
      const rule = ruleOf(stroke, MOST_THICKNESS * pixelsPerPoint)
      const goesOn = (line: number): boolean => inkBetween(ink, line, rule!.from, rule!.to, { lines, step, next }) > MOST_BESIDE
      return rule && !goesOn(rule.first - BESIDE) && !goesOn(rule.last - 1 + BESIDE) ? [{ stroke, rule, step, next, lines, isUpright }] : []
    })
  })
  for (const { stroke, step, next, lines } of found) {
    for (const { line, from, to } of stroke) {
      // Their edges are grey.
      for (let beside = Math.max(0, line - 1); beside <= Math.min(lines - 1, line + 1); beside++) {
        for (let place = from; place < to; place++) {
          const pixel = beside * next + place * step
          ink[pixel] = 0
          rgba.fill(paper, pixel * 4, pixel * 4 + 3)
        }
      }
    }
  }
  return found.map(({ rule: { from, to, first, last, thickness }, isUpright }) => ({
    box: isUpright ? { x0: first, y0: from, x1: last, y1: to } : { x0: from, y0: first, x1: to, y1: last },
    thickness,
  }))
}

function runsIn(
  ink: Uint8Array,
  { lines, length, step, next }: Record<'lines' | 'length' | 'step' | 'next', number>,
  least: number,
): Run[] {
  const runs: Run[] = []
  for (let line = 0; line < lines; line++) {
    let from = -1
    let last = -1
    const end = (): void => {
      if (from >= 0 && last + 1 - from >= least) runs.push({ line, from, to: last + 1 })
    }
    for (let place = 0; place < length; place++) {
      if (!ink[line * next + place * step]) continue
      if (from < 0 || place - last > GAP + 1) {
        end()
        from = place
      }
      last = place
    }
    end()
  }
  return runs
}

function inkBetween(
  ink: Uint8Array,
  line: number,
  from: number,
  to: number,
  { lines, step, next }: Record<'lines' | 'step' | 'next', number>,
): number {
  if (line < 0 || line >= lines) return 0
  let count = 0
  for (let place = from; place < to; place++) count += ink[line * next + place * step]!
  return count / (to - from)
}

/** Runs that touch those of the line before. */
function strokesOf(runs: readonly Run[]): Run[][] {
  const strokes: Run[][] = []
  let open: Run[][] = []
  for (const run of runs) {
    open = open.filter(stroke => stroke.at(-1)!.line >= run.line - GAP)
    const stroke = open.find(other => other.some(({ line, from, to }) => line >= run.line - GAP && from <= run.to && run.from <= to))
    if (stroke) stroke.push(run)
    else {
      const begun = [run]
      open.push(begun)
      strokes.push(begun)
    }
  }
  return strokes
}

/** Nothing for areas. */
function ruleOf(stroke: readonly Run[], mostThickness: number): Record<'from' | 'to' | 'first' | 'last' | 'thickness', number> | undefined {
  const from = Math.min(...stroke.map(run => run.from))
  const to = Math.max(...stroke.map(run => run.to))
  const [first, last] = [stroke[0]!.line, stroke.at(-1)!.line + 1]
  const thickness = stroke.reduce((sum, run) => sum + run.to - run.from, 0) / (to - from)
  const isRule = thickness <= mostThickness && last - first <= mostThickness + MOST_SLOPE * (to - from)
  return isRule ? { from, to, first, last, thickness } : undefined
}
