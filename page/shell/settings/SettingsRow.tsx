// One line of a settings pane: what is set, its value, and what changes it.

import type { ReactNode } from 'react'

export interface SettingsRowProps {
  label: string
  hint?: string
  children: ReactNode
}

export function SettingsRow({ label, hint, children }: SettingsRowProps) {
  return (
    <div className="settings-row">
      <div className="settings-label">
        {label}
        {hint && <p className="settings-hint">{hint}</p>}
      </div>
      <div className="settings-value">{children}</div>
    </div>
  )
}
