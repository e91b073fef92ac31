// Boxes on a page: points from the lower-left corner of the page as shown, y upward, so `y1` is the top.

export interface Rect {
  x0: number
  y0: number
  x1: number
  y1: number
}

export interface Point {
  x: number
  y: number
}

export function approxEq(a: number, b: number, tolerance: number): boolean {
  return Math.abs(a - b) <= tolerance
}

/** Negative for an inverted box, as is `rectHeight`. */
export function rectWidth(rect: Rect): number {
  return rect.x1 - rect.x0
}

export function rectHeight(rect: Rect): number {
  return rect.y1 - rect.y0
}

export function rectArea(rect: Rect): number {
  return Math.max(0, rectWidth(rect)) * Math.max(0, rectHeight(rect))
}

export function rectCenterX(rect: Rect): number {
  return (rect.x0 + rect.x1) / 2
}

export function rectCenterY(rect: Rect): number {
  return (rect.y0 + rect.y1) / 2
}

export function rectUnion(a: Rect, b: Rect): Rect {
  return { x0: Math.min(a.x0, b.x0), y0: Math.min(a.y0, b.y0), x1: Math.max(a.x1, b.x1), y1: Math.max(a.y1, b.y1) }
}

/** The zero box for an empty list. */
export function rectUnionAll(rects: readonly Rect[]): Rect {
  if (rects.length === 0) return { x0: 0, y0: 0, x1: 0, y1: 0 }
  const all = { ...rects[0]! }
  for (const rect of rects) growRect(all, rect)
  return all
}

/** Changes the first box, for those that take in many. */
export function growRect(rect: Rect, other: Rect): void {
  if (other.x0 < rect.x0) rect.x0 = other.x0
  if (other.y0 < rect.y0) rect.y0 = other.y0
  if (other.x1 > rect.x1) rect.x1 = other.x1
  if (other.y1 > rect.y1) rect.y1 = other.y1
}

/** The smallest box that holds all points; nothing without any. */
export function rectAround(points: readonly Point[]): Rect | undefined {
  if (points.length === 0) return undefined
  const rect = { x0: Infinity, y0: Infinity, x1: -Infinity, y1: -Infinity }
  for (const { x, y } of points) {
    if (x < rect.x0) rect.x0 = x
    if (x > rect.x1) rect.x1 = x
    if (y < rect.y0) rect.y0 = y
    if (y > rect.y1) rect.y1 = y
  }
  return rect
}

export function intersectArea(a: Rect, b: Rect): number {
  const width = Math.min(a.x1, b.x1) - Math.max(a.x0, b.x0)
  const height = Math.min(a.y1, b.y1) - Math.max(a.y0, b.y0)
  return width > 0 && height > 0 ? width * height : 0
}

/** The share of `a` that `b` covers. */
export function overlapRatio(a: Rect, b: Rect): number {
  const area = rectArea(a)
  return area > 0 ? intersectArea(a, b) / area : 0
}

/** How much of the lower of the two stands beside the other. */
export function verticalOverlapRatio(a: Rect, b: Rect): number {
  const height = Math.min(rectHeight(a), rectHeight(b))
  return height > 0 ? Math.max(0, Math.min(a.y1, b.y1) - Math.max(a.y0, b.y0)) / height : 0
}

/** Edges included; `margin` widens the box on every side. */
export function rectHolds(rect: Rect, x: number, y: number, margin = 0): boolean {
  return x >= rect.x0 - margin && x <= rect.x1 + margin && y >= rect.y0 - margin && y <= rect.y1 + margin
}

export function holdsCenterOf(rect: Rect, other: Rect, margin = 0): boolean {
  return rectHolds(rect, rectCenterX(other), rectCenterY(other), margin)
}

export function touches(a: Rect, b: Rect, tolerance: number): boolean {
  return a.x0 <= b.x1 + tolerance && b.x0 <= a.x1 + tolerance && a.y0 <= b.y1 + tolerance && b.y0 <= a.y1 + tolerance
}

/** Nothing when they share no area. */
export function intersectRects(a: Rect, b: Rect): Rect | undefined {
  const rect = { x0: Math.max(a.x0, b.x0), y0: Math.max(a.y0, b.y0), x1: Math.min(a.x1, b.x1), y1: Math.min(a.y1, b.y1) }
  return rect.x1 > rect.x0 && rect.y1 > rect.y0 ? rect : undefined
}
