// The document's sources at the cursor: Enter cites one, and a new one can be written down on the way.

import { Plus } from 'lucide-react'
import { useState } from 'react'
import { useStrings } from '../../../page/strings'
import { Button } from '../../../page/ui'
import { CursorPopover } from './CursorPopover'
import { SearchList } from './SearchList'
import { DOCS_STRINGS } from '../strings'
import type { DocsDesk } from '../desk/desk'
import { SourceForm } from './SourceForm'
import { insertCitation, putSource, sourceText, sourcesOf, type Source } from '../editing/contents/sources'

/**
 * Offers the sources for a search, or the form for a new one, and cites the result at the cursor.
 * Both ways end in cite, which closes the panel before it runs the command. A new source is first
 * put into the document and then read back from there.
 */
export function CitationPopover({ editor, actions, onClose }: DocsDesk & { onClose: () => void }) {
  const t = useStrings(DOCS_STRINGS)
  // Read once on opening; a source put in later does not appear in this list.
  const [sources] = useState(() => sourcesOf(editor.view.state.doc, editor.shown))
  // With no sources there is nothing to search, so the form comes at once.
  const [isNew, setNew] = useState(sources.length === 0)
  const cite = (source: Source): void => {
    onClose()
    actions.run(insertCitation(source))
  }
  // Blank text matches every source, since each string includes the empty one.
  const find = (text: string): Source[] => sources.filter(source => sourceText(source).toLowerCase().includes(text.trim().toLowerCase()))
  return (
    <CursorPopover editor={editor} label={t('citation')} onClose={onClose}>
      {isNew ? (
        <SourceForm
          onCancel={onClose}
          onPut={source => {
            editor.run(putSource(source, undefined, editor.shown))
            // Read from the current state, as the list above is older than the new source. This
            // counts on sourcesOf giving the newest one last.
            cite(sourcesOf(editor.view.state.doc, editor.shown).at(-1)!)
          }}
        />
      ) : (
        <>
          <SearchList label={t('findSource')} find={find} keyOf={({ tag }) => tag} nothing={t('noSources')} onPick={cite}>
            {source => <span dir="auto">{sourceText(source)}</span>}
          </SearchList>
          <Button look="quiet" size="small" onClick={() => setNew(true)}>
            <Plus />
            {t('newSource')}
          </Button>
        </>
      )}
    </CursorPopover>
  )
}
