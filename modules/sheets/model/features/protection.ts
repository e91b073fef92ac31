/*
 * Holds whether a sheet is protected and which ranges stay editable, each read from the file,
 * carried along as cells move and handed to a save.
 */
import type { WorkbookProtectedRangeState } from '../../../../main/xlsx/contract'
import type { Feature } from '../feature'

export type EditableRange = WorkbookProtectedRangeState['ranges'][number] & { hasPassword?: boolean }

export const PROTECTION: Feature<boolean> = {
  inFile: ({ sheetProtection }) => sheetProtection?.protected ?? false,
  follow: isProtected => isProtected,
  save: (isProtected, was, sheetId, { sheetProtections }) => {
    // Only a change is saved; an untouched sheet adds nothing.
    if (isProtected !== was) sheetProtections.push({ sheetId, protected: isProtected })
  },
}

/** What may be changed while the sheet is protected. */
export const EDITABLE_RANGES: Feature<readonly EditableRange[]> = {
  inFile: ({ protectedRanges }) => protectedRanges,
  follow: (ranges, follower) =>
    ranges.flatMap(range => {
      const left = range.sqref
        .split(' ')
        .map(follower.marked)
        .filter(cells => !cells.includes('#REF!'))
      // Areas that have become #REF! are dropped one by one, and the range goes once none is left.
      return left.length > 0 ? { ...range, sqref: left.join(' ') } : []
    }),
  save: (ranges, _, sheetId, { protectedRangeStates }) =>
    void protectedRangeStates.push({ sheetId, ranges: ranges.map(({ name, sqref }) => ({ name, sqref })) }),
}
