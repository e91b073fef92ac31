// Preset shapes with curves, holes, several parts, or lines drawn on them.

import type { AdjustValues } from '../../../pptx/model'
import { ACTION_BUTTONS } from './action-buttons'
import { CURVED_ARROWS } from './curved-arrows'
import type { DrawnPaths, Drawing, PresetPaths } from './drawing'
import { LINE_CALLOUTS } from './line-callouts'
import { PathB } from './path-builder'
import { SCROLLS } from './scrolls'
import { adjRaw, ang, calloutTail, frac, held, lidHeight, shapeFrame, share, type ShapeFrame } from './shape-frame'

/**
 * Half the length of a sign's bar, as a share of the box: 0.36745 to each side of the middle, so a
 * bar 200 wide runs from 26.51 to 173.49.
 */
const MATH_ARM = 73_490 / 200_000

/** Nothing for shapes with another kind of outline. */
export function presetPath(preset: string | undefined, w: number, h: number, adjust?: AdjustValues): PresetPaths | undefined {
  // A side that is zero, negative or NaN fails the comparison and gives undefined before a frame
  // is made, so the drawings may divide by w and h. An unknown or absent preset ends the same way,
  // through the optional call.
  const drawn = w > 0 && h > 0 ? DRAWINGS.get(preset ?? '')?.(shapeFrame(w, h, adjust)) : undefined
  // A drawing may hand back a bare builder, which counts as `path`, or an object that names its
  // parts. The check has to come first, because line by line conversion of a builder's own fields
  // would make no sense; undefined passes straight through.
  if (!drawn || drawn instanceof PathB) return drawn && { path: drawn.d() }
  // Every key that is present gets converted, so a drawing must leave out a part it does not have
  // rather than set it to undefined, which would throw here.
  return Object.fromEntries(Object.entries(drawn).map(([name, path]: [string, PathB]) => [name, path.d()]))
}

const ARCS: Record<string, Drawing> = {
  // The filled area is the slice down to the centre, while the line follows the curve alone. One
  // `path` for both would put strokes on the two radii.
  arc: f => {
    const [start, sweep] = sweepOf(f, 16_200_000, 0, 90)
    return { fillPath: sector(f, start, sweep), strokePath: new PathB().arc(f.cx, f.cy, f.cx, f.cy, start, sweep, 'M') }
  },
  // A quarter of an ellipse centred on the lower right corner. From 180 degrees, the point (0, h),
  // it turns by 90 to (w, 0), and the corner itself completes the wedge.
  pieWedge: ({ w, h }) => new PathB().arc(w, h, w, h, 180, 90, 'M').L(w, h).Z(),
  chord: f => {
    const [start, sweep] = sweepOf(f, 2_700_000, 16_200_000, 180)
    return new PathB().arc(f.cx, f.cy, f.cx, f.cy, start, sweep, 'M').Z()
  },
  pie: f => sector(f, ...sweepOf(f, 0, 16_200_000, 270)),
  // The outer arc runs forwards and the inner one back from `start + sweep`, so both join into one
  // outline without crossing. If the band is thicker than the radius, `inner` shrinks the second
  // arc to the centre and a plain slice is left.
  blockArc: f => {
    const [start, sweep] = sweepOf(f, 10_800_000, 0, 180)
    const thick = f.ss * frac(f, 'adj3', 25_000)
    return new PathB()
      .arc(f.cx, f.cy, f.cx, f.cy, start, sweep, 'M')
      .arc(f.cx, f.cy, inner(f.cx, thick), inner(f.cy, thick), start + sweep, -sweep, 'L')
      .Z()
  },
  circularArrow: f => circularArrow(f, 20_457_681, false),
  leftCircularArrow: f => circularArrow(f, 1_142_319, true),
  leftRightCircularArrow: f => {
    const { ss, cx, cy } = f
    const thick = ss * frac(f, 'adj1', 12_500)
    // The head reaches `wing` to each side of the band's middle line. At least 0.75 of the
    // thickness keeps it wider than the band, which takes up 0.5 on each side.
    const wing = Math.max(ss * frac(f, 'adj5', 12_500), 0.75 * thick)
    const span = held(ang(f, 'adj2', 1_142_319), 0, 90)
    const start = ang(f, 'adj4', 11_942_319)
    // Both heads lie inside the angle between the handles, so two spans come off the band. The
    // usual handles are 141.92 degrees apart and a span is 19.04, which leaves 103.85 for the
    // band. Equal handles count as 250 degrees, and heads that use up the whole angle leave a band
    // of zero, not one that runs backwards.
    const sweep = Math.max((clockwise(start, ang(f, 'adj3', 20_457_681)) || 250) - 2 * span, 0)
    const from = start + span
    // Gives a point `out` away from the middle line of the band, outwards when positive. The
    // middle line lies `wing + thick / 2` inside the box, so `wing` and `-wing` give the two barbs
    // of a head and 0 gives its tip.
    const at = (deg: number, out: number): [number, number] => {
      return [cx + inner(cx, wing + thick / 2 - out) * cosDeg(deg), cy + inner(cy, wing + thick / 2 - out) * sinDeg(deg)]
    }
    // Outer edge, the head at the far end, inner edge backwards, then the head at the start. The
    // tips fall on `from + sweep + span` and `start`, which are the two handles as long as the
    // sweep was not held at zero.
    return new PathB()
      .arc(cx, cy, inner(cx, wing), inner(cy, wing), from, sweep, 'M')
      .L(...at(from + sweep, wing))
      .L(...at(from + sweep + span, 0))
      .L(...at(from + sweep, -wing))
      .arc(cx, cy, inner(cx, wing + thick), inner(cy, wing + thick), from + sweep, -sweep, 'L')
      .L(...at(from, -wing))
      .L(...at(start, 0))
      .L(...at(from, wing))
      .Z()
  },
}

const RINGS: Record<string, Drawing> = {
  donut: f => ring(f, f.ss * frac(f, 'adj', 25_000)),
  // The inner rectangle is listed against the direction of the outer one: down the left side
  // first, where the outer runs along the top. With opposite directions the middle stays a hole
  // under the nonzero fill rule.
  frame: f => {
    const thick = f.ss * frac(f, 'adj1', 12_500)
    return rectangle(f).polygon(thick, thick, thick, f.h - thick, f.w - thick, f.h - thick, f.w - thick, thick)
  },
  noSmoking: f => {
    const { cx, cy } = f
    const thick = f.ss * frac(f, 'adj', 18_750)
    const [rx, ry] = [inner(cx, thick), inner(cy, thick)]
    // The bar runs from the upper left to the lower right, and leaves a segment free on each side of it.
    const apart = (thick / 2) * (Math.hypot(rx, ry) / (rx * ry || 1)) * Math.SQRT1_2
    // `apart` is the cosine of half the angle that a segment covers. In a circle it comes down to
    // half the bar over the inner radius: a bar of 18.75 and a radius of 31.25 give 0.3, hence
    // about 72.5 degrees. Capping at 1 keeps acos from returning NaN when the bar fills the ring;
    // the segments then have no sweep. The `|| 1` above prevents a division by zero when a radius
    // has shrunk to nothing.
    const halfDeg = (Math.acos(Math.min(apart, 1)) * 180) / Math.PI
    // Starts at the far end of the segment and sweeps backwards. The straight edge that completes
    // it is one side of the bar.
    const segment = (path: PathB, middleDeg: number): PathB => path.arc(cx, cy, rx, ry, middleDeg + halfDeg, -2 * halfDeg, 'M').Z()
    // With y growing downwards, 135 degrees is the lower left and 315 the upper right, the two
    // sides of a bar that falls from left to right.
    return segment(segment(ellipse(f), 135), 315)
  },
  round1Rect: f => cornerRect(f, 0, f.ss * frac(f, 'adj', 16_667), 0, 0),
  // The second handle is 0 unless set, so by default the lower corners stay square.
  round2SameRect: f => {
    const [top, bottom] = [f.ss * frac(f, 'adj1', 16_667), f.ss * frac(f, 'adj2', 0)]
    return cornerRect(f, top, top, bottom, bottom)
  },
  round2DiagRect: f => {
    const [one, other] = [f.ss * frac(f, 'adj1', 16_667), f.ss * frac(f, 'adj2', 0)]
    return cornerRect(f, one, other, one, other)
  },
  // The points end at (0, round), exactly where the arc at 180 degrees begins, and the arc ends at
  // (round, 0), where the outline started. Moving either one would add a stray edge.
  snipRoundRect: f => {
    const [round, cut] = [f.ss * frac(f, 'adj1', 16_667), f.ss * frac(f, 'adj2', 16_667)]
    return new PathB()
      .lines(round, 0, f.w - cut, 0, f.w, cut, f.w, f.h, 0, f.h, 0, round)
      .arc(round, round, round, round, 180, 90)
      .Z()
  },
  mathEqual: f => {
    const thickness = Math.min(frac(f, 'adj1', 23_520), 0.36745)
    // Two bars and the gap together may not exceed the height, so the limit of the gap depends on
    // the thickness found before it. Bars of 0.2352 allow a gap of up to 0.5296; the usual 0.1176
    // makes the sign 0.588 of the height.
    const gap = Math.min(frac(f, 'adj2', 11_760), 1 - 2 * thickness)
    const [x1, x2] = [f.cx - f.w * MATH_ARM, f.cx + f.w * MATH_ARM]
    const [y2, y3] = [f.cy - (f.h * gap) / 2, f.cy + (f.h * gap) / 2]
    const [y1, y4] = [y2 - f.h * thickness, y3 + f.h * thickness]
    return new PathB().polygon(x1, y1, x2, y1, x2, y2, x1, y2).polygon(x1, y3, x2, y3, x2, y4, x1, y4)
  },
  // The arcs are centred on the corners of the box and sweep backwards, so they bite into the
  // shape. At the upper right the arc goes from (w - r, 0) to (w, r), and each arc's end is where
  // the next straight edge begins.
  plaque: f => {
    const { w, h } = f
    const r = f.ss * frac(f, 'adj', 16_667)
    return new PathB()
      .lines(r, 0, w - r, 0)
      .arc(w, 0, r, r, 180, -90)
      .L(w, h - r)
      .arc(w, h, r, r, 270, -90)
      .L(r, h)
      .arc(0, h, r, r, 0, -90)
      .L(0, r)
      .arc(0, 0, r, r, 90, -90)
      .Z()
  },
}

/**
 * The last piece ends on the starting point (0.2, 0.85), so no straight edge appears between them.
 * `curves` can be called here, above its definition, because function declarations are hoisted.
 */
const CLOUD = curves(
  [0.2, 0.85],
  [0.06, 0.86, 0, 0.72, 0.02, 0.59],
  [0.03, 0.47, 0.11, 0.39, 0.2, 0.42],
  [0.19, 0.26, 0.29, 0.14, 0.4, 0.2],
  [0.45, 0.07, 0.6, 0.04, 0.67, 0.14],
  [0.76, 0.04, 0.91, 0.1, 0.92, 0.26],
  [0.99, 0.31, 1, 0.46, 0.97, 0.56],
  [1, 0.69, 0.94, 0.81, 0.85, 0.82],
  [0.83, 0.94, 0.72, 0.98, 0.65, 0.91],
  [0.58, 1, 0.45, 1, 0.39, 0.91],
  [0.33, 0.98, 0.23, 0.95, 0.2, 0.85],
)

const CURVED: Record<string, Drawing> = {
  // The body goes over the rim from 172 to 368 degrees and then around the small spout from 8 to
  // 172. Stopping 8 degrees below the widest points lets the slanting sides leave the rim without
  // a corner jutting out. The inner rim sweeps by -360, against the body, which makes it an
  // opening.
  funnel: ({ w, h, ss, cx }) =>
    new PathB()
      .arc(cx, h / 4, cx, h / 4, 172, 196, 'M')
      .arc(cx, h - h / 16, w / 8, h / 16, 8, 164, 'L')
      .Z()
      .arc(cx, h / 4, inner(cx, ss / 20), inner(h / 4, ss / 20), 180, -360, 'M')
      .Z(),
  heart: curves(
    [0.5, 0.3],
    [0.5, 0.12, 0.36, 0.01, 0.22, 0.01],
    [0.06, 0.01, 0, 0.15, 0, 0.28],
    [0, 0.5, 0.2, 0.65, 0.5, 1],
    [0.8, 0.65, 1, 0.5, 1, 0.28],
    [1, 0.15, 0.94, 0.01, 0.78, 0.01],
    [0.64, 0.01, 0.5, 0.12, 0.5, 0.3],
  ),
  // Both arcs are centred on the right edge and share their ends, (w, 0) and (w, h). The outer one
  // reaches x = 0 and the inner one x = w * adj, so the handle is the thickness of the moon at
  // half height.
  moon: f => {
    const { w, cy } = f
    return new PathB()
      .arc(w, cy, w, cy, 270, -180, 'M')
      .arc(w, cy, w * (1 - frac(f, 'adj', 50_000)), cy, 90, 180)
      .Z()
  },
  sun: f => {
    const { w, h, cx, cy } = f
    const [rx, ry] = [w * frac(f, 'adj', 25_000), h * frac(f, 'adj', 25_000)]
    const path = new PathB()
    // Eight triangles, 45 degrees apart, with tips on the ellipse that fits the box and feet 24
    // degrees wide. The feet stand at 1.35 times the disc's radii, which leaves a gap around the
    // disc: with a disc of 0.25 of the width they start at 0.3375.
    for (let ray = 0; ray < 8; ray++) {
      const foot = (deg: number): [number, number] => [cx + 1.35 * rx * cosDeg(deg), cy + 1.35 * ry * sinDeg(deg)]
      path.polygon(...foot(45 * ray - 12), cx + cx * cosDeg(45 * ray), cy + cy * sinDeg(45 * ray), ...foot(45 * ray + 12))
    }
    return path.ellipse(cx, cy, rx, ry)
  },
  cloud: CLOUD,
  // The tail is two puffs on the line from the middle to the tip, at 72% and 92% of the way, and
  // the one nearer the tip is smaller. They extend the cloud's own path, so all three are painted
  // alike.
  cloudCallout: f => {
    const { ss, cx, cy } = f
    const { tipX, tipY } = calloutTail(f)
    const puff = (path: PathB, way: number, r: number): PathB =>
      path.ellipse(cx + (tipX - cx) * way, cy + (tipY - cy) * way, r * ss, r * ss)
    return puff(puff(CLOUD(f), 0.72, 0.075), 0.92, 0.045)
  },
  teardrop: f => {
    const { w, cx, cy } = f
    // A reach of 1 puts the tip on the upper right corner, 0 on the centre. The upper limit of 2
    // lets it leave the box, to x = 1.5 * w and y = -0.5 * h.
    const reach = held(share(f, 'adj', 100_000), 0, 2)
    const [tipX, tipY] = [cx + cx * reach, cy - cy * reach]
    // Three quarters of the ellipse, clockwise from the right to the top; two curves then run out
    // to the tip and back to the start at (w, cy).
    return new PathB()
      .arc(cx, cy, cx, cy, 0, 270, 'M')
      .Q(cx + (tipX - cx) / 2, tipY, tipX, tipY)
      .Q(w, (tipY + cy) / 2, w, cy)
      .Z()
  },
  // The control points of the upper edge go down to 2 * e and those of the lower one up to h - 2 *
  // e. The cap of 0.25 therefore lets them touch at half height at most, and the 0.2 of the double
  // wave keeps them apart.
  wave: f => waves(f, 1, f.h * Math.min(frac(f, 'adj1', 12_500), 0.25)),
  doubleWave: f => waves(f, 2, f.h * Math.min(frac(f, 'adj1', 6250), 0.2)),
  // The second argument turns a share of the height into y. Measuring it from the foot in
  // `ribbon2` turns the same drawing upside down.
  ribbon: f => ribbon(f, y => y * f.h),
  ribbon2: f => ribbon(f, y => f.h - y * f.h),
}

const WITH_LINES: Record<string, Drawing> = {
  cube: f => {
    const { w, h } = f
    const depth = f.ss * frac(f, 'adj', 25_000)
    // The path is the silhouette with its six corners. The three edges that meet at (w - depth,
    // depth) are lines only, since they lie inside the filled area.
    return {
      path: new PathB().polygon(0, depth, depth, 0, w, 0, w, h - depth, w - depth, h, 0, h),
      strokePath: new PathB().lines(0, depth, w - depth, depth, w, 0).lines(w - depth, depth, w - depth, h),
    }
  },
  can: f => can(f, lidHeight(f) / 2),
  flowChartMagneticDisk: f => can(f, f.h / 6),
  // A can lying on its side. The silhouette bulges at both ends; the extra line is the left half
  // of the right end, which completes that ellipse.
  flowChartMagneticDrum: ({ w, h, cy }) => {
    const rx = w / 6
    return {
      path: new PathB()
        .arc(w - rx, cy, rx, cy, 270, 180, 'M')
        .L(rx, h)
        .arc(rx, cy, rx, cy, 90, 180)
        .Z(),
      strokePath: new PathB().arc(w - rx, cy, rx, cy, 270, -180, 'M'),
    }
  },
  bevel: f => {
    const { w, h } = f
    const t = f.ss * frac(f, 'adj', 12_500)
    const lines = new PathB().polygon(t, t, w - t, t, w - t, h - t, t, h - t)
    return {
      path: rectangle(f),
      strokePath: lines
        .lines(0, 0, t, t)
        .lines(w, 0, w - t, t)
        .lines(w, h, w - t, h - t)
        .lines(0, h, t, h - t),
    }
  },
  // The corner is cut off the filled shape. The flap is drawn by a line that passes through a
  // point 0.8 of the fold away from the corner, on its diagonal.
  foldedCorner: f => {
    const { w, h } = f
    const fold = f.ss * frac(f, 'adj', 16_667)
    return {
      path: new PathB().polygon(0, 0, w, 0, w, h - fold, w - fold, h, 0, h),
      strokePath: new PathB().lines(w - fold, h, w - 0.8 * fold, h - 0.8 * fold, w, h - fold),
    }
  },
  smileyFace: f => {
    const { w, h, cx } = f
    // Height of the control point of the mouth, whose ends are fixed at 0.67 * h. Since y grows
    // downwards, a larger value means a smile and one below 0.67 a frown. The limits keep the
    // mouth inside the face.
    const mouth = h * held(0.67 + 4 * adjRaw(f, 'adj', 4653), 0.4, 0.95)
    return {
      path: ellipse(f),
      strokePath: new PathB()
        .ellipse(0.35 * w, 0.37 * h, 0.05 * w, 0.05 * h)
        .ellipse(0.65 * w, 0.37 * h, 0.05 * w, 0.05 * h)
        .M(0.3 * w, 0.67 * h)
        .Q(cx, mouth, 0.7 * w, 0.67 * h),
    }
  },
}

const FLOWCHART: Record<string, Drawing> = {
  flowChartPredefinedProcess: f => ({
    path: rectangle(f),
    strokePath: new PathB().lines(f.w / 8, 0, f.w / 8, f.h).lines((7 * f.w) / 8, 0, (7 * f.w) / 8, f.h),
  }),
  flowChartInternalStorage: f => ({
    path: rectangle(f),
    strokePath: new PathB().lines(f.w / 8, 0, f.w / 8, f.h).lines(0, f.h / 8, f.w, f.h / 8),
  }),
  // The control point at 1.1075 * h lies below the box, but the curve is only drawn towards it:
  // its lowest point is at about 0.987 * h.
  flowChartDocument: ({ w, h }) =>
    new PathB()
      .lines(0, 0, w, 0, w, 0.802 * h)
      .C(w / 2, 0.802 * h, w / 2, 1.1075 * h, 0, 0.9339 * h)
      .Z(),
  flowChartMultidocument: ({ w, h }) => {
    const [x, y] = [w / 21_600, h / 21_600]
    // Left, upper and right edges of a sheet that lies behind another, from the place where the
    // next sheet hides its left side. The caller adds the points that lead back along the sheet in
    // front, so hidden areas are not part of the outline.
    const behind = (left: number, top: number, right: number, foot: number): number[] => [
      left * x,
      top * y,
      left * x,
      (top - 1815) * y,
      right * x,
      (top - 1815) * y,
      right * x,
      foot * y,
    ]
    return {
      // From the back to the front.
      path: new PathB()
        .polygon(...behind(2972, 1815, 21_600, 14_392), 20_000 * x, 14_467 * y, 20_000 * x, 1815 * y)
        .polygon(...behind(1532, 3675, 20_000, 16_252), 18_595 * x, 16_352 * y, 18_595 * x, 3675 * y)
        .lines(0, 3675 * y, 18_595 * x, 3675 * y, 18_595 * x, 18_022 * y)
        .C(9298 * x, 18_022 * y, 9298 * x, 23_542 * y, 0, 20_782 * y)
        .Z(),
    }
  },
  flowChartConnector: ellipse,
  flowChartOr: f => ({ path: ellipse(f), strokePath: new PathB().lines(f.cx, 0, f.cx, f.h).lines(0, f.cy, f.w, f.cy) }),
  // The ends of the cross sit at 45 degrees on the ellipse, hence the factor of the square root of
  // one half on both half-axes. In a box that is not square the lines follow its diagonals.
  flowChartSummingJunction: f => {
    const { cx, cy } = f
    const [dx, dy] = [cx * Math.SQRT1_2, cy * Math.SQRT1_2]
    return { path: ellipse(f), strokePath: new PathB().lines(cx - dx, cy - dy, cx + dx, cy + dy).lines(cx + dx, cy - dy, cx - dx, cy + dy) }
  },
  flowChartSort: ({ w, h, cx, cy }) => ({
    path: new PathB().polygon(cx, 0, w, cy, cx, h, 0, cy),
    strokePath: new PathB().lines(0, cy, w, cy),
  }),
  flowChartDelay: ({ h, cx, cy }) => new PathB().lines(0, 0, cx, 0).arc(cx, cy, cx, cy, 270, 180).L(0, h).Z(),
  flowChartDisplay: ({ w, h, cy }) =>
    new PathB()
      .lines(0, cy, w / 6, 0, (5 * w) / 6, 0)
      .arc((5 * w) / 6, cy, w / 6, cy, 270, 180)
      .L(w / 6, h)
      .Z(),
  flowChartOfflineStorage: ({ w, h, cx }) => ({
    path: new PathB().polygon(0, 0, w, 0, cx, h),
    strokePath: new PathB().lines(0.4 * w, 0.8 * h, 0.6 * w, 0.8 * h),
  }),
  // Both ends curve the same way: the right arc sweeps backwards and cuts in to 5/6 of the width,
  // the left one bulges out to x = 0.
  flowChartOnlineStorage: ({ w, h, cy }) =>
    new PathB()
      .lines(w / 6, 0, w, 0)
      .arc(w, cy, w / 6, cy, 270, -180)
      .L(w / 6, h)
      .arc(w / 6, cy, w / 6, cy, 90, 180)
      .Z(),
  // The curve begins at the foot, (cx, h), and turns 315 degrees to the lower right at 45. The
  // tape's end then continues to the right edge and down, and the outline returns along the foot.
  flowChartMagneticTape: ({ w, h, cx, cy }) =>
    new PathB()
      .arc(cx, cy, cx, cy, 90, 315, 'M')
      .L(w, cy + cy * Math.SQRT1_2)
      .L(w, h)
      .Z(),
  // The left half of each edge dips and the right half rises by h / 10. Going back along the foot,
  // the signs of the sweeps are swapped, which keeps the two edges parallel.
  flowChartPunchedTape: ({ w, h }) => {
    const [rx, ry] = [w / 4, h / 10]
    return new PathB()
      .arc(rx, ry, rx, ry, 180, -180, 'M')
      .arc(w - rx, ry, rx, ry, 180, 180)
      .L(w, h - ry)
      .arc(w - rx, h - ry, rx, ry, 0, -180)
      .arc(rx, h - ry, rx, ry, 0, 180)
      .Z()
  },
}

const ARROWS: Record<string, Drawing> = {
  bentArrow: f => {
    const { w, h, ss } = f
    const { thick, wing, head } = bentSizes(f, 0.5)
    const top = wing - thick / 2
    const neck = w - head
    // The outer bend may not run past the neck of the head or below the foot of the shaft. The
    // inner bend has the same centre as long as `outer` exceeds `thick`; otherwise its radius is 0
    // and the inner corner is sharp.
    const outer = Math.min(ss * share(f, 'adj4', 43_750), neck, h - top)
    const inside = Math.max(outer - thick, 0)
    return new PathB()
      .lines(0, h, 0, top + outer)
      .arc(outer, top + outer, outer, outer, 180, 90)
      .lineTo(neck, top, neck, 0, w, wing, neck, 2 * wing, neck, top + thick, thick + inside, top + thick)
      .arc(thick + inside, top + thick + inside, inside, inside, 270, -90)
      .L(thick, h)
      .Z()
  },
  uturnArrow: f => {
    const { w, h, ss } = f
    const { thick, wing, head } = bentSizes(f, 0.25)
    // The tip may come up only as far as the head and the band above it still fit. If the two
    // together are taller than the box, the lower limit is capped at 1, so that it never passes
    // the upper one.
    const tip = h * held(share(f, 'adj5', 75_000), Math.min((head + thick) / h, 1), 1)
    const neck = tip - head
    const right = w - wing + thick / 2
    // Two bends share the way across, so each gets at most half of it; neither may reach below the
    // neck.
    const outer = Math.min(ss * share(f, 'adj4', 43_750), right / 2, neck)
    const inside = Math.max(outer - thick, 0)
    return new PathB()
      .lines(0, h, 0, outer)
      .arc(outer, outer, outer, outer, 180, 90)
      .L(right - outer, 0)
      .arc(right - outer, outer, outer, outer, 270, 90)
      .lineTo(right, neck, w, neck, w - wing, tip, w - 2 * wing, neck, right - thick, neck, right - thick, thick + inside)
      .arc(right - thick - inside, thick + inside, inside, inside, 0, -90)
      .L(thick + inside, thick)
      .arc(thick + inside, thick + inside, inside, inside, 270, -90)
      .L(thick, h)
      .Z()
  },
  stripedRightArrow: f => {
    const { w, h, ss, cy } = f
    const thick = h * frac(f, 'adj1', 50_000)
    const neck = w - Math.min(w, ss * frac(f, 'adj2', 50_000))
    const [y1, y2, x] = [(h - thick) / 2, (h + thick) / 2, (5 * ss) / 32]
    // Stripes share the height of the shaft and stand clear of it: from 0 to 1/32 of `ss`, from
    // 1/16 to 1/8, and the arrow itself begins at 5/32.
    const stripe = (path: PathB, from: number, to: number): PathB => path.polygon(from, y1, to, y1, to, y2, from, y2)
    const arrow = new PathB().polygon(x, y1, neck, y1, neck, 0, w, cy, neck, h, neck, y2, x, y2)
    return stripe(stripe(arrow, 0, ss / 32), ss / 16, ss / 8)
  },
  swooshArrow: f => {
    const { w, h, ss } = f
    const thick = h * held(share(f, 'adj1', 25_000), 0.00001, 0.75)
    // The head is measured in `ss` but limited to 0.7 of the width, so that limit is divided by
    // `ss` first. The tiny lower bound of the thickness above keeps the shaft from vanishing.
    const x = w - ss * held(share(f, 'adj2', 16_667), 0, (0.7 * w) / ss)
    const e = ss / 8
    // The back of the head leans by 180 / 28, about 6.4 degrees. Its four points, from (x - e *
    // slant, 0) to (xE, yE), lie on this one line; `e` is how far each barb stands out from the
    // shaft.
    const slant = Math.tan(Math.PI / 28)
    const [yF, xF] = [e + thick, x + thick * slant]
    const [xE, yE] = [xF + e * slant, yF + e]
    return new PathB()
      .M(0, h)
      .Q(w / 6, h / 3, x, e)
      .L(x - e * slant, 0)
      .L(w, yE / 2 + h / 20)
      .L(xE, yE)
      .L(xF, yF)
      .Q(w / 4, yF + h / 12, 0, h)
      .Z()
  },
}

const CALLOUTS: Record<string, Drawing> = {
  wedgeRoundRectCallout: f => {
    const { w, h } = f
    const r = f.ss * Math.min(frac(f, 'adj3', 16_667), 0.5)
    const { tipX, tipY, side, from, to } = calloutTail(f)
    const path = new PathB()
    // Adds the tail if it belongs to this side and otherwise leaves the path alone. The builder is
    // changed in place, which is why calls that ignore the returned value still count.
    const tail = (here: typeof side, first: number, last: number): PathB => {
      const foot = (at: number): [number, number] =>
        here === 't' || here === 'b' ? [at, here === 't' ? 0 : h] : [here === 'l' ? 0 : w, at]
      return here === side
        ? path
            .L(...foot(first))
            .L(tipX, tipY)
            .L(...foot(last))
        : path
    }
    path.M(r, 0)
    // The outline runs clockwise, so the top and right sides meet `from` first and the foot and
    // left side meet `to` first. With the wrong order the edges of the tail would cross.
    tail('t', from, to)
      .L(w - r, 0)
      .arc(w - r, r, r, r, 270, 90)
    tail('r', from, to)
      .L(w, h - r)
      .arc(w - r, h - r, r, r, 0, 90)
    tail('b', to, from)
      .L(r, h)
      .arc(r, h - r, r, r, 90, 90)
    return tail('l', to, from).L(0, r).arc(r, r, r, r, 180, 90).Z()
  },
  wedgeEllipseCallout: f => {
    const { cx, cy } = f
    const { tipX, tipY } = calloutTail(f)
    const direction = (Math.atan2(tipY - cy, tipX - cx) * 180) / Math.PI
    // Leaves out 17.2 degrees on each side of the tail's direction, so the arc covers about 325.6
    // degrees and its ends connect to the tip. TAIL_DEG is declared further down, which works
    // because this function runs only after the module has loaded.
    return new PathB()
      .arc(cx, cy, cx, cy, direction + TAIL_DEG, 360 - 2 * TAIL_DEG, 'M')
      .L(tipX, tipY)
      .Z()
  },
}

/** From the middle of the tail to each side of its foot. */
const TAIL_DEG = (0.3 * 180) / Math.PI

const BRACKETS: Record<string, Drawing> = {
  // The drawing is built twice because a builder changes in place: one shared by both parts would
  // carry the step added for the fill into the line on the open side.
  leftBracket: f => ({ fillPath: bracket(f, false).Z(), strokePath: bracket(f, false) }),
  rightBracket: f => ({ fillPath: bracket(f, true).Z(), strokePath: bracket(f, true) }),
  leftBrace: f => ({ fillPath: brace(f, false).Z(), strokePath: brace(f, false) }),
  rightBrace: f => ({ fillPath: brace(f, true).Z(), strokePath: brace(f, true) }),
  bracketPair: f => {
    const { w, h } = f
    const r = f.ss * Math.min(frac(f, 'adj', 16_667), 0.5)
    const side = (path: PathB): PathB =>
      path
        .arc(r, h - r, r, r, 90, 90, 'M')
        .L(0, r)
        .arc(r, r, r, r, 180, 90)
    return { fillPath: cornerRect(f, r, r, r, r), strokePath: bothSides(w, side) }
  },
  bracePair: f => {
    const { w, h, cy } = f
    // Four radii are stacked along the height, two at the ends and two at the point in the middle.
    // The cap of 0.25 leaves room for them.
    const r = f.ss * Math.min(frac(f, 'adj', 8333), 0.25)
    const side = (path: PathB): PathB =>
      path
        .arc(2 * r, h - r, r, r, 90, 90, 'M')
        .L(r, cy + r)
        .arc(0, cy + r, r, r, 0, -90)
        .arc(0, cy - r, r, r, 90, -90)
        .L(r, r)
        .arc(2 * r, r, r, r, 180, 90)
    return { fillPath: new PathB().polygon(r, 0, w - r, 0, w - r, h, r, h), strokePath: bothSides(w, side) }
  },
}

/** Of an arrow that bends: how thick it is, and half the width and the length of its head. */
function bentSizes(frame: ShapeFrame, widest: number): { thick: number; wing: number; head: number } {
  // The width of the head comes first because it limits the shaft: with `adj2` at 0.1 and `adj1`
  // at 0.25 the shaft is cut to 0.2 of `ss`. It can thus never be wider than the head.
  const wing = frame.ss * Math.min(frac(frame, 'adj2', 25_000), widest)
  const thick = Math.min(frame.ss * frac(frame, 'adj1', 25_000), 2 * wing)
  return { thick, wing, head: frame.ss * frac(frame, 'adj3', 25_000) }
}

/** Drawn on the left, and mirrored on the right. */
function bothSides(w: number, side: (path: PathB) => PathB): PathB {
  // The inner call draws the left side and the mapping moves it to the right; only then is the
  // left side drawn again. Mapping after both calls would move both.
  return side(side(new PathB()).through((x, y) => [w - x, y]))
}

const SIGNS: Record<string, Drawing> = {
  lineInv: ({ w, h }) => ({ strokePath: new PathB().lines(0, h, w, 0) }),
  mathDivide: f => {
    const { w, h, cx, cy } = f
    const half = (h * Math.min(frac(f, 'adj1', 23_520), 0.36745)) / 2
    const dot = Math.min(h * frac(f, 'adj3', 11_760), w * 0.36745)
    // Measured between centres, so it adds half the bar, the free gap and the dot's radius. In a
    // box of 100 by 100 that is 11.76 + 5.88 + 11.76 = 29.4.
    const away = half + h * frac(f, 'adj2', 5880) + dot
    const arm = w * MATH_ARM
    return new PathB()
      .ellipse(cx, cy - away, dot, dot)
      .ellipse(cx, cy + away, dot, dot)
      .polygon(cx - arm, cy - half, cx + arm, cy - half, cx + arm, cy + half, cx - arm, cy + half)
  },
  // `dx` and `dy` carry a sign that points into the box, so one drawing serves all four corners.
  cornerTabs: f => tabs(f, (path, x, y, dx, dy) => path.polygon(x, y, x + dx, y, x, y + dy)),
  squareTabs: f => tabs(f, (path, x, y, dx, dy) => path.polygon(x, y, x + dx, y, x + dx, y + dy, x, y + dy)),
  plaqueTabs: f =>
    tabs(f, (path, x, y, dx, dy) =>
      path
        .lines(x, y, x + dx, y)
        .Q(x + 0.8 * dx, y + 0.8 * dy, x, y + dy)
        .Z(),
    ),
  chartX: f => ({ fillPath: rectangle(f), strokePath: diagonals(f) }),
  chartStar: f => ({ fillPath: rectangle(f), strokePath: diagonals(f).lines(f.cx, 0, f.cx, f.h) }),
  chartPlus: f => ({ fillPath: rectangle(f), strokePath: new PathB().lines(f.cx, 0, f.cx, f.h).lines(0, f.cy, f.w, f.cy) }),
}

/**
 * A Map rather than a plain object, so that a preset called "constructor" finds nothing instead of
 * an inherited member. A name found in two tables takes the later one. The spreads run while the
 * module loads, so this must stay below the tables it reads.
 */
const DRAWINGS = new Map(
  Object.entries({
    ...ARCS,
    ...RINGS,
    ...CURVED,
    ...WITH_LINES,
    ...FLOWCHART,
    ...ARROWS,
    ...CURVED_ARROWS,
    ...CALLOUTS,
    ...LINE_CALLOUTS,
    ...BRACKETS,
    ...SCROLLS,
    ...ACTION_BUTTONS,
    ...SIGNS,
  }),
)

function diagonals({ w, h }: ShapeFrame): PathB {
  return new PathB().lines(0, 0, w, h).lines(0, h, w, 0)
}

/** The same small shape in all four corners. */
function tabs({ w, h }: ShapeFrame, draw: (path: PathB, x: number, y: number, dx: number, dy: number) => PathB): PathB {
  // A twentieth of the diagonal: 25 in a box of 300 by 400.
  const size = Math.hypot(w, h) / 20
  const path = new PathB()
  for (const [x, y] of [
    [0, 0],
    [w, 0],
    [w, h],
    [0, h],
  ] as const)
    draw(path, x, y, x === 0 ? size : -size, y === 0 ? size : -size)
  return path
}

/** From the first handle to the second, clockwise; `whole` where both are the same. */
function sweepOf(frame: ShapeFrame, start: number, end: number, whole: number): [start: number, sweep: number] {
  // Handles lie in the directions that are seen; an ellipse is drawn as a circle that is stretched.
  const [from, to] = [ang(frame, 'adj1', start), ang(frame, 'adj2', end)].map(deg => {
    // Finds the angle on the unstretched circle whose point appears in the wanted direction. With
    // half-axes of 100 and 50, a handle at 45 degrees becomes 63.4, and that point, (44.7, 44.7)
    // from the centre, is indeed seen at 45.
    return (Math.atan2(frame.cx * sinDeg(deg), frame.cy * cosDeg(deg)) * 180) / Math.PI
  }) as [number, number]
  return [from, clockwise(from, to) || whole]
}

function clockwise(fromDeg: number, toDeg: number): number {
  // The second remainder is needed because `%` keeps the sign of its left side in JavaScript: from
  // 270 to 0 gives -270, then 90. Results lie from 0 up to but not including 360.
  return (((toDeg - fromDeg) % 360) + 360) % 360
}

function sector({ cx, cy }: ShapeFrame, start: number, sweep: number): PathB {
  return new PathB().M(cx, cy).arc(cx, cy, cx, cy, start, sweep, 'L').Z()
}

/** The head's span is a handle too, which files may set to any number of turns. */
function circularArrow(frame: ShapeFrame, usualEnd: number, isLeft: boolean): PathB {
  const { ss, cx, cy } = frame
  const thick = ss * frac(frame, 'adj1', 12_500)
  const wing = Math.max(ss * frac(frame, 'adj5', 12_500), 0.75 * thick)
  const span = held(ang(frame, 'adj2', 1_142_319), -90, 90)
  const [start, end] = [ang(frame, 'adj4', 10_800_000), ang(frame, 'adj3', usualEnd)]
  // The head takes its span out of the angle between the handles, and its tip lands on the end
  // handle. The usual arrow sweeps 160.96 - 19.04 = 141.92 degrees; the left one gets the same as
  // a negative number and runs anticlockwise. Equal handles count as 250.
  const sweep = isLeft ? span - (clockwise(end, start) || 250) : (clockwise(start, end) || 250) - span
  const neck = start + sweep

  // The band is drawn in by `wing` to make room for the head, whose outer barb ends half a band's
  // thickness inside the box.
  const [outerX, outerY] = [inner(cx, wing), inner(cy, wing)]
  const [innerX, innerY] = [inner(outerX, thick), inner(outerY, thick)]
  const [middleX, middleY] = [(outerX + innerX) / 2, (outerY + innerY) / 2]
  const at = (deg: number, rx: number, ry: number): [number, number] => [cx + rx * cosDeg(deg), cy + ry * sinDeg(deg)]
  return new PathB()
    .arc(cx, cy, outerX, outerY, start, sweep, 'M')
    .L(...at(neck, middleX + wing, middleY + wing))
    .L(...at(isLeft ? neck - span : neck + span, middleX, middleY))
    .L(...at(neck, inner(middleX, wing), inner(middleY, wing)))
    .arc(cx, cy, innerX, innerY, neck, -sweep, 'L')
    .Z()
}

function cosDeg(deg: number): number {
  return Math.cos((deg * Math.PI) / 180)
}

function sinDeg(deg: number): number {
  return Math.sin((deg * Math.PI) / 180)
}

function inner(radius: number, thickness: number): number {
  // Stops at 0, so that a thick band closes up at the centre instead of getting a negative radius.
  return Math.max(radius - thickness, 0)
}

function rectangle({ w, h }: ShapeFrame): PathB {
  return new PathB().polygon(0, 0, w, 0, w, h, 0, h)
}

function ellipse({ cx, cy }: ShapeFrame): PathB {
  return new PathB().ellipse(cx, cy, cx, cy)
}

function ring(frame: ShapeFrame, thick: number): PathB {
  const { cx, cy } = frame
  return ellipse(frame).ellipse(cx, cy, inner(cx, thick), inner(cy, thick), true)
}

/** A rectangle with round corners, from the upper left one on, clockwise. */
function cornerRect({ w, h }: ShapeFrame, tl: number, tr: number, br: number, bl: number): PathB {
  // A radius of 0 makes `&&` yield a sweep of 0 too, and the corner stays square. Otherwise each
  // quarter turn starts where the straight edge before it ends.
  return new PathB()
    .lines(tl, 0, w - tr, 0)
    .arc(w - tr, tr, tr, tr, 270, tr && 90)
    .L(w, h - br)
    .arc(w - br, h - br, br, br, 0, br && 90)
    .L(bl, h)
    .arc(bl, h - bl, bl, bl, 90, bl && 90)
    .L(0, tl)
    .arc(tl, tl, tl, tl, 180, tl && 90)
    .Z()
}

/** A closed outline of curves, in fractions of the box. */
function curves(
  start: readonly [number, number],
  ...pieces: readonly (readonly [number, number, number, number, number, number])[]
): (frame: ShapeFrame) => PathB {
  // The pieces are kept and only multiplied by the box when a frame arrives, so one table serves
  // shapes of all sizes. Each piece holds two control points and then its end.
  return ({ w, h }) => {
    const path = new PathB().M(start[0] * w, start[1] * h)
    for (const [x1, y1, x2, y2, x, y] of pieces) path.C(x1 * w, y1 * h, x2 * w, y2 * h, x * w, y * h)
    return path.Z()
  }
}

/** Waves of this height along the upper and the lower edge. */
function waves({ w, h }: ShapeFrame, count: number, e: number): PathB {
  const path = new PathB().M(0, e)
  // One wave is two halves that bend opposite ways, so `count` waves need twice as many steps
  // across the width.
  const step = w / (2 * count)
  const half = (from: number, direction: 1 | -1, middle: number, bend: number): void => {
    const to = from + direction * step
    path.C(from + (direction * step) / 3, middle + bend, from + (direction * 2 * step) / 3, middle + bend, to, middle)
  }
  for (let at = 0; at < 2 * count; at++) half(at * step, 1, e, at % 2 === 0 ? -e : e)
  path.L(w, h - e)
  // The lower edge is drawn from right to left, so the signs are swapped: the last half, at the
  // left, bends up just like the first one above. This keeps the band equally high throughout.
  // Each half swings out by 3/4 of `e`, as a cubic curve does not reach its control points.
  for (let at = 0; at < 2 * count; at++) half(w - at * step, -1, h - e, at % 2 === 0 ? e : -e)
  return path.Z()
}

/** A band before two ends, of which only what it does not hide is drawn. */
function ribbon({ w }: ShapeFrame, y: (share: number) => number): PathB {
  // One end with its notch at 0.0833 of the width. It stops at the band's side down to 0.75 of the
  // height and goes under the band's edge only below that, so the pieces touch without
  // overlapping.
  const end = (x: (share: number) => number): number[] =>
    [[x(0), y(0.25), x(0.125), y(0.25), x(0.125), y(0.75), x(0.25), y(0.75), x(0.25), y(1), x(0), y(1), x(0.0833), y(0.625)]].flat()
  return new PathB()
    .polygon(...end(share => share * w))
    .polygon(...end(share => w - share * w))
    .polygon(0.125 * w, y(0), 0.875 * w, y(0), 0.875 * w, y(0.75), 0.125 * w, y(0.75))
}

function can({ w, h, cx }: ShapeFrame, ry: number): DrawnPaths {
  return {
    path: new PathB()
      .lines(0, ry, 0, h - ry)
      .arc(cx, h - ry, cx, ry, 180, -180)
      .L(w, ry)
      .arc(cx, ry, cx, ry, 0, -180)
      .Z(),
    strokePath: new PathB().arc(cx, ry, cx, ry, 180, -180, 'M'),
  }
}

function bracket(frame: ShapeFrame, isRight: boolean): PathB {
  const { w, h, ss } = frame
  // The two curved ends share the height, so neither may take more than half of it.
  const r = Math.min(h / 2, ss * frac(frame, 'adj', 8333))
  const path = new PathB()
  return isRight
    ? path
        .arc(0, r, w, r, 270, 90, 'M')
        .L(w, h - r)
        .arc(0, h - r, w, r, 0, 90)
    : path
        .arc(w, r, w, r, 270, -90, 'M')
        .L(0, h - r)
        .arc(w, h - r, w, r, 180, -90)
}

function brace(frame: ShapeFrame, isRight: boolean): PathB {
  const { w, h, ss, cx } = frame
  const r = Math.min(h / 4, ss * frac(frame, 'adj1', 8333))
  const middle = h * frac(frame, 'adj2', 50_000)
  // The ends bend towards one side, the middle points to the other.
  const [open, tip, way] = isRight ? [0, w, 90] : [w, 0, -90]
  // For the right brace: (0, 0) to (cx, r), down to (cx, middle - r), out to the point (w,
  // middle), back to (cx, middle + r), down, and in to (0, h). Arcs at the point turn against
  // those at the ends, which gives the brace its double bend.
  return new PathB()
    .arc(open, r, cx, r, 270, way, 'M')
    .L(cx, middle - r)
    .arc(tip, middle - r, cx, r, isRight ? 180 : 0, -way)
    .arc(tip, middle + r, cx, r, 270, -way)
    .L(cx, h - r)
    .arc(open, h - r, cx, r, isRight ? 0 : 180, way)
}
