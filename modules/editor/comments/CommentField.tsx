// Where a comment or an answer is written. Ctrl+Enter sends it, Escape gives it up.

import { useLayoutEffect, useRef, type KeyboardEvent } from 'react'
import { useStrings } from '../../../page/strings'
import { Button, TextArea } from '../../../page/ui'
import { EDITOR_STRINGS } from '../strings'
import { useDraft, type SendComment } from './drafts'
import './comment-field.css'

export interface CommentFieldProps {
  /** Also on the button of an answer. */
  label: string
  /** No answer: it has the keys, and its button from the start. */
  isFirst?: boolean
  /** What the comment is about, by a name that nothing else has: the words wait there while the user looks elsewhere. */
  subject?: string
  /** May be called when the field is gone. */
  onSend: SendComment
  onCancel?: () => void
}

export function CommentField({ label, isFirst = false, subject, onSend, onCancel }: CommentFieldProps) {
  const t = useStrings(EDITOR_STRINGS)
  const { text, write, send } = useDraft(subject, onSend)
  const field = useRef<HTMLTextAreaElement>(null)
  // The field's owner may still have to give it its place.
  useLayoutEffect(() => {
    if (isFirst) field.current?.focus({ preventScroll: true })
  }, [isFirst])
  const onKeyDown = (event: KeyboardEvent): void => {
    if (event.key === 'Enter' && (event.ctrlKey || event.metaKey)) void send()
    else if (event.key === 'Escape' && onCancel) onCancel()
    else return
    event.preventDefault()
    event.stopPropagation()
  }
  return (
    <>
      <TextArea
        ref={field}
        rows={isFirst ? 3 : 1}
        dir="auto"
        aria-label={label}
        placeholder={label}
        value={text}
        onChange={event => write(event.target.value)}
        onKeyDown={onKeyDown}
      />
      {(isFirst || text) && (
        <div className="comment-actions">
          <Button size="small" look="primary" disabled={!text.trim()} data-tip-kbd="Ctrl+Enter" onClick={() => void send()}>
            {isFirst ? t('sendComment') : label}
          </Button>
          {onCancel && (
            <Button size="small" onClick={onCancel}>
              {t('cancel')}
            </Button>
          )}
        </div>
      )}
    </>
  )
}
