import { useEffect, type ReactNode } from 'react'
import { refuseKeys } from './focus-when-active'
import './notice.css'

/** Stands in the place of a document that cannot be shown, or not yet. */
export function Notice({ isFailure = false, children }: { isFailure?: boolean; children: ReactNode }) {
  useEffect(() => {
    if (isFailure) refuseKeys()
  }, [isFailure])
  return (
    <div className="editor-notice" role={isFailure ? 'alert' : undefined}>
      {children}
    </div>
  )
}
