// The panel beside the cells. A new one is a row here and a name in `view-state`.

import { Lock, SlidersHorizontal, Tags } from 'lucide-react'
import type { ComponentType, ReactNode } from 'react'
import { useStrings } from '../../../page/strings'
import { SidePanel } from '../../shared'
import { SHEETS_STRINGS, type SheetsKey } from '../strings'
import type { Desk } from '../view/desk'
import type { PanelName } from '../view/view-state'
import { CellFormatPanel } from './cell-format/CellFormatPanel'
import { NamesPanel } from './names/NamesPanel'
import { ProtectionPanel } from './protection/ProtectionPanel'
import './panels.css'

interface PanelRow {
  title: SheetsKey
  icon: ReactNode
  Content: ComponentType<{ desk: Desk }>
}

const PANELS: Record<PanelName, PanelRow> = {
  format: { title: 'cells', icon: <SlidersHorizontal />, Content: CellFormatPanel },
  names: { title: 'names', icon: <Tags />, Content: NamesPanel },
  protection: { title: 'protection', icon: <Lock />, Content: ProtectionPanel },
}

export function FeaturePanel({ desk, name }: { desk: Desk; name: PanelName }) {
  const t = useStrings(SHEETS_STRINGS)
  const { title, icon, Content } = PANELS[name]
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
      <Content desk={desk} />
    </SidePanel>
  )
}
