import type { ReactNode } from 'react'
import './notice.css'

/** Stands in the place of a document that cannot be shown, or not yet. */
export function Notice({ isFailure = false, children }: { isFailure?: boolean; children: ReactNode }) {
  return (
    <div className="editor-notice" role={isFailure ? 'alert' : undefined}>
      {children}
    </div>
  )
}
