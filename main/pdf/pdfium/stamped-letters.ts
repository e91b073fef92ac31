// What a court, a registry or a signing program prints onto a page: signature lines up the margin, numbers of files. It is no part of the
// text, and keeps no scan from being one.

/** A share of the page's width and height, on each side. */
const MARGIN = 0.1
const UPRIGHT_RAD = 0.1

interface LetterPlace {
  /** The letter's middle. */
  x: number
  y: number
  /** Radians; 0 for upright text. */
  angle: number
}

/** `page` is the size of the page on which the letter stands. */
export function isStamped({ x, y, angle }: LetterPlace, page: { width: number; height: number }): boolean {
  const isOutside = (place: number, length: number): boolean => place < MARGIN * length || place > (1 - MARGIN) * length
  return Math.abs(Math.sin(angle)) > UPRIGHT_RAD || isOutside(x, page.width) || isOutside(y, page.height)
}
