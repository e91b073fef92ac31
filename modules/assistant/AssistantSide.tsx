// The assistant's place beside a document. The panel is loaded when it is first opened.

import { Suspense, lazy } from 'react'
import type { AssistantPanelProps } from './AssistantPanel'

const AssistantPanel = lazy(async () => ({ default: (await import('./AssistantPanel')).AssistantPanel }))

export function AssistantSide(panel: AssistantPanelProps) {
  return (
    <Suspense>
      <AssistantPanel {...panel} />
    </Suspense>
  )
}
