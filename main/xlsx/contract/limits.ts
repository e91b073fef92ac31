// What the contract sets once. It stands apart from the schemas, so that programs without them start without their library.

/** The last row and column of a sheet, counted from 0. */
export const LAST_ROW = 1_048_575
export const LAST_COLUMN = 16_383

/** The most cells of one range read, and the longest list in its result. */
export const MAX_RANGE_CELLS = 100_000

/** A part of a package that is larger than this when unpacked is never loaded as text: it can be kept, not changed. */
export const MAX_PATCH_ENTRY_BYTES = 500 * 1024 * 1024

export const SPARKLINE_TYPES = ['line', 'column', 'stacked'] as const
