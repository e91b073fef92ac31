import type { WorkbookPageSetupState } from '../../../../main/xlsx/contract'
import type { Feature } from '../feature'

/** What was changed of the printed pages. What the file says stands in the sheet's `pageSetup`, `rowBreaks` and `colBreaks`. */
export type PageChanges = Omit<
  WorkbookPageSetupState,
  'sheetId' | 'frozenRows' | 'frozenColumns' | 'showGridlines' | 'showFormulas' | 'showHeadings'
>

export const PAGE_SETUP: Feature<PageChanges> = {
  inFile: () => ({}),
  follow: (page, follower) => ({
    ...page,
    ...(page.printArea && { printArea: areasLeft(follower.marked(page.printArea)) }),
    ...(page.printTitles && { printTitles: areasLeft(follower.marked(page.printTitles)) }),
    ...(page.rowBreaks && { rowBreaks: page.rowBreaks.flatMap(row => follower.place({ row, column: 0 })?.row ?? []) }),
    ...(page.colBreaks && { colBreaks: page.colBreaks.flatMap(column => follower.place({ row: 0, column })?.column ?? []) }),
  }),
  save(page, _, sheetId, { pageSetupStates }) {
    if (Object.values(page).some(setting => setting !== undefined)) pageSetupStates.push({ sheetId, ...page })
  },
}

/** Null when all of them were deleted. */
export function areasLeft(areas: string): string | null {
  const left = areas.split(',').filter(area => !area.includes('#REF!'))
  return left.length > 0 ? left.join(',') : null
}
