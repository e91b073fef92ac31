// Classes of code points in a page's text.

const FIGURES = /^[^\p{L}]*\d[^\p{L}]*$/u
const WRITTEN = /[\p{L}\p{N}±×÷−%()[\]]/u

/** PDFium gives it for a hyphen at the end of a line. */
export const HYPHEN_MARKER = 2

export function isNewlineCode(code: number): boolean {
  return code === 10 || code === 13
}

/** U+3000 is as wide as an ideograph; others are as wide as a letter, a figure or less. */
export function isSpaceCode(code: number): boolean {
  // Asked several times for every character of a document.
  if (code <= 160) return code === 32 || code === 160 || code === 9
  return code >= 0x2000 && (code <= 0x200a || code === 0x202f || code === 0x3000)
}

/** No line ends at it. */
export function isBindingSpaceCode(code: number): boolean {
  return code === 160 || code === 0x202f
}

/** Neither a space nor a control code. */
export function isVisibleCode(code: number): boolean {
  return code > 31 && !isSpaceCode(code)
}

const BULLETS = '•◦▪▫‣∙·●○■□◆◇❑❖➢✓'
/** In a font of its own "o" is a small circle, and fonts of signs have bullets at the places of others. */
const FONT_BULLET = /^[o!§\p{Co}]$/u

/** Whether what begins with these letters is marked by the first; their fonts tell a letter that serves as a bullet. */
export function isBullet(mark: string, font: string, nextFont: string | undefined): boolean {
  return (mark !== '' && BULLETS.includes(mark)) || (FONT_BULLET.test(mark) && nextFont !== undefined && nextFont !== font)
}

/** An amount, a date, a number: digits and signs without a letter. */
export function hasFiguresAlone(text: string): boolean {
  return FIGURES.test(text)
}

/** Letters, digits and the signs that are set among them. Others may be arrows or the points of a plot. */
export function isWritten(text: string): boolean {
  return WRITTEN.test(text)
}
