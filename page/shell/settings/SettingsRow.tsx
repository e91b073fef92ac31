// One line of a settings pane: what is set, its value, and what changes it.

import type { ReactNode } from 'react'

export function SettingsRow({ label, children }: { label: string; children: ReactNode }) {
  return (
    <div className="settings-row">
      <span className="settings-label">{label}</span>
      <div className="settings-value">{children}</div>
    </div>
  )
}
