// Where a comment or an answer is written. Ctrl+Enter sends it, Escape gives it up.

import { useLayoutEffect, useRef, useState, type KeyboardEvent } from 'react'
import { useStrings } from '../../../page/strings'
import { Button, TextArea } from '../../../page/ui'
import { EDITOR_STRINGS } from '../strings'
import { useDraft } from './drafts'
import './comment-field.css'

export interface CommentFieldProps {
  /** Also on the button of an answer. */
  label: string
  /** No answer: it has the keys, and its button from the start. */
  isFirst?: boolean
  /** False when it was not taken: then it stays in the field. */
  onSend: (text: string) => boolean | void | Promise<boolean>
  onCancel?: () => void
}

export function CommentField({ label, isFirst = false, onSend, onCancel }: CommentFieldProps) {
  const t = useStrings(EDITOR_STRINGS)
  const [text, setText] = useState('')
  const field = useRef<HTMLTextAreaElement>(null)
  // The field's owner may still have to give it its place.
  useLayoutEffect(() => {
    if (isFirst) field.current?.focus({ preventScroll: true })
  }, [isFirst])
  const send = async (): Promise<boolean> => {
    if (!text.trim() || (await onSend(text.trim())) === false) return false
    setText(known => (known === text ? '' : known))
    return true
  }
  useDraft({ isBegun: () => text.trim() !== '', send })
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
        onChange={event => setText(event.target.value)}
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
