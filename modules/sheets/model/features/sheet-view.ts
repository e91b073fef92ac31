import type { Feature } from '../feature'

/** How a sheet is shown on the screen. */
export interface SheetView {
  frozenRows: number
  frozenColumns: number
  showGridlines: boolean
  showFormulas: boolean
  showHeadings: boolean
}

export const SHEET_VIEW: Feature<SheetView> = {
  inFile: ({ record }) => ({
    frozenRows: record.freeze?.frozenRows ?? 0,
    frozenColumns: record.freeze?.frozenColumns ?? 0,
    showGridlines: record.showGridLines,
    showFormulas: record.showFormulas ?? false,
    showHeadings: record.showRowColHeaders ?? true,
  }),
  follow: view => view,
  save(view, was, sheetId, { pageSetupStates }) {
    const changed = Object.fromEntries(Object.entries(view).filter(([name, value]) => was[name as keyof SheetView] !== value))
    if (Object.keys(changed).length === 0) return
    // A pane is told by both of its counts.
    const { frozenRows, frozenColumns } = view
    const pane = 'frozenRows' in changed || 'frozenColumns' in changed ? { frozenRows, frozenColumns } : {}
    pageSetupStates.push({ sheetId, ...changed, ...pane })
  },
}
