// What stands in a page's place until its document is there, and when it cannot be opened.

import { useStrings } from '../../page/strings'
import { Opening } from '../../page/ui'
import { EditorFrame } from './frame/EditorFrame'
import { Notice } from './Notice'
import { EDITOR_STRINGS } from './strings'

export interface OpeningFrameProps {
  hasFailed?: boolean
  /** For the user's eyes. */
  reason?: string
}

export function OpeningFrame({ hasFailed = false, reason }: OpeningFrameProps) {
  const t = useStrings(EDITOR_STRINGS)
  return (
    <EditorFrame>
      {hasFailed ? (
        <Notice isFailure>
          <h1>{t('cannotOpen')}</h1>
          {reason && <p>{reason}</p>}
        </Notice>
      ) : (
        <Opening />
      )}
    </EditorFrame>
  )
}
