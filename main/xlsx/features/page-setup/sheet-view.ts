// What the window shows of a worksheet: frozen panes, gridlines, headings. A sheet may have several views; the first is the usual one.

import { editChild, element, rawAttr, readRoot, setAttrs } from '../../../office-graphics/markup'
import { cutOut } from '../../../office-graphics/xml'
import type { WorkbookPageSetupState } from '../../contract'
import { editWorksheetChild, toA1Address } from '../../package'

const VIEWS_ORDER = ['sheetView', 'extLst']
/**
 * The format wants the pane ahead of the selections, so a new one cannot simply be appended.
 */
const VIEW_ORDER = ['pane', 'selection', 'pivotSelection', 'extLst']

export function changeSheetView(worksheetXml: string, state: Omit<WorkbookPageSetupState, 'sheetId'>): string {
  const { frozenRows, frozenColumns, showGridlines, showFormulas, showHeadings } = state
  // Gridlines and headings are shown by default and formulas are not. Null therefore stands for
  // shown in two of these and for hidden in the third.
  const attributes = {
    showGridLines: showGridlines === undefined ? undefined : showGridlines ? null : 0,
    showFormulas: showFormulas === undefined ? undefined : showFormulas ? 1 : null,
    showRowColHeaders: showHeadings === undefined ? undefined : showHeadings ? null : 0,
  }
  const isFreezing = frozenRows !== undefined || frozenColumns !== undefined
  if (!isFreezing && Object.values(attributes).every(value => value === undefined)) return worksheetXml
  // Rows and columns are frozen by one pane, so naming one side sets the other to zero: one frozen
  // row alone releases columns frozen before.
  const [rows, columns] = [frozenRows ?? 0, frozenColumns ?? 0]
  // Settings that only restore defaults do not create a view on a sheet that has none.
  const needsView = rows + columns > 0 || Object.values(attributes).some(value => value != null)
  return editWorksheetChild(worksheetXml, 'sheetViews', views =>
    views || needsView
      ? editChild(views ?? '<sheetViews/>', VIEWS_ORDER, 'sheetView', (view = '<sheetView workbookViewId="0"/>') =>
          setAttrs(isFreezing ? setFrozenPane(view, rows, columns) : view, attributes),
        )
      : undefined,
  )
}

/**
 * Takes out the old pane first and then builds a new one, so the result doesn't depend on how the
 * view was split before. Selections tied to a pane go too, because the pane they name may not
 * exist in the new split.
 */
function setFrozenPane(view: string, rows: number, columns: number): string {
  const panes = (readRoot(view)?.children ?? []).filter(
    ({ name, from, contentFrom }) =>
      name === 'pane' || (name === 'selection' && rawAttr(view.slice(from, contentFrom), 'pane') !== undefined),
  )
  const whole = cutOut(view, panes)
  if (rows + columns === 0) return whole
  // The address counts from zero, so two rows and three columns give D3, the first cell outside
  // the frozen part.
  const pane = element('pane', {
    xSplit: columns || undefined,
    ySplit: rows || undefined,
    topLeftCell: toA1Address(rows, columns),
    activePane: columns === 0 ? 'bottomLeft' : rows === 0 ? 'topRight' : 'bottomRight',
    state: 'frozen',
  })
  // Rows are frozen from where the view was last scrolled to: all above could not be reached any more.
  return editChild(setAttrs(whole, { topLeftCell: null }), VIEW_ORDER, 'pane', () => pane)
}
