// How much of a shape's box its outline leaves for text.

import type { AdjustValues } from '../../../pptx/model'
import type { RenderSides } from '../paints/channels'
import { frac, lidHeight, shapeFrame, share, type ShapeFrame } from './shape-frame'

/** From the left, the top, the right and the bottom. */
type Room = readonly [l: number, t: number, r: number, b: number]

/** From the box to the largest rectangle in its ellipse, and from a round corner to its arc. */
const ROUND = (1 - Math.SQRT1_2) / 2
/**
 * About 0.293: a corner of radius 10 is met on its diagonal 2.93 from either side, so text inset
 * by that much just touches the arc.
 */
const CORNER = 1 - Math.SQRT1_2
const QUARTERS: Room = [0.25, 0.25, 0.25, 0.25]

/** In fractions of the box. */
const FIXED: Record<string, Room> = {
  ...fixed([ROUND, ROUND, ROUND, ROUND], 'ellipse donut noSmoking smileyFace teardrop pie chord wedgeEllipseCallout'),
  ...fixed([ROUND, ROUND, ROUND, ROUND], 'flowChartConnector flowChartOr flowChartSummingJunction flowChartMagneticTape'),
  ...fixed(QUARTERS, 'diamond flowChartDecision flowChartCollate flowChartSort'),
  ...fixed([1 / 5, 0, 1 / 5, 0], 'flowChartPreparation flowChartManualOperation flowChartInputOutput'),
  ...fixed([2977 / 21_600, 3262 / 21_600, 4513 / 21_600, 4263 / 21_600], 'cloud cloudCallout'),
  rtTriangle: [1 / 12, 7 / 12, 5 / 12, 1 / 12],
  pentagon: [0.191, 0.236, 0.191, 0],
  heart: [1 / 6, 1 / 4, 1 / 6, 1 / 3],
  irregularSeal1: [4627 / 21_600, 6320 / 21_600, 4898 / 21_600, 7663 / 21_600],
  irregularSeal2: [5372 / 21_600, 6382 / 21_600, 6960 / 21_600, 5665 / 21_600],
  ribbon: [1 / 8, 0, 1 / 8, 1 / 4],
  ribbon2: [1 / 8, 1 / 4, 1 / 8, 0],
  flowChartTerminator: [1018 / 21_600, 3163 / 21_600, 1018 / 21_600, 3163 / 21_600],
  flowChartPredefinedProcess: [1 / 8, 0, 1 / 8, 0],
  flowChartInternalStorage: [1 / 8, 1 / 8, 0, 0],
  flowChartDocument: [0, 0, 0, 0.2],
  flowChartMultidocument: [0, 0.17, 0.14, 0.17],
  flowChartManualInput: [0, 1 / 5, 0, 0],
  flowChartPunchedCard: [0, 1 / 5, 0, 0],
  flowChartPunchedTape: [0, 1 / 5, 0, 1 / 5],
  flowChartOffpageConnector: [0, 0, 0, 1 / 5],
  flowChartExtract: [1 / 4, 1 / 2, 1 / 4, 0],
  flowChartMerge: [1 / 4, 0, 1 / 4, 1 / 2],
  flowChartOfflineStorage: [1 / 4, 0, 1 / 4, 1 / 2],
  flowChartDelay: [0, ROUND, ROUND, ROUND],
  flowChartDisplay: [1 / 6, 0, 1 / 6, 0],
  flowChartOnlineStorage: [1 / 6, 0, 1 / 6, 0],
  flowChartMagneticDisk: [0, 1 / 3, 0, 1 / 6],
  flowChartMagneticDrum: [1 / 6, 0, 1 / 3, 0],
}

/** In pixels. */
const ADJUSTED: Record<string, (frame: ShapeFrame) => Room> = {
  // The cap of 0.5 limits the corner radius to half of f.ss, which keeps the inset at or below
  // about 0.146 of f.ss.
  roundRect: f => allSides(CORNER * f.ss * Math.min(frac(f, 'adj', 16_667), 0.5)),
  flowChartAlternateProcess: f => allSides((CORNER * f.ss) / 6),
  wedgeRoundRectCallout: f => allSides(CORNER * f.ss * frac(f, 'adj3', 16_667)),
  plaque: f => allSides(Math.SQRT1_2 * f.ss * frac(f, 'adj', 16_667)),
  octagon: f => allSides((f.ss * frac(f, 'adj', 29_289)) / 2),
  bevel: f => allSides(f.ss * frac(f, 'adj', 12_500)),
  frame: f => allSides(f.ss * frac(f, 'adj1', 12_500)),
  // The two side margins add up to f.cx wherever the tip sits, so moving the tip shifts the text
  // sideways without changing its width. With f.w 100 and a frac of 0.5 the left margin is 25.
  triangle: f => {
    const left = (f.w * frac(f, 'adj', 50_000)) / 2
    return [left, f.cy, f.cx - left, 0]
  },
  parallelogram: f => {
    // With f.w 200, f.ss 100 and a frac of 0.25 the part is (1 + 0.625) / 12, about 0.135, which
    // makes side margins of 27 pixels.
    const part = (1 + (5 * f.ss * frac(f, 'adj', 25_000)) / f.w) / 12
    return [part * f.w, part * f.h, part * f.w, part * f.h]
  },
  trapezoid: f => {
    const part = (2 * f.ss * frac(f, 'adj', 25_000)) / f.w / 3
    return [part * f.w, part * f.h, part * f.w, 0]
  },
  hexagon: f => {
    const slant = (4 * f.ss * share(f, 'adj', 25_000)) / f.w
    // Both formulas give 4 / 24 at a slant of 1, so the margins do not jump where the case
    // changes. A slant of 0.5 gives 3 / 24, an eighth of the box.
    const part = (slant > 1 ? 1 + 3 * slant : 2 + slant * 2) / 24
    return [part * f.w, part * f.h, part * f.w, part * f.h]
  },
  plus: f => {
    const inset = f.ss * frac(f, 'adj', 25_000)
    // Text runs along the longer bar of the cross; a square box counts as upright and gets side
    // margins.
    return f.w > f.h ? [0, inset, 0, inset] : [inset, 0, inset, 0]
  },
  cube: f => {
    const depth = f.ss * frac(f, 'adj', 25_000)
    return [0, depth, depth, 0]
  },
  can: f => {
    const lid = lidHeight(f)
    return [0, lid, 0, lid / 2]
  },
  foldedCorner: f => [0, 0, 0, f.ss * frac(f, 'adj', 16_667)],
  snip1Rect: f => {
    const cut = (f.ss * frac(f, 'adj', 16_667)) / 2
    return [0, cut, cut, 0]
  },
  snip2SameRect: f => sameCorners(f, 0.5),
  round2SameRect: f => sameCorners(f, CORNER),
  snip2DiagRect: f => allSides((f.ss * Math.max(frac(f, 'adj1', 0), frac(f, 'adj2', 16_667))) / 2),
  // The defaults are swapped against snip2DiagRect: here adj1 carries the usual size and adj2 is
  // 0. The larger corner decides for all four sides.
  round2DiagRect: f => allSides(CORNER * f.ss * Math.max(frac(f, 'adj1', 16_667), frac(f, 'adj2', 0))),
  round1Rect: f => [0, 0, CORNER * f.ss * frac(f, 'adj', 16_667), 0],
  snipRoundRect: f => {
    const round = CORNER * f.ss * frac(f, 'adj1', 16_667)
    return [round, round, (f.ss * frac(f, 'adj2', 16_667)) / 2, 0]
  },
  // The cap together with the doubling keeps the top and bottom margins at or below half of the
  // height each, so they cannot overlap.
  wave: f => wavy(f, 2 * Math.min(frac(f, 'adj1', 12_500), 0.25)),
  doubleWave: f => wavy(f, 2 * Math.min(frac(f, 'adj1', 6250), 0.2)),
  chevron: f => {
    const depth = f.ss * frac(f, 'adj', 50_000)
    // Once the two slanted ends use up the width, side margins would leave no room for text, so
    // the whole box is given instead.
    return 2 * depth < f.w ? [depth, 0, depth, 0] : [0, 0, 0, 0]
  },
  homePlate: f => [0, 0, (f.ss * frac(f, 'adj', 50_000)) / 2, 0],
  rightArrow: arrow,
  // Takes the top, right and bottom margins from the plain arrow and replaces its left one. The
  // cast is needed because slice loses the fixed length of the tuple.
  stripedRightArrow: f => [(5 * f.ss) / 32, ...arrow(f).slice(1)] as unknown as Room,
  notchedRightArrow: f => {
    const [, side, head] = arrow(f)
    // The left margin equals headLength * side / f.cy, the part of the head that the text does
    // reach into. With a head of 50, a side of 25 and f.cy 50, both left and right come to 25.
    return [headLength(f) - head, side, head, side]
  },
  leftArrow: f => turned(arrow(f), 2),
  // The arrow is measured lying down, with width and height swapped, and its margins are then
  // turned upright. Without the swap the head length would be limited by the wrong side of the
  // box.
  downArrow: f => turned(arrow(shapeFrame(f.h, f.w, f.adjust)), 1),
  upArrow: f => turned(arrow(shapeFrame(f.h, f.w, f.adjust)), 3),
  leftRightArrow: f => {
    const [, side, head] = arrow(f)
    return [head, side, head, side]
  },
  upDownArrow: f => {
    const [, side, head] = arrow(shapeFrame(f.h, f.w, f.adjust))
    return [side, head, side, head]
  },
  // Text stays in the box of the callout, and what adj4 leaves of the width belongs to the arrow:
  // at f.w 200 and a frac of 0.65 that is 70 pixels on the right.
  rightArrowCallout: f => [0, 0, f.w * (1 - frac(f, 'adj4', 64_977)), 0],
  leftArrowCallout: f => [f.w * (1 - frac(f, 'adj4', 64_977)), 0, 0, 0],
  downArrowCallout: f => [0, 0, 0, f.h * (1 - frac(f, 'adj4', 64_977))],
  upArrowCallout: f => [0, f.h * (1 - frac(f, 'adj4', 64_977)), 0, 0],
  leftRightArrowCallout: f => [besideBox(f, f.w), 0, besideBox(f, f.w), 0],
  upDownArrowCallout: f => [0, besideBox(f, f.h), 0, besideBox(f, f.h)],
  quadArrowCallout: f => [besideBox(f, f.w), besideBox(f, f.h), besideBox(f, f.w), besideBox(f, f.h)],
  verticalScroll: f => {
    const roll = f.ss * Math.min(frac(f, 'adj', 12_500), 0.25)
    return [roll, roll, roll, 0]
  },
  horizontalScroll: f => {
    const roll = f.ss * Math.min(frac(f, 'adj', 12_500), 0.25)
    return [roll, roll, 0, roll]
  },
  sun: f => {
    const part = 0.5 - Math.SQRT1_2 * frac(f, 'adj', 25_000)
    return [part * f.w, part * f.h, part * f.w, part * f.h]
  },
  star4: f => star(f, 12_500),
  star5: f => {
    const inner = 2 * frac(f, 'adj', 19_098)
    return [f.cx * (1 - 0.95 * inner), f.cy * (1 - 0.81 * inner), f.cx * (1 - 0.95 * inner), f.cy * (1 - inner)]
  },
  star6: f => star(f, 28_868),
  star7: f => star(f, 34_601),
  star10: f => star(f, 42_533),
  ...Object.fromEntries([8, 12, 16, 24, 32].map(points => [`star${points}`, (f: ShapeFrame) => star(f, 37_500)])),
}

/** What text may not use of each side, in pixels; nothing where it has the whole box. */
export function textMargins(preset: string | undefined, w: number, h: number, adjust?: AdjustValues): RenderSides | undefined {
  // This table goes first and works for boxes without any size too, since it merely multiplies.
  const fractions = FIXED[preset ?? '']
  if (fractions) return { l: fractions[0] * w, t: fractions[1] * h, r: fractions[2] * w, b: fractions[3] * h }
  // Some of these formulas divide by the width or by half of the height, so a box without a
  // positive size gets no margins here.
  const room = w > 0 && h > 0 ? ADJUSTED[preset ?? '']?.(shapeFrame(w, h, adjust)) : undefined
  return room && { l: room[0], t: room[1], r: room[2], b: room[3] }
}

/**
 * Must stay a function declaration: FIXED calls it while the module loads, before this line is
 * reached.
 */
function fixed(room: Room, presets: string): Record<string, Room> {
  return Object.fromEntries(presets.split(' ').map(preset => [preset, room]))
}

function allSides(inset: number): Room {
  return [inset, inset, inset, inset]
}

function sameCorners(frame: ShapeFrame, part: number): Room {
  const [top, bottom] = [part * frame.ss * frac(frame, 'adj1', 16_667), part * frame.ss * frac(frame, 'adj2', 0)]
  // Cut corners at either end narrow the lines beside them, so both sides take the larger cut,
  // while top and bottom take just their own.
  return [Math.max(top, bottom), top, Math.max(top, bottom), bottom]
}

function wavy({ h }: ShapeFrame, part: number): Room {
  return [0, part * h, 0, part * h]
}

function headLength(frame: ShapeFrame): number {
  // A head cannot be longer than the arrow itself.
  return Math.min(frame.w, frame.ss * frac(frame, 'adj2', 50_000))
}

/** Text reaches into the head as far as its height allows. */
function arrow(frame: ShapeFrame): Room {
  const side = (frame.h * (1 - frac(frame, 'adj1', 50_000))) / 2
  // The head narrows evenly to its tip at half height, so a thin shaft lets text run far into it.
  // With a side of 25, frame.cy 50 and a head of 50, the right margin is 50 * (1 - 0.5) = 25.
  return [0, side, headLength(frame) * (1 - side / frame.cy), side]
}

/** Callouts with arrows on both sides have their box in the middle. */
function besideBox(frame: ShapeFrame, length: number): number {
  return (length * (1 - frac(frame, 'adj4', 48_123))) / 2
}

/** By quarters, clockwise. */
function turned(room: Room, quarters: number): Room {
  // Each side takes the margin that lies the given number of places before it; adding 4 keeps the
  // index from going negative. After one quarter the bottom has what the right had, so a head
  // pointing right now points down.
  return [0, 1, 2, 3].map(side => room[(side - quarters + 4) % 4]!) as unknown as Room
}

function star({ cx, cy, adjust }: ShapeFrame, usual: number): Room {
  // The cap stops the inner points at the edge of the box. A share of 0.375 gives 0.75 * 0.707 =
  // 0.53, which leaves margins of 0.47 of cx and cy.
  const reach = Math.min(2 * share({ adjust }, 'adj', usual), 1) * Math.SQRT1_2
  return [cx * (1 - reach), cy * (1 - reach), cx * (1 - reach), cy * (1 - reach)]
}
