// The current entry of the margin, open: who, when and what, and what can be done with it.

import { Check, RotateCcw, Trash2, X } from 'lucide-react'
import { useContext, useState, type KeyboardEvent } from 'react'
import { LocaleContext, useStrings } from '../../../page/strings'
import { Button, IconButton, TextArea } from '../../../page/ui'
import type { CommentRecord } from '../../../main/docx'
import { addComment, answerComment, commentsOf, deleteComment, resolveComment } from '../editing/comments'
import { DOCS_STRINGS } from '../strings'
import type { DocsDesk } from '../view/desk'
import { ChangeWords } from './ChangeWords'
import { commentEntryId, type ChangeEntry, type CommentEntry, type Entry } from './entries'

export function EntryCard({ desk, entry }: { desk: DocsDesk; entry: Entry }) {
  return (
    <div className="review-card">
      {'change' in entry ? <ChangeCard desk={desk} entry={entry} /> : <CommentCard desk={desk} entry={entry} />}
    </div>
  )
}

function ChangeCard({ desk: { editor, review }, entry: { change } }: { desk: DocsDesk; entry: ChangeEntry }) {
  const t = useStrings(DOCS_STRINGS)
  return (
    <>
      <Signature person={editor.people.numberOf(change.author)} author={change.author} date={change.date} />
      <p dir="auto">
        <ChangeWords editor={editor} change={change} />
      </p>
      {!editor.isReadOnly && (
        <div className="review-actions">
          <Button size="small" onClick={() => review.decide(true)}>
            <Check />
            {t('accept')}
          </Button>
          <Button size="small" onClick={() => review.decide(false)}>
            <X />
            {t('reject')}
          </Button>
        </div>
      )}
    </>
  )
}

function CommentCard({ desk: { editor }, entry: { comment, answers } }: { desk: DocsDesk; entry: CommentEntry }) {
  const t = useStrings(DOCS_STRINGS)
  const { canComment } = editor
  const words = (one: CommentRecord) => (
    <div key={one.id} className="review-comment" data-answer={one === comment ? undefined : ''}>
      <Signature person={editor.people.numberOf(one.author)} author={one.author} date={one.date} />
      <p dir="auto">{one.text}</p>
      {canComment && one !== comment && (
        <IconButton
          size="small"
          icon={<Trash2 />}
          label={t('deleteComment')}
          onClick={() => editor.run(deleteComment(one.id, editor.comments))}
        />
      )}
    </div>
  )
  return (
    <>
      {[comment, ...answers].map(words)}
      {canComment && (
        <>
          <CommentField
            key={answers.length}
            label={t('reply')}
            onSend={text => editor.run(answerComment(comment.id, text, editor.comments))}
          />
          <div className="review-actions">
            <Button size="small" onClick={() => editor.run(resolveComment(comment.id, !comment.done, editor.comments))}>
              {comment.done ? <RotateCcw /> : <Check />}
              {t(comment.done ? 'reopen' : 'resolve')}
            </Button>
            <IconButton
              size="small"
              icon={<Trash2 />}
              label={t('deleteComment')}
              onClick={() => editor.run(deleteComment(comment.id, editor.comments))}
            />
          </div>
        </>
      )}
    </>
  )
}

/** On what is selected in the text. */
export function NewComment({ desk: { editor, view } }: { desk: DocsDesk }) {
  const t = useStrings(DOCS_STRINGS)
  const end = (): void => {
    view.change({ isCommenting: false })
    editor.view.focus()
  }
  return (
    <div className="review-card">
      <CommentField
        label={t('comment')}
        isFirst
        onSend={text => {
          editor.run(addComment(text, editor.comments))
          const added = commentsOf(editor.view.state.doc, editor.shown.comments).at(-1)
          view.change({ entry: added && commentEntryId(added) })
          end()
        }}
        onCancel={end}
      />
    </div>
  )
}

interface CommentFieldProps {
  label: string
  /** It takes the keys. */
  isFirst?: boolean
  onSend: (text: string) => void
  onCancel?: () => void
}

function CommentField({ label, isFirst = false, onSend, onCancel }: CommentFieldProps) {
  const t = useStrings(DOCS_STRINGS)
  const [text, setText] = useState('')
  const send = (): void => {
    if (text.trim()) onSend(text.trim())
  }
  const onKeyDown = (event: KeyboardEvent): void => {
    if (event.key === 'Enter' && (event.ctrlKey || event.metaKey)) send()
    else if (event.key === 'Escape' && onCancel) onCancel()
    else return
    event.preventDefault()
    event.stopPropagation()
  }
  return (
    <>
      <TextArea
        rows={isFirst ? 3 : 1}
        dir="auto"
        autoFocus={isFirst}
        aria-label={label}
        placeholder={label}
        value={text}
        onChange={event => setText(event.target.value)}
        onKeyDown={onKeyDown}
      />
      {(isFirst || text) && (
        <div className="review-actions">
          <Button size="small" look="primary" disabled={!text.trim()} data-tip-kbd="Ctrl+Enter" onClick={send}>
            {isFirst ? t('comment') : label}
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

function Signature({ person, author, date }: { person: number; author: string; date: string | undefined }) {
  const { lang } = useContext(LocaleContext)
  return (
    <div className="review-signature">
      <strong data-person={person}>{author}</strong>
      {date && <time dateTime={date}>{shownTime(new Date(date), lang)}</time>}
    </div>
  )
}

/** Days of this week by their names. */
function shownTime(date: Date, lang: string): string {
  const isRecent = Date.now() - date.getTime() < 6 * 86_400_000
  const day: Intl.DateTimeFormatOptions = isRecent ? { weekday: 'short' } : { day: 'numeric', month: 'short', year: 'numeric' }
  return date.toLocaleString(lang, { ...day, ...(isRecent && { hour: '2-digit', minute: '2-digit' }) })
}
