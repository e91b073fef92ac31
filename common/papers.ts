// Sizes of paper by the names that people know them by. Editors choose which they offer; what a printer is told of them stands in
// `runtime/printed-pages.ts`.

export type PaperName = keyof typeof PAPERS

const mm = (width: number, height: number) => ({ width: width / 25.4, height: height / 25.4 })

/** In inches, upright. */
export const PAPERS = {
  A3: mm(297, 420),
  A4: mm(210, 297),
  A5: mm(148, 210),
  A6: mm(105, 148),
  B4: mm(257, 364),
  B5: mm(182, 257),
  Letter: { width: 8.5, height: 11 },
  Legal: { width: 8.5, height: 14 },
  Tabloid: { width: 11, height: 17 },
  Executive: { width: 7.25, height: 10.5 },
} as const satisfies Record<string, { width: number; height: number }>
