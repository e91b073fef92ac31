// Shapes other than lines and rectangles: those that presentations know by name, and free ones.

import { element } from '../../office-graphics/markup'
import { rectHeight, rectWidth, type Rect, type ShapeOutline, type Subpath } from '../layout'

/** A share of the shape's sides. */
const SAME_PLACE = 0.025
/** The measure of a free shape: as many parts as its longer side has. */
const UNITS = 100_000

type Corner = readonly [x: number, y: number]
type Corners = (share: { x: number; y: number }) => readonly Corner[]

/** From the upper left corner, 0 to 1. `share` is the part of each side that the shorter one makes up. */
const KINDS: Record<string, Corners> = {
  rect: () => [
    [0, 0],
    [1, 0],
    [1, 1],
    [0, 1],
  ],
  triangle: () => [
    [0.5, 0],
    [1, 1],
    [0, 1],
  ],
  rtTriangle: () => [
    [0, 0],
    [1, 1],
    [0, 1],
  ],
  diamond: () => [
    [0.5, 0],
    [1, 0.5],
    [0.5, 1],
    [0, 0.5],
  ],
  parallelogram: ({ x }) => [
    [x / 4, 0],
    [1, 0],
    [1 - x / 4, 1],
    [0, 1],
  ],
  trapezoid: ({ x }) => [
    [x / 4, 0],
    [1 - x / 4, 0],
    [1, 1],
    [0, 1],
  ],
  // With the shorter side as measure, slants keep their angle in a long shape. In a box of 200 by
  // 100, `x` is 0.5, so the corners are set in by 0.125 of the width, which is 25: a quarter of
  // the height.
  hexagon: ({ x }) => [
    [0, 0.5],
    [x / 4, 0],
    [1 - x / 4, 0],
    [1, 0.5],
    [1 - x / 4, 1],
    [x / 4, 1],
  ],
  homePlate: ({ x }) => [
    [0, 0],
    [1 - x / 2, 0],
    [1, 0.5],
    [1 - x / 2, 1],
    [0, 1],
  ],
  chevron: ({ x }) => [
    [0, 0],
    [1 - x / 2, 0],
    [1, 0.5],
    [1 - x / 2, 1],
    [0, 1],
    [x / 2, 0.5],
  ],
  // The shaft takes the middle half of the height, and the head is half as long as the shorter
  // side.
  rightArrow: ({ x }) => [
    [0, 0.25],
    [1 - x / 2, 0.25],
    [1 - x / 2, 0],
    [1, 0.5],
    [1 - x / 2, 1],
    [1 - x / 2, 0.75],
    [0, 0.75],
  ],
  leftArrow: ({ x }) => [
    [1, 0.25],
    [x / 2, 0.25],
    [x / 2, 0],
    [0, 0.5],
    [x / 2, 1],
    [x / 2, 0.75],
    [1, 0.75],
  ],
  downArrow: ({ y }) => [
    [0.25, 0],
    [0.25, 1 - y / 2],
    [0, 1 - y / 2],
    [0.5, 1],
    [1, 1 - y / 2],
    [0.75, 1 - y / 2],
    [0.75, 0],
  ],
  upArrow: ({ y }) => [
    [0.25, 1],
    [0.25, y / 2],
    [0, y / 2],
    [0.5, 0],
    [1, y / 2],
    [0.75, y / 2],
    [0.75, 1],
  ],
}

/** The name of its kind; nothing for a free shape. */
export function kindOf({ subpaths: [subpath, ...others], box }: ShapeOutline): string | undefined {
  // A named kind stands for a single outline, so a shape with a hole or with several pieces is
  // free.
  if (!subpath || others.length > 0) return undefined
  const points = subpath.points.map(point => placeIn(box, point))
  if (subpath.hasCurves) return isEllipse(subpath, points) ? 'ellipse' : undefined
  const corners = cornersOf(points)
  const shorter = Math.min(rectWidth(box), rectHeight(box))
  const share = { x: shorter / rectWidth(box), y: shorter / rectHeight(box) }
  // Neither the first corner nor the direction matters, only that the counts agree and each
  // expected corner has one near it. A path may thus start anywhere and run either way round.
  return Object.entries(KINDS).find(([, cornersIn]) => {
    const expected = cornersIn(share)
    return expected.length === corners.length && expected.every(corner => corners.some(other => isNear(corner, other)))
  })?.[0]
}

/**
 * Turns the vertical axis over: in a box from 50 to 150 and from 500 to 600, the point (75, 600)
 * becomes (0.25, 0).
 */
function placeIn({ x0, y1, ...box }: Rect, { x, y }: Subpath['points'][number]): Corner {
  return [(x - x0) / (box.x1 - x0), (y1 - y) / (y1 - box.y0)]
}

function isNear(a: Corner, b: Corner): boolean {
  return Math.abs(a[0] - b[0]) <= SAME_PLACE && Math.abs(a[1] - b[1]) <= SAME_PLACE
}

/** Without points on the sides between them. */
function cornersOf(points: readonly Corner[]): Corner[] {
  // The first point is compared with the last, so a path that returns to its start has that corner
  // once.
  const apart = points.filter((point, index) => !isNear(point, points.at(index - 1)!))
  return apart.filter((point, index) => {
    const [a, b] = [apart.at(index - 1)!, apart[(index + 1) % apart.length]!]
    // Twice the area of the triangle with both neighbours. Divided by the distance between these
    // it is how far the point lies from their line, which the next line compares without dividing,
    // so that neighbours in one place do no harm.
    const area = (point[0] - a[0]) * (b[1] - a[1]) - (point[1] - a[1]) * (b[0] - a[0])
    return Math.abs(area) > SAME_PLACE * Math.hypot(b[0] - a[0], b[1] - a[1])
  })
}

/** The points that its curves pass through lie around the middle. */
function isEllipse({ lineTo }: Subpath, points: readonly Corner[]): boolean {
  // Each curve adds two control points and an end to the start, so the points on the outline are
  // 0, 3, 6 and so on. Four curves make the 13 points that are the least here.
  const passed = points.filter((_, index) => index % 3 === 0)
  return (
    points.length >= 13 &&
    (points.length - 1) % 3 === 0 &&
    !lineTo.some(Boolean) &&
    passed.every(([x, y]) => Math.abs(2 * Math.hypot(x - 0.5, y - 0.5) - 1) <= SAME_PLACE)
  )
}

export function freeGeometryXml({ subpaths, box }: ShapeOutline): string {
  // A box of 200 by 100 gets a path of 100000 by 50000, so that rounding to whole units does not
  // show.
  const scale = UNITS / Math.max(rectWidth(box), rectHeight(box))
  const [w, h] = [rectWidth(box) * scale, rectHeight(box) * scale].map(Math.round)
  const pointXml = (point: Subpath['points'][number]): string => {
    const [x, y] = placeIn(box, point)
    return element('a:pt', { x: Math.round(x * w!), y: Math.round(y * h!) })
  }
  const commands = subpaths.map(({ points, lineTo, closed }) => {
    let xml = element('a:moveTo', {}, pointXml(points[0]!))
    for (let index = 1; index < points.length;) {
      // A curve needs three points. Where fewer are left, they become lines, so the path still
      // reaches its last point.
      const isCurve = !lineTo[index] && index + 2 < points.length
      xml += element(
        isCurve ? 'a:cubicBezTo' : 'a:lnTo',
        {},
        points
          .slice(index, index + (isCurve ? 3 : 1))
          .map(pointXml)
          .join(''),
      )
      index += isCurve ? 3 : 1
    }
    return xml + (closed ? '<a:close/>' : '')
  })
  const path = element('a:path', { w, h }, commands.join(''))
  return `<a:custGeom><a:avLst/><a:gdLst/><a:ahLst/><a:cxnLst/><a:rect l="0" t="0" r="r" b="b"/>${element('a:pathLst', {}, path)}</a:custGeom>`
}
