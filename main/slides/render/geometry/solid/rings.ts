// Outlines as closed rings of points.

/** x and y in turn. */
export type Ring = number[]

const CURVE_STEPS = 10
const ELLIPSE_STEPS = 48
const CORNER_STEPS = 6
const SAME_POINT = 0.01
const PATH_PART = /([MLQC])((?: -?[\d.]+)+)|Z/g

/** The rings of SVG path data that has absolute lines and curves only. */
export function flattenPath(path: string): Ring[] {
  const rings: Ring[] = []
  let ring: Ring = []
  const close = (): void => {
    const points = withoutRepeats(ring)
    if (points.length >= 6) rings.push(points)
    ring = []
  }
  for (const [, command, numbers = ''] of path.matchAll(PATH_PART)) {
    const points = numbers.trim().split(' ').map(Number)
    if (command === undefined || command === 'M') close()
    if (command === 'M' || command === 'L') ring.push(...points)
    else if (command) ring.push(...curvePoints([...ring.slice(-2), ...points]))
  }
  close()
  return rings
}

/** From the right, clockwise. */
export function ellipseRing(w: number, h: number): Ring {
  return arcPoints(w / 2, h / 2, w / 2, h / 2, 0, 360, ELLIPSE_STEPS).slice(0, -2)
}

export function roundRectRing(w: number, h: number, radius: number): Ring {
  const r = Math.min(radius, w / 2, h / 2)
  if (r < 0.5) return [0, 0, w, 0, w, h, 0, h]
  return [
    ...arcPoints(r, r, r, r, 180, 90, CORNER_STEPS),
    ...arcPoints(w - r, r, r, r, 270, 90, CORNER_STEPS),
    ...arcPoints(w - r, h - r, r, r, 0, 90, CORNER_STEPS),
    ...arcPoints(r, h - r, r, r, 90, 90, CORNER_STEPS),
  ]
}

/** Whether the point lies in a shape of these rings, of which those inside others are holes. */
export function insideRings(rings: readonly Ring[], x: number, y: number): boolean {
  let isInside = false
  for (const ring of rings) {
    for (let at = 0; at < ring.length; at += 2) {
      const [x1, y1] = at === 0 ? [ring.at(-2)!, ring.at(-1)!] : [ring[at - 2]!, ring[at - 1]!]
      const [x2, y2] = [ring[at]!, ring[at + 1]!]
      if (y1 > y !== y2 > y && x < x1 + ((x2 - x1) * (y - y1)) / (y2 - y1)) isInside = !isInside
    }
  }
  return isInside
}

function arcPoints(x: number, y: number, rx: number, ry: number, startDeg: number, sweepDeg: number, steps: number): Ring {
  return Array.from({ length: steps + 1 }, (_, step) => {
    const angle = ((startDeg + (sweepDeg * step) / steps) * Math.PI) / 180
    return [x + rx * Math.cos(angle), y + ry * Math.sin(angle)]
  }).flat()
}

/** The points of a curve that is given by three or four, without the first. */
function curvePoints(points: readonly number[]): Ring {
  return Array.from({ length: CURVE_STEPS }, (_, step) => {
    const share = (step + 1) / CURVE_STEPS
    let rest = points
    while (rest.length > 2) rest = rest.slice(2).map((value, at) => rest[at]! + (value - rest[at]!) * share)
    return rest
  }).flat()
}

/** Also without a last point that is the first one again. */
function withoutRepeats(ring: Ring): Ring {
  const isSame = (one: number, other: number): boolean =>
    Math.abs(ring[one]! - ring[other]!) < SAME_POINT && Math.abs(ring[one + 1]! - ring[other + 1]!) < SAME_POINT
  const kept: number[] = []
  for (let at = 0; at < ring.length; at += 2) if (kept.length === 0 || !isSame(at, kept.at(-1)!)) kept.push(at)
  if (kept.length > 1 && isSame(kept.at(-1)!, kept[0]!)) kept.pop()
  return kept.flatMap(at => [ring[at]!, ring[at + 1]!])
}
