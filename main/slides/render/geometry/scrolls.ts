// Sheets and bands whose ends are rolled or folded.

import type { Drawing, DrawnPaths } from './drawing'
import { PathB } from './path-builder'
import { frac, shapeFrame, type ShapeFrame } from './shape-frame'

/**
 * One routine serves several shapes through the point mapping given to PathB. The scrolls pass a
 * function because they need two separate paths, one to fill and one to stroke.
 */
export const SCROLLS: Record<string, Drawing> = {
  horizontalScroll: frame => scroll(frame, () => new PathB()),
  // A 200 by 100 box is laid out as 100 by 200, and swapping x and y brings each point back inside
  // the real box.
  verticalScroll: ({ w, h, adjust }) => scroll(shapeFrame(h, w, adjust), () => new PathB((x, y) => [y, x])),
  ellipseRibbon: frame => bentRibbon(frame, new PathB()),
  ellipseRibbon2: frame => bentRibbon(frame, new PathB((x, y) => [x, frame.h - y])),
  leftRightRibbon: frame => {
    const { w, h, ss, cx } = frame
    const head = Math.min(ss * frac(frame, 'adj2', 50_000), cx)
    const fold = h * frac(frame, 'adj3', 16_667)
    // With h = 120 and the usual handles, fold is about 20, middle 50 and half 12.5, so this arrow
    // spans 0 to 100 and its shaft 37.5 to 62.5. The second arrow, turned about the box's centre,
    // spans 20 to 120.
    const middle = (h - fold) / 2
    const half = (middle * frac(frame, 'adj1', 50_000)) / 2
    const [top, bottom] = [middle - half, middle + half]
    const arrow = (path: PathB): PathB => path.polygon(0, middle, head, 0, head, top, cx, top, cx, bottom, head, bottom, head, 2 * middle)
    return arrow(arrow(new PathB()).through((x, y) => [w - x, h - y]))
  },
}

/** The upper edge is rolled on the right, the lower one on the left. */
function scroll(frame: ShapeFrame, path: () => PathB): DrawnPaths {
  const { w, h, ss } = frame
  const roll = ss * Math.min(frac(frame, 'adj', 12_500), 0.25)
  const r = roll / 2
  return {
    path: path()
      .arc(r, roll + r, r, r, 180, 90, 'M')
      .L(w - roll, roll)
      .L(w - roll, r)
      .arc(w - r, r, r, r, 180, 180)
      .L(w, h - roll - r)
      .arc(w - r, h - roll - r, r, r, 0, 90)
      .L(roll, h - roll)
      .L(roll, h - r)
      .arc(r, h - r, r, r, 0, 180)
      .Z(),
    strokePath: path()
      .arc(w - r, r, r, r, 0, 90, 'M')
      .L(w - roll, roll)
      .arc(r, roll + r, r, r, 180, -180, 'M')
      .L(roll, h - roll),
  }
}

/** A band that sags in the middle, before two ends. */
function bentRibbon({ w, h }: ShapeFrame, path: PathB): PathB {
  const sag = h / 8
  const [left, right] = [w / 4, (3 * w) / 4]
  // A parabola: 0 at both sides, the full sag at w / 2 and three quarters of it at w / 4. Being
  // symmetric, it suits the mirrored end as well.
  const low = (x: number): number => sag * 4 * (x / w) * (1 - x / w)
  const end = (x: (share: number) => number): PathB =>
    path.polygon(x(0), 0, x(0.25), low(left), x(0.25), h * 0.75 + low(left), x(0), h * 0.75, x(0.125), h * 0.375 + low(w / 8))
  end(share => share * w)
  end(share => w - share * w)
  // The lower control point lies below the box, but the curve goes only halfway to it: for h = 160
  // it bottoms out at 157.5.
  return path
    .M(left, h / 4 + low(left) - sag / 2)
    .Q(w / 2, h / 4 + sag * 1.25, right, h / 4 + low(left) - sag / 2)
    .L(right, h - sag)
    .Q(w / 2, h + sag * 0.75, left, h - sag)
    .Z()
}
