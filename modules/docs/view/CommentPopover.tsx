// The comments on a piece of text, shown when it is pressed.

import { useEffect, useState } from 'react'
import { useStrings } from '../../../page/strings'
import { Popover } from '../../../page/ui'
import type { CommentRecord } from '../../../main/docx'
import type { DocsEditor } from '../editing/editor'
import { DOCS_STRINGS } from '../strings'

export function CommentPopover({ editor }: { editor: DocsEditor }) {
  const t = useStrings(DOCS_STRINGS)
  const [pressed, setPressed] = useState<{ anchor: Element; comments: CommentRecord[] }>()
  useEffect(() => {
    const text = editor.view.dom
    const onClick = ({ target }: MouseEvent): void => {
      const anchor = (target as Element).closest<HTMLElement>('.commented')
      if (anchor) setPressed({ anchor, comments: commentsOf(editor, anchor.dataset.comments!.split(' ')) })
    }
    text.addEventListener('click', onClick)
    return () => text.removeEventListener('click', onClick)
  }, [editor])
  if (!pressed || pressed.comments.length === 0) return null
  return (
    <Popover anchor={pressed.anchor} label={t('comments')} onClose={() => setPressed(undefined)}>
      <ul className="comments">
        {pressed.comments.map(({ id, author, date, text, parentId }) => (
          <li key={id} data-reply={parentId === undefined ? undefined : ''}>
            <strong>{author}</strong> {date && <time dateTime={date}>{new Date(date).toLocaleDateString()}</time>}
            <p>{text}</p>
          </li>
        ))}
      </ul>
    </Popover>
  )
}

/** With their answers, which name them by the id of their last paragraph. */
function commentsOf({ shown }: DocsEditor, ids: readonly string[]): CommentRecord[] {
  const found = shown.comments.filter(comment => ids.includes(comment.id))
  const answers = shown.comments.filter(
    ({ id, parentId }) => !ids.includes(id) && found.some(({ paraId }) => paraId && paraId === parentId),
  )
  return [...found, ...answers]
}
