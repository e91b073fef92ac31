// Angles in radians, clockwise, as PDFium gives them for characters.

const SLANT_RAD = 0.26

/** From -π to π. */
export function normalizeAngle(angle: number): number {
  return angle - 2 * Math.PI * Math.round(angle / (2 * Math.PI))
}

/** Whether the two differ by no more than a slant. */
export function isSlantOf(a: number, b: number): boolean {
  return Math.abs(normalizeAngle(a - b)) <= SLANT_RAD
}
