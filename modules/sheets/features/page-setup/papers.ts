// Sizes of paper by the numbers that files have for them, in inches and upright.

export interface Paper {
  name: string
  width: number
  height: number
}

const mm = (name: string, width: number, height: number): Paper => ({ name, width: width / 25.4, height: height / 25.4 })

export const PAPERS = new Map<number, Paper>([
  [9, mm('A4', 210, 297)],
  [8, mm('A3', 297, 420)],
  [11, mm('A5', 148, 210)],
  [70, mm('A6', 105, 148)],
  [12, mm('B4', 257, 364)],
  [13, mm('B5', 182, 257)],
  [1, { name: 'Letter', width: 8.5, height: 11 }],
  [5, { name: 'Legal', width: 8.5, height: 14 }],
  [3, { name: 'Tabloid', width: 11, height: 17 }],
  [7, { name: 'Executive', width: 7.25, height: 10.5 }],
])

/** What nobody knows is printed on the usual paper. */
export function paperOf(paperSize: number): Paper {
  return PAPERS.get(paperSize) ?? PAPERS.get(9)!
}
