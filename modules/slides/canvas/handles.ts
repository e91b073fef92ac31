// What a dragged handle makes of an element's box. The side or corner across from it stays where it is, in turned boxes too.

import { turned, type Point, type Rect } from '../deck/places'

/** -1 is the left or upper edge, 1 the right or lower one, 0 neither. */
export interface Handle {
  x: -1 | 0 | 1
  y: -1 | 0 | 1
}

export const HANDLES: readonly Handle[] = [
  { x: -1, y: -1 },
  { x: 0, y: -1 },
  { x: 1, y: -1 },
  { x: 1, y: 0 },
  { x: 1, y: 1 },
  { x: 0, y: 1 },
  { x: -1, y: 1 },
  { x: -1, y: 0 },
]

/** Their radius on the screen. */
export const HANDLE_PX = 5
const LEAST_PX = 4

/** `by` is how far the pointer has gone on the slide. */
export function resized(box: Rect, rotationDeg: number, handle: Handle, by: Point, keepsShape: boolean): Rect {
  const local = turned(by, -rotationDeg)
  let w = Math.max(LEAST_PX, box.w + handle.x * local.x)
  let h = Math.max(LEAST_PX, box.h + handle.y * local.y)
  if (keepsShape && handle.x !== 0 && handle.y !== 0 && box.w > 0 && box.h > 0) {
    const factor = Math.max(w / box.w, h / box.h)
    w = box.w * factor
    h = box.h * factor
  }
  // The centre moves half as far as the edge, in the direction of the turned box.
  const shift = turned({ x: (handle.x * (w - box.w)) / 2, y: (handle.y * (h - box.h)) / 2 }, rotationDeg)
  const centre = { x: box.x + box.w / 2 + shift.x, y: box.y + box.h / 2 + shift.y }
  return { x: centre.x - w / 2, y: centre.y - h / 2, w, h }
}

const QUARTER = 90
const NEAR_DEG = 3
const STEP_DEG = 15

/** Degrees for a handle above the box. Right angles hold on a little, with `isStepped` only every fifteenth degree counts. */
export function rotationTo(centre: Point, pointer: Point, isStepped: boolean): number {
  const degrees = (Math.atan2(pointer.x - centre.x, centre.y - pointer.y) * 180) / Math.PI
  const step = isStepped ? STEP_DEG : QUARTER
  const stop = Math.round(degrees / step) * step
  const next = isStepped || Math.abs(degrees - stop) <= NEAR_DEG ? stop : Math.round(degrees)
  return (next + 360) % 360
}

export function cursorOf({ x, y }: Handle, rotationDeg: number): string {
  const steps = Math.round((Math.atan2(y, x) * 180) / Math.PI / 45 + rotationDeg / 45)
  // Counted from the right: across, down to the right, down, down to the left.
  return ['ew-resize', 'nwse-resize', 'ns-resize', 'nesw-resize'][((steps % 4) + 4) % 4]!
}
