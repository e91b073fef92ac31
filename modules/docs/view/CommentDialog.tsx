/*
 * Asks for the text of a new comment and runs the command that adds it to the document. The draft
 * lives in the dialog's own state, so canceling leaves the document as it was.
 */
import { useState } from 'react'
import { useStrings } from '../../../page/strings'
import { FormDialog, TextArea } from '../../../page/ui'
import { addComment } from '../editing/comments'
import type { DocsEditor } from '../editing/editor'
import { DOCS_STRINGS } from '../strings'

export function CommentDialog({ editor, onClose }: { editor: DocsEditor; onClose: () => void }) {
  const t = useStrings(DOCS_STRINGS)
  const [text, setText] = useState('')
  // The text is trimmed just as isIncomplete tests it, so spaces alone don't count as a comment.
  const add = (): void => {
    editor.run(addComment(text.trim(), editor.comments))
    onClose()
  }
  return (
    <FormDialog
      title={t('comment')}
      cancelLabel={t('cancel')}
      submitLabel={t('insert')}
      isIncomplete={!text.trim()}
      onCancel={onClose}
      onSubmit={add}
    >
      <TextArea autoFocus rows={4} aria-label={t('comment')} value={text} onChange={event => setText(event.target.value)} />
    </FormDialog>
  )
}
