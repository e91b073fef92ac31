// The panel beside the cells. A new one is a line here and a name in `view-state`.

import { ChartColumn, Lock, SlidersHorizontal, Tags } from 'lucide-react'
import type { ReactNode } from 'react'
import type { ChartInfo } from '../../../main/xlsx/contract'
import { useStrings } from '../../../page/strings'
import { SidePanel, useStore } from '../../shared'
import { SHEETS_STRINGS, type SheetsKey } from '../strings'
import type { Desk } from '../view/desk'
import type { PanelName } from '../view/view-state'
import { CellFormatPanel } from './cell-format/CellFormatPanel'
import { selectedDrawing } from './drawings/add-drawing'
import { ChartPanel } from './drawings/ChartPanel'
import type { Drawing } from './drawings/state'
import { NamesPanel } from './names/NamesPanel'
import { ProtectionPanel } from './protection/ProtectionPanel'
import './panels.css'

interface Panel {
  title: SheetsKey
  icon: ReactNode
  content: ReactNode
}

/** "Format" shows what is selected. */
function panelOf(desk: Desk, name: PanelName, drawing: Drawing | undefined): Panel {
  if (name === 'names') return { title: 'names', icon: <Tags />, content: <NamesPanel desk={desk} /> }
  if (name === 'protection') return { title: 'protection', icon: <Lock />, content: <ProtectionPanel desk={desk} /> }
  if (isChart(drawing))
    return { title: 'chart', icon: <ChartColumn />, content: <ChartPanel key={drawing.id} desk={desk} drawing={drawing} /> }
  return { title: 'cells', icon: <SlidersHorizontal />, content: <CellFormatPanel desk={desk} /> }
}

export function FeaturePanel({ desk, name }: { desk: Desk; name: PanelName }) {
  const t = useStrings(SHEETS_STRINGS)
  const drawing = useStore(desk.editor, () => selectedDrawing(desk.editor))
  const { title, icon, content } = panelOf(desk, name, drawing)
  return (
    <SidePanel
      label={t(title)}
      head={
        <>
          {icon}
          {t(title)}
        </>
      }
      onClose={() => desk.view.change({ panel: undefined })}
    >
      {content}
    </SidePanel>
  )
}

function isChart(drawing: Drawing | undefined): drawing is Drawing & { chart: ChartInfo } {
  return drawing?.chart !== undefined
}
