// At the selected table of contents or bibliography: what brings it up to date, or takes it away.

import { RefreshCw, Trash2 } from 'lucide-react'
import { deleteSelection } from 'prosemirror-commands'
import { createPortal } from 'react-dom'
import { useStrings } from '../../../page/strings'
import { Button } from '../../../page/ui'
import { useStore } from '../../editor'
import { DOCS_STRINGS } from '../strings'
import type { DocsDesk } from '../desk/desk'
import { putContents } from '../editing/contents/contents'
import { contentsAt, removeContents } from '../editing/input/select-contents'
import { isAtBibliography, updateBibliography } from '../editing/contents/sources'

const ABOVE_PX = 36

export function ContentsBar({ desk: { editor, actions } }: { desk: DocsDesk }) {
  const t = useStrings(DOCS_STRINGS)
  const { state } = useStore(editor, snapshot => snapshot)
  const contents = contentsAt(state)
  const isBibliography = isAtBibliography(state)
  const line = contents || isBibliography ? editor.paged.lineAt(contents?.from ?? state.selection.from) : undefined
  if (!line || editor.isReadOnly) return null
  return createPortal(
    <div
      className="contents-bar"
      role="toolbar"
      aria-label={t(contents ? 'contents' : 'bibliography')}
      style={{ top: Math.max(0, line.top - ABOVE_PX), left: line.left }}
      onMouseDown={event => event.preventDefault()}
    >
      <Button
        look="quiet"
        size="small"
        onClick={() => (contents ? void putContents(editor, contents) : actions.run(updateBibliography(editor.shown)))}
      >
        <RefreshCw />
        {t('updateContents')}
      </Button>
      <Button look="quiet" size="small" onClick={() => actions.run(contents ? removeContents(contents) : deleteSelection)}>
        <Trash2 />
        {t('remove')}
      </Button>
    </div>,
    editor.book,
  )
}
