import { useState, type FormEvent } from 'react'
import { useStrings } from '../../../page/strings'
import { Button, Dialog, TextArea } from '../../../page/ui'
import { addComment } from '../editing/comments'
import type { DocsEditor } from '../editing/editor'
import { DOCS_STRINGS } from '../strings'

export function CommentDialog({ editor, onClose }: { editor: DocsEditor; onClose: () => void }) {
  const t = useStrings(DOCS_STRINGS)
  const [text, setText] = useState('')
  const onSubmit = (event: FormEvent): void => {
    event.preventDefault()
    if (text.trim()) editor.run(addComment(text.trim(), editor.comments))
    onClose()
  }
  return (
    <Dialog
      title={t('comment')}
      onClose={onClose}
      actions={
        <>
          <Button onClick={onClose}>{t('cancel')}</Button>
          <Button look="primary" type="submit" form="comment-form" disabled={!text.trim()}>
            {t('insert')}
          </Button>
        </>
      }
    >
      <form id="comment-form" className="dialog-fields" onSubmit={onSubmit}>
        <TextArea autoFocus rows={4} dir="auto" aria-label={t('comment')} value={text} onChange={event => setText(event.target.value)} />
      </form>
    </Dialog>
  )
}
