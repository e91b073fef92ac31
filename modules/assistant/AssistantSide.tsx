// The assistant's place beside a document. The panel is loaded when it is first opened.

import { lazy } from 'react'
import { LatePart } from '../../page/ui'
import type { AssistantPanelProps } from './AssistantPanel'

const AssistantPanel = lazy(async () => ({ default: (await import('./AssistantPanel')).AssistantPanel }))

export function AssistantSide(panel: AssistantPanelProps) {
  return (
    <LatePart>
      <AssistantPanel {...panel} />
    </LatePart>
  )
}
