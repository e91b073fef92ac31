// The commands of a custom path: tokens resolved to numbers, arcs turned into curves, the whole written for a unit box.

import { a2r } from './guides'

/** `x` and `y` as written: numbers or names of guides. */
export type PointTokens = readonly [string, string]

export type PathCommand =
  | { c: 'M' | 'L' | 'Q' | 'C'; pts: PointTokens[] }
  | { c: 'A'; arc: { wR: string; hR: string; stAng: string; swAng: string } }
  | { c: 'Z' }

export interface GeomPath {
  w?: number
  h?: number
  fill?: string
  stroke?: string
  cmds: PathCommand[]
}

export interface AbsCmd {
  c: 'M' | 'L' | 'Q' | 'C' | 'Z'
  /** x1, y1, x2, y2 ... in path units. */
  xy: number[]
}

const FULL_TURN = 2 * Math.PI
const QUARTER_TURN = Math.PI / 2
/** Rounding must not cut a segment more than the sweep needs. */
const TOLERANCE = 1e-9
/** Readers of path texts want plain decimals; beyond this, numbers would be written with an exponent. */
const MAX_COORDINATE = 1e15

export function toAbsCmds(path: GeomPath, resolve: (token: string) => number): AbsCmd[] {
  const commands: AbsCmd[] = []
  let [x, y, startX, startY] = [0, 0, 0, 0]
  for (const command of path.cmds) {
    if (command.c === 'Z') {
      commands.push({ c: 'Z', xy: [] })
      ;[x, y] = [startX, startY]
    } else if (command.c === 'A') {
      const { wR, hR, stAng, swAng } = command.arc
      for (const xy of arcCurves(x, y, resolve(wR), resolve(hR), a2r(resolve(stAng)), a2r(resolve(swAng)))) {
        commands.push({ c: 'C', xy })
        ;[x, y] = [xy[4]!, xy[5]!]
      }
    } else {
      const xy = command.pts.flatMap(point => point.map(resolve))
      commands.push({ c: command.c, xy })
      ;[x, y] = [xy.at(-2)!, xy.at(-1)!]
      if (command.c === 'M') [startX, startY] = [x, y]
    }
  }
  return commands
}

/** The path text with the space `vw` by `vh` shrunk to the unit box; empty when there is nothing to draw. */
export function emitNorm(commands: readonly AbsCmd[], vw: number, vh: number): string {
  const tokens: (string | number)[] = []
  for (const { c, xy } of commands) {
    tokens.push(c)
    for (const [index, value] of xy.entries()) {
      const share = value / (index % 2 === 0 ? vw : vh)
      if (!(Math.abs(share) <= MAX_COORDINATE)) return ''
      tokens.push(Math.round(share * 1e6) / 1e6)
    }
  }
  return commands.some(({ c }) => c !== 'M' && c !== 'Z') ? tokens.join(' ') : ''
}

/** Axis 0 is x, 1 is y. */
export function maxCoord(commands: readonly AbsCmd[], axis: 0 | 1): number {
  let largest = 0
  for (const { xy } of commands) for (let index = axis; index < xy.length; index += 2) largest = Math.max(largest, xy[index]!)
  return largest
}

/** From the angle of a ray to the parameter of the point where it meets the ellipse; flat ellipses keep the angle. */
function paramAngle(angle: number, wR: number, hR: number): number {
  return wR === 0 || hR === 0 ? angle : Math.atan2(wR * Math.sin(angle), hR * Math.cos(angle))
}

/** The arc from the point on. More than one full turn draws nothing new. */
function arcCurves(x: number, y: number, wR: number, hR: number, start: number, wantedSweep: number): number[][] {
  const raySweep = Math.min(FULL_TURN, Math.max(-FULL_TURN, wantedSweep))
  if (raySweep === 0) return []
  const st = paramAngle(start, wR, hR)
  const part = paramAngle(start + raySweep, wR, hR) - st
  const sweep = part + Math.round((raySweep - part) / FULL_TURN) * FULL_TURN
  const centreX = x - wR * Math.cos(st)
  const centreY = y - hR * Math.sin(st)
  return ellipseCurves(centreX, centreY, wR, hR, st, sweep)
}

/** Part of an ellipse as curves of at most a quarter turn each. Angles are those of the circle that it was before it was stretched. */
export function ellipseCurves(centreX: number, centreY: number, wR: number, hR: number, start: number, sweep: number): number[][] {
  const count = Math.max(1, Math.ceil(Math.abs(sweep) / QUARTER_TURN - TOLERANCE))
  const step = sweep / count
  const k = (4 / 3) * Math.tan(step / 4)
  return Array.from({ length: count }, (_, index) => {
    const from = start + index * step
    const to = from + step
    const [endX, endY] = [centreX + wR * Math.cos(to), centreY + hR * Math.sin(to)]
    return [
      centreX + wR * Math.cos(from) - k * wR * Math.sin(from),
      centreY + hR * Math.sin(from) + k * hR * Math.cos(from),
      endX + k * wR * Math.sin(to),
      endY - k * hR * Math.cos(to),
      endX,
      endY,
    ]
  })
}
