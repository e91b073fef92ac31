// What the menu "Insert" puts on the sheet.

import { showMessage } from '../../../../page/ui'
import type { Desk } from '../../view/desk'
import { mayChange } from '../change'
import { accentsOf } from './accents'
import { addDrawing } from './add-drawing'
import type { ChartKind } from './charts/chart-kind'
import { chartOfCells } from './charts/chart-of-cells'

const CHART_SIZE = { width: 560, height: 320 }

/** Of the selected cells. Its panel opens first, so that the chart finds a place beside it. */
export async function insertChart(desk: Desk, kind: ChartKind): Promise<void> {
  const { editor, place, t, view } = desk
  if (!place || !mayChange(desk)) return
  const chart = await chartOfCells(editor, kind, t('series'))
  if (!chart) return showMessage(t('noNumbers'))
  view.change({ panel: 'format' })
  await place.grid.settled()
  addDrawing(editor, place.grid, { kind: 'chart', chart, added: { chartColors: accentsOf(editor) } }, CHART_SIZE)
}
