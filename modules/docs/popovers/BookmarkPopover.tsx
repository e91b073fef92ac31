// The bookmarks that people have named: a new one for the selected text, and the others to go to or to take away.

import { Trash2 } from 'lucide-react'
import { useState, type FormEvent } from 'react'
import { useStrings } from '../../../page/strings'
import { Button, IconButton, TextField } from '../../../page/ui'
import { useStore } from '../../editor'
import { goToBookmark } from '../editing/input/navigation'
import { bookmarkPlaces } from '../model/bookmarks'
import { DOCS_STRINGS } from '../strings'
import type { DocsDesk } from '../desk/desk'
import { CursorPopover } from './CursorPopover'
import { addBookmark, bookmarkName, deleteBookmark } from '../editing/references/bookmarks'

/**
 * Lists the document's bookmarks and adds one under a typed name. The names are worked out from
 * the stored document on each render, so a deletion shows in the list while the panel stays open.
 * Adding a bookmark and going to one both close the panel first and then run their command through
 * actions, while deleting runs directly on the editor.
 */
export function BookmarkPopover({ editor, actions, onClose }: DocsDesk & { onClose: () => void }) {
  const t = useStrings(DOCS_STRINGS)
  const { doc } = useStore(editor, ({ state }) => ({ doc: state.doc }))
  const [text, setText] = useState('')
  // An empty result means that the text gives no usable name; it disables the button and stops the
  // submit.
  const name = bookmarkName(text)
  // Names that begin with an underscore are left out, as word processors use these for hidden
  // bookmarks. Sorting follows the reader's language, not the order in the document.
  const names = [...bookmarkPlaces(doc).keys()].filter(one => !one.startsWith('_')).toSorted((a, b) => a.localeCompare(b))
  const onSubmit = (event: FormEvent): void => {
    event.preventDefault()
    if (!name) return
    onClose()
    actions.run(addBookmark(name))
  }
  return (
    <CursorPopover editor={editor} label={t('bookmark')} onClose={onClose}>
      <form className="place-form" onSubmit={onSubmit}>
        <TextField
          autoFocus
          dir="auto"
          aria-label={t('bookmarkName')}
          placeholder={t('bookmarkName')}
          value={text}
          onChange={event => setText(event.target.value)}
        />
        <div className="place-form-actions">
          <Button type="submit" look="primary" size="small" disabled={!name}>
            {t('insert')}
          </Button>
        </div>
        {names.length > 0 && (
          <ul className="name-list" aria-label={t('bookmarks')}>
            {names.map(one => (
              <li key={one}>
                <Button
                  look="quiet"
                  size="small"
                  onClick={() => {
                    // Closing gives the focus back to the text, so it comes before the jump.
                    onClose()
                    actions.run(goToBookmark(one))
                  }}
                >
                  {one}
                </Button>
                <IconButton size="small" icon={<Trash2 />} label={t('deleteBookmark')} onClick={() => editor.run(deleteBookmark(one))} />
              </li>
            ))}
          </ul>
        )}
      </form>
    </CursorPopover>
  )
}
