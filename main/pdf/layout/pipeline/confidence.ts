// How far the layout of a page can be trusted.

const BAD_UNICODE_WEIGHT = 3
const BAD_UNICODE_PENALTY_MAX = 0.45
const STREAM_TABLE_WEIGHT = 0.5
const WARNING_PENALTY = 0.06
const WARNING_PENALTY_MAX = 0.3

interface PageDoubts {
  badUnicodeRatio: number
  /** The confidences of tables that were found without rules. */
  tableConfidences: readonly number[]
  warningCount: number
}

/** From 0 to 1. */
export function pageConfidence({ badUnicodeRatio, tableConfidences, warningCount }: PageDoubts): number {
  const text = Math.min(BAD_UNICODE_PENALTY_MAX, BAD_UNICODE_WEIGHT * Math.max(0, badUnicodeRatio))
  const tables = STREAM_TABLE_WEIGHT * Math.max(0, 1 - Math.min(1, ...tableConfidences))
  const warnings = Math.min(WARNING_PENALTY_MAX, WARNING_PENALTY * warningCount)
  return Math.min(1, Math.max(0, 1 - text - tables - warnings))
}
