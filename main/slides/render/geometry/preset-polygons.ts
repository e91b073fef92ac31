// Preset shapes whose outline is a polygon. Points are x and y in turn; the last one joins the first.

import type { AdjustValues } from '../../../pptx/model'
import { calloutTail, frac, held, shapeFrame, share, type ShapeFrame } from './shape-frame'

/**
 * Even places hold x and odd places y. The helpers that turn, mirror and reverse points rely on
 * that and on an even number of values.
 */
type Polygon = (frame: ShapeFrame) => number[]

/**
 * Half of 100,000: at this radius two neighbouring corners meet in the middle of the shorter side.
 */
const MOST_ROUND = 50_000
/** Shares of the shorter side. */
const CORNERS = new Map([
  ['flowChartTerminator', 1 / 2],
  ['flowChartAlternateProcess', 1 / 6],
])

/** Nothing for shapes with another kind of outline. */
export function presetPolygon(preset: string | undefined, w: number, h: number, adjust?: AdjustValues): number[] | undefined {
  // Sizes that are not above zero never reach a shape function, several of which divide by w, h or
  // a length made from them. Rectangles with round corners are not in the table either;
  // `roundCorner` answers for those.
  return w > 0 && h > 0 ? POLYGONS.get(preset ?? '')?.(shapeFrame(w, h, adjust)) : undefined
}

/** The radius of the corners of a rectangle, as a share of its shorter side; nothing for all other shapes. */
export function roundCorner(preset = '', adjust?: AdjustValues): number | undefined {
  // Only `roundRect` listens to its handle: 16,667 gives 0.16667, a negative value 0, and 80,000
  // is held at 0.5. The flowchart shapes have fixed corners.
  return preset === 'roundRect' ? held(adjust?.['adj'] ?? 16_667, 0, MOST_ROUND) / 100_000 : CORNERS.get(preset)
}

const BASIC: Record<string, Polygon> = {
  // The handle slides the tip along the upper edge; 50,000 puts it in the middle.
  triangle: f => [f.w * frac(f, 'adj', 50_000), 0, f.w, f.h, 0, f.h],
  rtTriangle: ({ w, h }) => [0, 0, w, h, 0, h],
  diamond,
  parallelogram: f => {
    const inset = f.ss * frac(f, 'adj', 25_000)
    return [inset, 0, f.w, 0, f.w - inset, f.h, 0, f.h]
  },
  trapezoid: f => {
    const inset = f.ss * frac(f, 'adj', 25_000)
    return [inset, 0, f.w - inset, 0, f.w, f.h, 0, f.h]
  },
  pentagon: ({ w, h, cx }) => [cx, 0, w, 0.382 * h, 0.809 * w, h, 0.191 * w, h, 0, 0.382 * h],
  nonIsoscelesTrapezoid: f => [f.ss * frac(f, 'adj1', 25_000), 0, f.w - f.ss * frac(f, 'adj2', 25_000), 0, f.w, f.h, 0, f.h],
  heptagon: f => regular(f, 7, -90),
  decagon: f => regular(f, 10, 0),
  // Starting at 15 degrees gives the dodecagon a flat edge on all four sides of the box. The
  // heptagon starts with a corner at the top, the decagon with one at the right.
  dodecagon: f => regular(f, 12, 15),
  hexagon: f => {
    const inset = f.ss * frac(f, 'adj', 25_000)
    return [inset, 0, f.w - inset, 0, f.w, f.cy, f.w - inset, f.h, inset, f.h, 0, f.cy]
  },
  // The usual cut is 1 minus the square root of one half. In a square of side 1 it leaves straight
  // edges of 0.41421, and the slanted ones, 0.29289 times the square root of 2, are just as long.
  octagon: f => {
    const cut = f.ss * frac(f, 'adj', 29_289)
    return cutCorners(f, cut, cut, cut, cut)
  },
  plus: f => {
    const inset = f.ss * frac(f, 'adj', 25_000)
    return cross(inset, inset, f.w - inset, f.h - inset, 0, 0, f.w, f.h)
  },
  mathPlus: f => {
    // Both bars take their thickness from `ss` and so match, while their lengths follow the width
    // and the height separately.
    const half = (f.ss * frac(f, 'adj1', 23_520)) / 2
    const [dx, dy] = [f.w * MATH_ARM, f.h * MATH_ARM]
    return cross(f.cx - half, f.cy - half, f.cx + half, f.cy + half, f.cx - dx, f.cy - dy, f.cx + dx, f.cy + dy)
  },
  mathMinus: f => {
    const half = (f.h * frac(f, 'adj1', 23_520)) / 2
    const arm = f.w * MATH_ARM
    return [f.cx - arm, f.cy - half, f.cx + arm, f.cy - half, f.cx + arm, f.cy + half, f.cx - arm, f.cy + half]
  },
  mathMultiply,
  mathNotEqual,
  // A band between two parallel lines: the diagonal from (w, 0) to (0, h) and one nearer the upper
  // left corner, placed by the handle.
  diagStripe: f => {
    const edge = frac(f, 'adj', 50_000)
    return [0, f.h * edge, f.w * edge, 0, f.w, 0, 0, f.h]
  },
  lightningBolt: scaled([
    8472, 0, 12860, 6080, 11050, 6797, 16577, 12007, 14767, 12877, 21600, 21600, 10012, 14915, 12222, 13987, 5022, 9705, 7602, 8382, 0,
    3890,
  ]),
}

/** From the middle of a sign to the end of its arms. */
const MATH_ARM = 73_490 / 200_000

const ARROWS: Record<string, Polygon> = {
  rightArrow,
  leftArrow: f => mirrored(rightArrow(f), f.w),
  // The arrow is built in a box with its sides exchanged, and its points are exchanged back
  // afterwards. Leaving out either step would give an arrow of the wrong proportions or direction.
  downArrow: f => turned(rightArrow(turnedFrame(f))),
  // Mirroring happens before the points are turned, while the arrow's length still lies along x;
  // in the exchanged box that length is f.h.
  upArrow: f => turned(mirrored(rightArrow(turnedFrame(f)), f.h)),
  notchedRightArrow: f => {
    const { head, thick } = arrowSizes(f)
    // The extra point follows the lower left corner and dents the back edge. Its depth repeats the
    // slope of the head: a head of 50, a shaft of 50 and a height of 100 give 25.
    return [...rightArrow(f), (head * thick) / f.h, f.cy]
  },
  leftRightArrow,
  upDownArrow: f => turned(leftRightArrow(turnedFrame(f))),
  quadArrow: f => {
    const { w, h, ss, cx, cy } = f
    const shaft = (ss * frac(f, 'adj1', 22_500)) / 2
    const wing = ss * frac(f, 'adj2', 22_500)
    const head = ss * frac(f, 'adj3', 22_500)
    // Each row holds one arm, clockwise from the top: its tip, a barb, the shaft and the corner
    // shared with the next arm.
    return [
      [cx, 0, cx + wing, head, cx + shaft, head, cx + shaft, cy - shaft, w - head, cy - shaft, w - head, cy - wing],
      [w, cy, w - head, cy + wing, w - head, cy + shaft, cx + shaft, cy + shaft, cx + shaft, h - head, cx + wing, h - head],
      [cx, h, cx - wing, h - head, cx - shaft, h - head, cx - shaft, cy + shaft, head, cy + shaft, head, cy + wing],
      [0, cy, head, cy - wing, head, cy - shaft, cx - shaft, cy - shaft, cx - shaft, head, cx - wing, head],
    ].flat()
  },
  bentUpArrow: f => {
    const { w, h, x, up } = upAtRight(f)
    // `up` begins at the inner corner of the bend, level with the top of the lower bar, so the
    // outline can come straight from the left edge. The bar is two `shaft` high, like the upright
    // one.
    return [0, h - 2 * x.shaft, ...up, w - x.wing + x.shaft, h, 0, h]
  },
  leftUpArrow: f => {
    const { x, up } = upAtRight(f)
    // Middle line of the arm that points left. Its lower barb then lies exactly on the foot of the
    // box.
    const y = f.h - x.wing
    return [
      [0, y, x.head, y - x.wing, x.head, y - x.shaft],
      [up[0]!, y - x.shaft, ...up.slice(2)],
      [f.w - x.wing + x.shaft, y + x.shaft, x.head, y + x.shaft, x.head, f.h],
    ].flat()
  },
  leftRightUpArrow: f => {
    const { w, h, ss, cx } = f
    const [shaft, wing, head] = [(ss * frac(f, 'adj1', 25_000)) / 2, ss * frac(f, 'adj2', 25_000), ss * frac(f, 'adj3', 25_000)]
    const y = h - wing
    const half = [
      cx + wing,
      head,
      cx + shaft,
      head,
      cx + shaft,
      y - shaft,
      w - head,
      y - shaft,
      w - head,
      y - wing,
      w,
      y,
      w - head,
      h,
      w - head,
      y + shaft,
    ]
    // The right half runs from the top to the foot. Mirroring alone would run the left half down
    // as well, so it is reversed to lead back up to the tip, which lies on the axis and is listed
    // once.
    return [cx, 0, ...half, ...reversed(mirrored(half, w))]
  },
  leftRightArrowCallout,
  upDownArrowCallout: f => turned(leftRightArrowCallout(turnedFrame(f))),
  quadArrowCallout: f => {
    const { w, h, ss, cx, cy } = f
    const [shaft, wing, head] = [(ss * frac(f, 'adj1', 18_515)) / 2, ss * frac(f, 'adj2', 18_515), ss * frac(f, 'adj3', 18_515)]
    const [dx, dy] = [(w * frac(f, 'adj4', 48_123)) / 2, (h * frac(f, 'adj4', 48_123)) / 2]
    const quarter = [
      cx + wing,
      head,
      cx + shaft,
      head,
      cx + shaft,
      cy - dy,
      cx + dx,
      cy - dy,
      cx + dx,
      cy - shaft,
      w - head,
      cy - shaft,
      w - head,
      cy - wing,
    ]
    // The quarter is completed to a right half here and to the whole shape below. The tips lie on
    // the mirror axes and are added separately; being part of the quarter would list them twice.
    const right = [...quarter, w, cy, ...reversed(upsideDown(quarter, h))]
    return [cx, 0, ...right, cx, h, ...reversed(mirrored(right, w))]
  },
  chevron: f => {
    const depth = f.ss * frac(f, 'adj', 50_000)
    return [0, 0, f.w - depth, 0, f.w, f.cy, f.w - depth, f.h, 0, f.h, depth, f.cy]
  },
  homePlate: f => {
    const depth = f.ss * frac(f, 'adj', 50_000)
    return [0, 0, f.w - depth, 0, f.w, f.cy, f.w - depth, f.h, 0, f.h]
  },
  rightArrowCallout,
  leftArrowCallout: f => mirrored(rightArrowCallout(f), f.w),
  downArrowCallout: f => turned(rightArrowCallout(turnedFrame(f))),
  upArrowCallout: f => turned(mirrored(rightArrowCallout(turnedFrame(f)), f.h)),
}

const CUT_CORNERS: Record<string, Polygon> = {
  snip1Rect: f => {
    const cut = f.ss * frac(f, 'adj', 16_667)
    return [0, 0, f.w - cut, 0, f.w, cut, f.w, f.h, 0, f.h]
  },
  snip2SameRect: f => {
    const [top, bottom] = [f.ss * frac(f, 'adj1', 16_667), f.ss * frac(f, 'adj2', 0)]
    return cutCorners(f, top, top, bottom, bottom)
  },
  snip2DiagRect: f => {
    const [one, other] = [f.ss * frac(f, 'adj1', 0), f.ss * frac(f, 'adj2', 16_667)]
    return cutCorners(f, one, other, one, other)
  },
  halfFrame: f => {
    const { w, h, ss } = f
    const [y1, x1] = [ss * frac(f, 'adj1', 33_333), ss * frac(f, 'adj2', 33_333)]
    // The slanted ends lie on the diagonal from (w, 0) to (0, h): in a box of 90 by 90, a bar 30
    // high ends at x = 60. The maximum keeps an end from moving back past the inner corner when
    // the bars are thick.
    const [x2, y2] = [Math.max(w - (y1 * w) / h, x1), Math.max(h - (x1 * h) / w, y1)]
    return [0, 0, w, 0, x2, y1, x1, y1, x1, y2, 0, h]
  },
  corner: f => {
    const [y, x] = [f.h - f.ss * frac(f, 'adj1', 50_000), f.ss * frac(f, 'adj2', 50_000)]
    return [0, 0, x, 0, x, y, f.w, y, f.w, f.h, 0, f.h]
  },
}

const FLOWCHART: Record<string, Polygon> = {
  flowChartDecision: diamond,
  flowChartInputOutput: ({ w, h }) => [w / 5, 0, w, 0, (4 * w) / 5, h, 0, h],
  flowChartPunchedCard: ({ w, h }) => [w / 5, 0, w, 0, w, h, 0, h, 0, h / 5],
  flowChartPreparation: ({ w, h, cy }) => [0.2 * w, 0, 0.8 * w, 0, w, cy, 0.8 * w, h, 0.2 * w, h, 0, cy],
  flowChartManualInput: ({ w, h }) => [0, h / 5, w, 0, w, h, 0, h],
  flowChartManualOperation: ({ w, h }) => [0, 0, w, 0, 0.8 * w, h, 0.2 * w, h],
  flowChartOffpageConnector: ({ w, h, cx }) => [0, 0, w, 0, w, 0.8 * h, cx, h, 0, 0.8 * h],
  flowChartExtract: ({ w, h, cx }) => [cx, 0, w, h, 0, h],
  flowChartMerge: ({ w, h, cx }) => [0, 0, w, 0, cx, h],
  // The centre is visited twice, which makes two triangles that touch at their tips.
  flowChartCollate: ({ w, h, cx, cy }) => [0, 0, w, 0, cx, cy, w, h, 0, h, cx, cy],
}

const STARS: Record<string, Polygon> = {
  star4: star(4, 12_500),
  star5: star(5, 19_098),
  star6: star(6, 28_868),
  star7: star(7, 34_601),
  star8: star(8, 37_500),
  star10: star(10, 42_533),
  star12: star(12, 37_500),
  star16: star(16, 37_500),
  star24: star(24, 37_500),
  star32: star(32, 37_500),
  gear6: gear(6, 15_000),
  gear9: gear(9, 10_000),
  irregularSeal1: scaled([
    10800, 5800, 14522, 0, 14155, 5325, 18380, 4457, 16702, 7315, 21097, 8137, 17607, 10475, 21600, 13290, 16837, 12942, 18145, 18095,
    14020, 14457, 13247, 19737, 10532, 14935, 8485, 21600, 7715, 15627, 4762, 17617, 5667, 13937, 135, 14587, 3722, 11775, 0, 8837, 4627,
    7992, 2777, 4912, 7772, 6142, 8485, 1017,
  ]),
  irregularSeal2: scaled([
    11462, 4342, 14790, 0, 14525, 5777, 18007, 3172, 16380, 6532, 21600, 6645, 16985, 9402, 18270, 11290, 16380, 12310, 18877, 15632, 14640,
    14350, 14942, 17370, 12180, 15935, 11612, 18842, 9872, 17370, 8700, 19712, 7527, 18125, 4917, 21600, 4805, 18240, 1285, 17825, 3330,
    15370, 0, 12877, 3935, 11592, 1172, 8270, 5372, 7817, 4502, 3625, 8550, 6382, 9722, 1887,
  ]),
}

/**
 * The tables are read as the module loads, so they must be initialised above this line. As a Map
 * it does not answer to names that plain objects inherit.
 */
const POLYGONS = new Map(Object.entries({ ...BASIC, ...ARROWS, ...CUT_CORNERS, ...FLOWCHART, ...STARS, wedgeRectCallout: wedgeCallout }))

function diamond({ w, h, cx, cy }: ShapeFrame): number[] {
  return [cx, 0, w, cy, cx, h, 0, cy]
}

/** Corners are cut from the upper left one on, clockwise. */
function cutCorners({ w, h }: ShapeFrame, a: number, b: number, c: number, d: number): number[] {
  // Each cut gives two points. For a cut of 0 they coincide and the corner stays square.
  return [a, 0, w - b, 0, w, b, w, h - c, w - c, h, d, h, 0, h - d, 0, a]
}

/** Inner corners first, then how far the arms reach. */
function cross(x2: number, y2: number, x3: number, y3: number, x1: number, y1: number, x4: number, y4: number): number[] {
  return [x2, y1, x3, y1, x3, y2, x4, y2, x4, y3, x3, y3, x3, y4, x2, y4, x2, y3, x1, y3, x1, y2, x2, y2]
}

/** As wide and high as the box. */
function regular({ w, h }: ShapeFrame, corners: number, startDeg: number): number[] {
  // The corners are placed on a circle of radius 1 first; angles grow clockwise because y points
  // down.
  const points = Array.from({ length: corners }, (_, at) => {
    const angle = ((startDeg + (at * 360) / corners) * Math.PI) / 180
    return [Math.cos(angle), Math.sin(angle)] as const
  })
  const filled = (axis: 0 | 1, length: number): number[] => {
    const values = points.map(point => point[axis])
    const [least, most] = [Math.min(...values), Math.max(...values)]
    // Stretches each axis on its own until the outermost corners touch the box. A heptagon needs
    // it: its y goes from -1 only to 0.901, which would leave a strip free at the foot.
    return values.map(value => ((value - least) / (most - least)) * length)
  }
  const [x, y] = [filled(0, w), filled(1, h)]
  return x.flatMap((value, at) => [value, y[at]!])
}

function mathMultiply(frame: ShapeFrame): number[] {
  const { w, h, ss, cx, cy } = frame
  const thick = ss * Math.min(frac(frame, 'adj1', 23_520), 0.51965)
  const diagonal = Math.hypot(w, h)
  const [cos, sin] = [w / diagonal, h / diagonal]
  /** Half of what the arms leave free of the diagonal. */
  const free = (diagonal * (1 - 0.51965)) / 2
  // Corners of the upper left arm's end. From the point `free` along the diagonal, `a` lies half
  // the thickness to one side and `b` half to the other. In a box of 100 by 100 with a thickness
  // of 23.52 they are (15.70, 32.33) and (32.33, 15.70).
  const [ax, ay] = [cos * free - (sin * thick) / 2, sin * free + (cos * thick) / 2]
  const [bx, by] = [cos * free + (sin * thick) / 2, sin * free - (cos * thick) / 2]
  // Follows the arm's edge from `b`, parallel to the diagonal, to the vertical middle line, where
  // it meets the edge of the other arm. In the same box this is y = 33.37. `notchX` does likewise
  // from `a` to the horizontal middle.
  const notchY = by + ((cx - bx) * sin) / cos
  const notchX = ax + ((cy - ay) * cos) / sin
  const half = [ax, ay, bx, by, cx, notchY, w - bx, by, w - ax, ay, w - notchX, cy]
  // The sign looks the same after half a turn, so the other six corners are these six seen from
  // the opposite corner of the box.
  return [...half, ...half.map((value, at) => (at % 2 === 0 ? w : h) - value)]
}

/** An equals sign with a slash, whose slant is the second handle. */
function mathNotEqual(frame: ShapeFrame): number[] {
  const { w, h, cx, cy, adjust } = frame
  const thickness = Math.min(frac(frame, 'adj1', 23_520), 0.5)
  // Limited after the thickness, so that two bars and the gap stay within the height.
  const gap = Math.min(frac(frame, 'adj3', 11_760), 1 - 2 * thickness)
  // The handle is an angle in 60,000ths of a degree, held between 70 and 110. Taking off 90 leaves
  // the lean from the vertical: 6,600,000 becomes 20 degrees, to the right at the top.
  const tilt = (((held(adjust?.['adj2'] ?? 6_600_000, 4_200_000, 6_600_000) - 5_400_000) / 60_000) * Math.PI) / 180
  const dy1 = h * thickness
  const [x1, x8] = [cx - w * MATH_ARM, cx + w * MATH_ARM]
  const [y2, y3] = [cy - (h * gap) / 2, cy + (h * gap) / 2]
  const [y1, y4] = [y2 - dy1, y3 + dy1]
  const reach = cy * Math.tan(tilt)
  const length = Math.hypot(reach, cy)
  // Width of the slash measured along x. It grows with the lean so that the slash, measured
  // across, stays as thick as the bars.
  const slashWidth = (length * dy1) / cy
  const x7 = cx + reach - slashWidth / 2
  // Where the left edge of the slash crosses the four edges of the bars. It starts from x7 at the
  // top of the box and shifts evenly on the way down; adding `slashWidth` gives the right edge.
  const [x6, x5, x4, x3] = [y1, y2, y3, y4].map(y => x7 - (reach * y) / cy) as [number, number, number, number]
  const [dx7, dy3] = [(dy1 * cy) / length, (dy1 * reach) / length]
  const right = x7 + slashWidth
  // The ends of the slash are cut square, so only one upper corner touches the box: the left one
  // when it leans to the right, otherwise the right one. The other corner sits lower by the size
  // of `dy3`.
  const [rx, lx, ry, ly] = tilt > 0 ? [x7 + dx7, x7, dy3, 0] : [right, right - dx7, 0, -dy3]
  return [
    [x1, y1, x6, y1, lx, ly, rx, ry, x6 + slashWidth, y1, x8, y1, x8, y2, x5 + slashWidth, y2, x4 + slashWidth, y3, x8, y3],
    [x8, y4, x3 + slashWidth, y4, w - lx, h - ly, w - rx, h - ry, x3, y4, x1, y4, x1, y3, x4, y3, x5, y2, x1, y2],
  ].flat()
}

function arrowSizes(frame: ShapeFrame, longestHead = frame.w): { thick: number; head: number } {
  // A head may use the full width unless the caller sets less. Arrows with two heads pass half the
  // width, so that the heads meet in the middle at most.
  return { thick: frame.h * frac(frame, 'adj1', 50_000), head: Math.min(longestHead, frame.ss * frac(frame, 'adj2', 50_000)) }
}

function rightArrow(frame: ShapeFrame): number[] {
  const { w, h, cy } = frame
  const { thick, head } = arrowSizes(frame)
  const [top, bottom, neck] = [(h - thick) / 2, (h + thick) / 2, w - head]
  // The list must end at the lower left corner, since `notchedRightArrow` appends its notch after
  // it.
  return [0, top, neck, top, neck, 0, w, cy, neck, h, neck, bottom, 0, bottom]
}

function leftRightArrow(frame: ShapeFrame): number[] {
  const { w, h, cx, cy } = frame
  const { thick, head } = arrowSizes(frame, cx)
  const [top, bottom, neck] = [(h - thick) / 2, (h + thick) / 2, w - head]
  return [0, cy, head, 0, head, top, neck, top, neck, 0, w, cy, neck, h, neck, bottom, head, bottom, head, h]
}

/** An arrow that points up along the right edge, down to where its shaft bends. */
function upAtRight({ w, h, ss, adjust }: ShapeFrame): {
  w: number
  h: number
  x: { shaft: number; wing: number; head: number }
  up: number[]
} {
  const part = (name: string): number => ss * held(share({ adjust }, name, 25_000), 0, 0.5)
  const x = { shaft: part('adj1') / 2, wing: part('adj2'), head: part('adj3') }
  const tip = w - x.wing
  // From the inner corner of the bend up the left side, over the tip and down to the right edge of
  // the shaft below the head. Callers rely on this order and on the corner being the first point.
  const up = [tip - x.shaft, h - 2 * x.shaft, tip - x.shaft, x.head, tip - x.wing, x.head, tip, 0, w, x.head, tip + x.shaft, x.head]
  return { w, h, x, up }
}

function leftRightArrowCallout(frame: ShapeFrame): number[] {
  const { w, h, ss, cx, cy } = frame
  const [shaft, wing, head] = [(ss * frac(frame, 'adj1', 25_000)) / 2, ss * frac(frame, 'adj2', 25_000), ss * frac(frame, 'adj3', 25_000)]
  const right = cx + (w * frac(frame, 'adj4', 48_123)) / 2
  const half = [
    right,
    0,
    right,
    cy - shaft,
    w - head,
    cy - shaft,
    w - head,
    cy - wing,
    w,
    cy,
    w - head,
    cy + wing,
    w - head,
    cy + shaft,
    right,
    cy + shaft,
    right,
    h,
  ]
  return [...half, ...reversed(mirrored(half, w))]
}

/** A box with an arrow out of one side. */
function rightArrowCallout(frame: ShapeFrame): number[] {
  const { w, h, ss, cy } = frame
  const handle = (name: string, usual: number, most: number): number => held(share(frame, name, usual), 0, most)
  // The order of these four matters, as the limits build on each other: the shaft may be as wide
  // as the head, and the box gets what the head leaves. A head 25 long in a width of 200 allows a
  // box of up to 0.875. Limits are shares of `ss`, apart from the box's, which is a share of the
  // width.
  const wing = handle('adj2', 25_000, (0.5 * h) / ss)
  const shaft = handle('adj1', 25_000, 2 * wing)
  const head = handle('adj3', 25_000, w / ss)
  const box = handle('adj4', 64_977, 1 - (head * ss) / w)
  const [neck, edge] = [w - ss * head, w * box]
  const [y1, y2, y3, y4] = [cy - ss * wing, cy - (ss * shaft) / 2, cy + (ss * shaft) / 2, cy + ss * wing]
  return [edge, 0, edge, y2, neck, y2, neck, y1, w, cy, neck, y4, neck, y3, edge, y3, edge, h, 0, h, 0, 0]
}

/** Shapes that point up or down are those that point sideways, with x and y exchanged. */
function turnedFrame({ w, h, adjust }: ShapeFrame): ShapeFrame {
  // Makes a new frame instead of swapping two fields, so that the values derived from the sides
  // are worked out again. The handles stay as they are.
  return shapeFrame(h, w, adjust)
}

function turned(points: readonly number[]): number[] {
  // Exchanges the two values of each point: 1, 2, 3, 4 becomes 2, 1, 4, 3.
  return points.map((_, at) => points[at % 2 === 0 ? at + 1 : at - 1]!)
}

function mirrored(points: readonly number[], w: number): number[] {
  // Keeps the order of the points, so the outline now runs the other way round; halves that are to
  // be joined need `reversed` as well.
  return points.map((value, at) => (at % 2 === 0 ? w - value : value))
}

function upsideDown(points: readonly number[], h: number): number[] {
  return points.map((value, at) => (at % 2 === 1 ? h - value : value))
}

/** The last point first. */
function reversed(points: readonly number[]): number[] {
  // Reverses whole points and keeps x before y. With four values the places are read as 2, 3, 0,
  // 1.
  return points.map((_, at) => points[points.length - 2 - at + 2 * (at % 2)]!)
}

function star(points: number, usual: number): Polygon {
  return frame => {
    // The handle is half of the inner radius as a share of the outer one, so 50,000 puts the inner
    // corners on the outer ellipse. For the five-pointed star 19,098 gives 0.38196.
    const inner = Math.min(2 * frac(frame, 'adj', usual), 1)
    // Tips stand at even places and inner corners at odd ones, beginning with a tip at the top.
    // The filter below depends on this.
    const corners = Array.from({ length: 2 * points }, (_, at) => onEllipse(frame, -90 + (at * 180) / points, at % 2 === 0 ? 1 : inner))
    // The star's tips reach all sides of the box.
    const tips = corners.filter((_, at) => at % 2 === 0)
    const [left, right] = bounds(tips.map(([x]) => x))
    const [top, bottom] = bounds(tips.map(([, y]) => y))
    // Inner corners are stretched by the same factors as the tips, so the star keeps its form
    // while it fills the box.
    return corners.flatMap(([x, y]) => [((x - left) / (right - left)) * frame.w, ((y - top) / (bottom - top)) * frame.h])
  }
}

function bounds(values: readonly number[]): [least: number, most: number] {
  return [Math.min(...values), Math.max(...values)]
}

function gear(teeth: number, usual: number): Polygon {
  return frame => {
    // The handle sets the depth of the teeth. The cap of 0.6 leaves a body of at least 0.4 of the
    // radius; the usual values give 0.7 for six teeth and 0.8 for nine.
    const inner = 1 - Math.min(2 * frac(frame, 'adj1', usual), 0.6)
    const pitch = 360 / teeth
    // Half the width of a tooth at its top and at its root. With six teeth the pitch is 60
    // degrees, so a tooth is 19.2 degrees wide at the top and 45.6 at the root, and 14.4 remain
    // before the next.
    const [tip, root] = [0.16 * pitch, 0.38 * pitch]
    return Array.from({ length: teeth }, (_, tooth) => {
      const middle = -90 + tooth * pitch
      const corners = [
        [middle - root, inner],
        [middle - tip, 1],
        [middle + tip, 1],
        [middle + root, inner],
      ] as const
      return corners.flatMap(([angle, radius]) => onEllipse(frame, angle, radius))
    }).flat()
  }
}

function onEllipse({ cx, cy }: ShapeFrame, angleDeg: number, radius: number): [number, number] {
  const angle = (angleDeg * Math.PI) / 180
  // The angle is taken on a circle that is then stretched to the box, so -90 is the middle of the
  // top, and a radius of 1 touches the box's inscribed ellipse.
  return [cx + Math.cos(angle) * cx * radius, cy + Math.sin(angle) * cy * radius]
}

/** Points of a box that is 21,600 wide and high. */
function scaled(points: readonly number[]): Polygon {
  return ({ w, h }) => points.map((value, at) => (value * (at % 2 === 0 ? w : h)) / 21_600)
}

function wedgeCallout(frame: ShapeFrame): number[] {
  const { w, h } = frame
  const { tipX, tipY, side, from, to } = calloutTail(frame)
  // Each case is the rectangle, clockwise, with the tail put into one side. The foot and the left
  // side are run backwards, so `to` comes before `from` there; otherwise the tail would cross
  // itself.
  switch (side) {
    case 't':
      return [0, 0, from, 0, tipX, tipY, to, 0, w, 0, w, h, 0, h]
    case 'r':
      return [0, 0, w, 0, w, from, tipX, tipY, w, to, w, h, 0, h]
    case 'b':
      return [0, 0, w, 0, w, h, to, h, tipX, tipY, from, h, 0, h]
    case 'l':
      return [0, 0, w, 0, w, h, 0, h, 0, to, tipX, tipY, 0, from]
  }
}
