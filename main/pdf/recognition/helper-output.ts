// What programs print that read the letters on the picture of a page.

export interface HelperOutput {
  lines: HelperLine[]
  /** The share of the page that is plain paper. */
  paper?: number
  /** The page stands on its head: boxes are those of the page when it is turned. */
  isUpsideDown?: boolean
}

export interface HelperLine {
  t: string
  /** How sure it is, from 0 to 1. */
  c: number
  b: HelperBox
  chars?: { t: string; b: HelperBox }[]
}

/** Left, bottom, right and top, as fractions of the page from its lower-left corner. */
export type HelperBox = [number, number, number, number]
