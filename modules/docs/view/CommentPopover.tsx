// The comments on a piece of text, shown when it is pressed.

import { Trash2 } from 'lucide-react'
import { useEffect, useState, type FormEvent } from 'react'
import { useStrings } from '../../../page/strings'
import { Button, IconButton, Popover, TextArea } from '../../../page/ui'
import { useStore } from '../../shared'
import { answerComment, commentsOf, deleteComment, threadsOf } from '../editing/comments'
import type { DocsEditor } from '../editing/editor'
import { DOCS_STRINGS } from '../strings'

/**
 * A click in the text records which comments were pressed, and the popover is drawn from the
 * document's present comments with those ids. Answers and deletions therefore show without another
 * click.
 */
export function CommentPopover({ editor }: { editor: DocsEditor }) {
  const t = useStrings(DOCS_STRINGS)
  // Holds ids and not the comments, which would go stale after an edit. The element is kept too,
  // though it may leave the page while the popover is open.
  const [pressed, setPressed] = useState<{ anchor: Element; ids: readonly string[] }>()
  const { all } = useStore(editor, ({ state }) => ({ all: commentsOf(state.doc, editor.shown.comments) }))
  useEffect(() => {
    // Listens on the editor's root, so marked text drawn later is covered as well.
    const text = editor.view.dom
    const onClick = (event: MouseEvent): void => {
      const anchor = (event.target as Element).closest<HTMLElement>('.commented')
      // The attribute lists ids with spaces between, so "4 9" gives two. A click with Ctrl held is
      // left alone.
      if (anchor && !event.ctrlKey) setPressed({ anchor, ids: anchor.dataset.comments!.split(' ') })
    }
    // Typing in the text closes the popover; keys pressed in the reply form don't pass through
    // this element unless the form stands inside it.
    const close = (): void => setPressed(undefined)
    text.addEventListener('click', onClick)
    text.addEventListener('keydown', close)
    return () => {
      text.removeEventListener('click', onClick)
      text.removeEventListener('keydown', close)
    }
  }, [editor])

  // The first of these is the one a reply answers. Their number is the reply form's key, so a
  // reply that adds one gives a fresh, empty form.
  const comments = pressed ? threadsOf(all, pressed.ids) : []
  // An answer makes the text's element anew.
  const anchor = pressed?.anchor.isConnected ? pressed.anchor : pressed && elementOf(editor, pressed.ids)
  // Deleting the last comment shown ends here, as does text that is no longer on the page.
  if (!anchor || comments.length === 0) return null
  return (
    <Popover anchor={anchor} label={t('comments')} onClose={() => setPressed(undefined)} workplace={editor.view.dom}>
      <ul className="comments">
        {comments.map(({ id, author, date, text, parentId }) => (
          <li key={id} data-reply={parentId === undefined ? undefined : ''}>
            <div className="comment-head">
              <strong>{author}</strong>{' '}
              {date && <time dateTime={date}>{new Date(date).toLocaleDateString(document.documentElement.lang)}</time>}
              {editor.canComment && (
                <IconButton
                  size="small"
                  icon={<Trash2 />}
                  label={t('deleteComment')}
                  onClick={() => editor.run(deleteComment(id, editor.comments))}
                />
              )}
            </div>
            <p dir="auto">{text}</p>
          </li>
        ))}
      </ul>
      {editor.canComment && (
        <ReplyForm onReply={text => editor.run(answerComment(comments[0]!.id, text, editor.comments))} key={comments.length} />
      )}
    </Popover>
  )
}

function ReplyForm({ onReply }: { onReply: (text: string) => void }) {
  const t = useStrings(DOCS_STRINGS)
  const [text, setText] = useState('')
  // Without preventDefault the browser would submit the form and reload the page.
  const onSubmit = (event: FormEvent): void => {
    event.preventDefault()
    if (text.trim()) onReply(text.trim())
  }
  return (
    <form className="comment-reply" onSubmit={onSubmit}>
      <TextArea rows={2} dir="auto" aria-label={t('reply')} value={text} onChange={event => setText(event.target.value)} />
      <Button type="submit" disabled={!text.trim()}>
        {t('reply')}
      </Button>
    </form>
  )
}

function elementOf({ view }: DocsEditor, ids: readonly string[]): Element | null {
  // Gives the first element in document order that carries one of the ids: for 4 and 9 the
  // selector is two attribute tests joined by a comma. The ~= test matches whole words, so 4
  // doesn't find 42.
  return view.dom.querySelector(ids.map(id => `[data-comments~="${CSS.escape(id)}"]`).join())
}
