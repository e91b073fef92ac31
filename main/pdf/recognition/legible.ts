import type { OcrResult } from '../layout'

const LEAST_CONFIDENCE = 0.55

/** Handwriting and foreign letters are not, and somebody else may know them. A page without letters has nothing more to tell. */
export function isLegible({ lines }: OcrResult): boolean {
  return lines.length === 0 || lines.reduce((sum, { confidence }) => sum + confidence, 0) / lines.length >= LEAST_CONFIDENCE
}
