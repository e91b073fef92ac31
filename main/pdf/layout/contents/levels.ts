const LEVEL_INDENT_PT = 14
const MAX_TOC_LEVEL = 9

/** 1 for entries at the left edge. */
export function levelOf(x0: number, left: number): number {
  return Math.min(MAX_TOC_LEVEL, 1 + Math.floor((x0 - left) / LEVEL_INDENT_PT))
}
