// A section of the sidebar or of the settings.

import type { LucideIcon } from 'lucide-react'
import './side-entry.css'

export interface SideEntryProps {
  icon: LucideIcon
  text: string
  /**
   * Without it no number is drawn. 0 is drawn, since the check is for undefined.
   */
  count?: number
  /**
   * Becomes aria-current, which is left out altogether when this is false.
   */
  isCurrent: boolean
  onOpen: () => void
}

export function SideEntry({ icon: Icon, text, count, isCurrent, onOpen }: SideEntryProps) {
  return (
    <button type="button" className="side-entry" aria-current={isCurrent ? 'page' : undefined} onClick={onOpen}>
      <Icon aria-hidden />
      <span className="side-text">{text}</span>
      {count !== undefined && <span className="side-count">{count}</span>}
    </button>
  )
}
