// One line of a settings pane: what is set, its value, and what changes it.

import type { ReactNode } from 'react'

export interface SettingsRowProps {
  label: string
  hint?: string
  error?: string
  children: ReactNode
}

export function SettingsRow({ label, hint, error, children }: SettingsRowProps) {
  return (
    <div className="settings-row">
      <div className="settings-label">
        {label}
        {hint && <p className="settings-hint">{hint}</p>}
        {error && (
          <p className="settings-error" role="alert">
            {error}
          </p>
        )}
      </div>
      <div className="settings-value">{children}</div>
    </div>
  )
}
