import { Info, TriangleAlert } from 'lucide-react'
import type { ReactNode } from 'react'
import { Button } from '../../../page/ui'

export interface MessageLineProps {
  isFailure?: boolean
  /** What can be done about it. */
  button?: { label: string; onClick: () => void }
  children: ReactNode
}

/** The line above the document that says what is special about it: restored, protected, not saved. */
export function MessageLine({ isFailure = false, button, children }: MessageLineProps) {
  return (
    <div className="editor-message" role={isFailure ? 'alert' : 'status'} data-failure={isFailure ? '' : undefined}>
      {isFailure ? <TriangleAlert aria-hidden /> : <Info aria-hidden />}
      <p>{children}</p>
      {button && (
        <Button size="small" onClick={button.onClick}>
          {button.label}
        </Button>
      )}
    </div>
  )
}
