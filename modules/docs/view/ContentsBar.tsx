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
import { indexAt, updateIndex } from '../editing/contents/index-terms'
import { isAtBibliography, updateBibliography } from '../editing/contents/sources'

/**
 * How far above its line the bar stands. A line at 100 puts it at 64; one at 20 would give -16,
 * which is raised to 0.
 */
const ABOVE_PX = 36

/**
 * The bar keeps the focus and selection in the text by preventing the default of mousedown. Its
 * remove button needs that for a bibliography, which deleteSelection takes away by the selection.
 */
export function ContentsBar({ desk: { editor, actions } }: { desk: DocsDesk }) {
  const t = useStrings(DOCS_STRINGS)
  const { state } = useStore(editor, snapshot => snapshot)
  const contents = contentsAt(state)
  // Looked up when there is no table of contents, so at most one of the two is set.
  const index = contents ? undefined : indexAt(state)
  const place = contents ?? index
  const isBibliography = isAtBibliography(state)
  // A table of contents is measured from its own start, the others from the start of the
  // selection.
  const line = place || isBibliography ? editor.paged.lineAt(contents?.from ?? state.selection.from) : undefined
  if (!line || editor.isReadOnly) return null
  return createPortal(
    <div
      className="contents-bar"
      role="toolbar"
      aria-label={t(place ? 'contents' : 'bibliography')}
      style={{ top: Math.max(0, line.top - ABOVE_PX), left: line.left }}
      onMouseDown={event => event.preventDefault()}
    >
      <Button
        look="quiet"
        size="small"
        onClick={() => {
          // The last branch needs no test: without contents or index, the bar is drawn for a
          // bibliography alone.
          if (contents) void putContents(editor, contents)
          else if (index) void updateIndex(editor)
          else actions.run(updateBibliography(editor.shown))
        }}
      >
        <RefreshCw />
        {t('updateContents')}
      </Button>
      <Button look="quiet" size="small" onClick={() => actions.run(place ? removeContents(place) : deleteSelection)}>
        <Trash2 />
        {t('remove')}
      </Button>
    </div>,
    editor.book,
  )
}
