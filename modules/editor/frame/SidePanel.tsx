// What stands in the place at the side of the document, of which there is one at a time.

import { X } from 'lucide-react'
import type { ReactNode } from 'react'
import { useStrings } from '../../../page/strings'
import { IconButton } from '../../../page/ui'
import { EDITOR_STRINGS } from '../strings'

export interface SidePanelProps {
  /** Names the panel for those who cannot see it. */
  label: string
  /** A title with an icon, or the panel's tabs. */
  head: ReactNode
  /** Buttons before that which closes the panel. */
  buttons?: ReactNode
  onClose: () => void
  children: ReactNode
}

export function SidePanel({ label, head, buttons, onClose, children }: SidePanelProps) {
  const t = useStrings(EDITOR_STRINGS)
  return (
    <section className="side-panel" aria-label={label}>
      <header>
        <div className="side-panel-head">{head}</div>
        {buttons}
        <IconButton size="small" icon={<X />} label={t('close')} onClick={onClose} />
      </header>
      <div className="side-panel-body">{children}</div>
    </section>
  )
}
