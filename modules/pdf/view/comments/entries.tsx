// One remark in the panel: the user's own, or one that the document has, with its answers.

import { Trash2 } from 'lucide-react'
import { useState } from 'react'
import { useStrings } from '../../../../page/strings'
import { Button, IconButton, TextArea } from '../../../../page/ui'
import { WrittenAt, useStore } from '../../../shared'
import type { Reply } from '../../marking/answers'
import type { Thread } from '../../marking/threads'
import { PDF_STRINGS } from '../../strings'
import { beforeChange } from '../before-change'
import { cssColor } from '../css-color'
import type { PdfDesk } from '../desk'

interface Note {
  id: string
  page: number
  /**
   * Goes into `goal` unchanged, so it is in points from the top of the page.
   */
  y: number
  color: readonly number[]
  author: string
  createdMs: number
  excerpt: string
  text: string
  replies?: readonly Reply[]
}

interface NewNoteProps {
  desk: PdfDesk
  note: Note
  /**
   * Gets a text that differs from the present one. It may be empty: then the note is cleared and
   * the mark on the words stays.
   */
  onText: (text: string) => void
  onReplies: (replies: readonly Reply[]) => void
}

/** A mark with or without a note, or a note alone: that goes when nothing is written. */
export function NewNote({ desk: { author, marking, view }, note, onText, onReplies }: NewNoteProps) {
  // Nothing typed is kept here: text and answers leave through the callbacks, removal goes
  // straight to `marking`.
  const t = useStrings(PDF_STRINGS)
  const { id, page, y, color, excerpt, text, replies = [] } = note
  // `view.writing` holds a single id, so opening one note closes another, and code outside the
  // panel can open a field too, as `markSelected` does for a new note.
  const isWriting = useStore(view, ({ writing }) => writing === id)
  return (
    <article style={{ borderColor: cssColor(color) }}>
      <header>
        <Head author={note.author} writtenMs={note.createdMs} excerpt={excerpt} onShow={() => view.change({ goal: { page, y } })} />
        <IconButton size="small" icon={<Trash2 />} label={t('delete')} onClick={() => marking.remove(id)} />
      </header>
      {isWriting ? (
        <NoteField
          label={t('writeNote')}
          text={text}
          onDone={written => {
            // Comes before the decisions below, so the field closes in all cases, even where the
            // text is left as it was.
            view.change({ writing: undefined })
            // Others have answered it.
            if (written === '' && replies.length > 0) return
            // An empty note without marked words has nothing left to show and goes. With the
            // excerpt 'fee' and the old text 'why?', an emptied field calls `onText('')` instead,
            // and the highlight remains.
            if (written === '' && excerpt === '') marking.remove(id)
            else if (written !== text) onText(written)
          }}
        />
      ) : (
        <button type="button" className="pdf-note" data-empty={text === '' ? '' : undefined} onClick={() => view.change({ writing: id })}>
          {text || t('writeNote')}
        </button>
      )}
      <Answers author={author} replies={replies} canAnswer={text !== '' && !isWriting} onReplies={onReplies} />
    </article>
  )
}

/**
 * Shows a remark of the file with the user's changes laid over it. The thread itself is never
 * altered: new text and new answers are kept in `marking.changes.notes` under the key of the note,
 * while the answers from the file are shown from `thread.replies` and cannot be edited here.
 */
export function SavedThread({ desk, thread }: { desk: PdfDesk; thread: Thread }) {
  const t = useStrings(PDF_STRINGS)
  const { author, marking, pdf, view } = desk
  const { note, excerpt, mark, replies } = thread
  const change = useStore(marking.store, state => state.changes.notes[note.key])
  // Kept in the component, unlike in `NewNote`: `view.writing` plays no part for remarks of the
  // file.
  const [isWriting, setWriting] = useState(false)
  // A changed text hides the one in the file; without a change the file's own stands.
  const text = change?.contents ?? note.contents
  // Narrower than the condition for deleting below: in an unprotected file any kind but 'other'
  // can be deleted, but only a 'note' can be rewritten or answered.
  const canChange = !pdf.isProtected && note.kind === 'note'
  return (
    <article style={{ borderColor: note.color && cssColor(note.color) }}>
      <header>
        <Head
          author={note.author}
          writtenMs={note.writtenMs}
          excerpt={excerpt}
          onShow={() => view.change({ goal: { page: note.page, y: note.box[1] } })}
        />
        {!pdf.isProtected && note.kind !== 'other' && (
          <IconButton
            size="small"
            icon={<Trash2 />}
            label={t('delete')}
            onClick={() => beforeChange(desk, () => marking.deleteNotes([note, ...(mark ? [mark] : []), ...replies]))}
          />
        )}
      </header>
      {isWriting ? (
        <NoteField
          label={t('writeNote')}
          text={text}
          onDone={written => {
            // The field closes at once, even if the change then has to wait in `beforeChange` for
            // the user's consent.
            setWriting(false)
            // An emptied field changes nothing, and the old text shows again. Removing a remark of
            // the file takes the delete button.
            if (written !== '' && written !== text) beforeChange(desk, () => marking.changeNote(note, { contents: written }))
          }}
        />
      ) : (
        text !== '' && (
          <button type="button" className="pdf-note" disabled={!canChange} onClick={() => setWriting(true)}>
            {text}
          </button>
        )
      )}
      {replies.map(reply => (
        <div key={reply.key} className="pdf-reply">
          <Head author={reply.author} writtenMs={reply.writtenMs} />
          <p>{reply.contents}</p>
        </div>
      ))}
      <Answers
        author={author}
        replies={change?.replies ?? []}
        canAnswer={canChange}
        onReplies={replies => beforeChange(desk, () => marking.changeNote(note, { replies }))}
      />
    </article>
  )
}

interface AnswersProps {
  /** The user. */
  author: string
  /** Those that he has written since the document was opened. */
  replies: readonly Reply[]
  canAnswer: boolean
  /**
   * Gets the whole new list and not just the difference, both after an answer is added and after
   * one is deleted.
   */
  onReplies: (replies: readonly Reply[]) => void
}

/**
 * Holds only whether the field is open. The list belongs to the caller, which must hand the new
 * one back as `replies` for it to show.
 */
function Answers({ author, replies, canAnswer, onReplies }: AnswersProps) {
  const t = useStrings(PDF_STRINGS)
  const [isAnswering, setAnswering] = useState(false)
  const answer = (text: string): void => {
    setAnswering(false)
    // A blank answer only closes the field. Otherwise the new one goes to the end of a fresh
    // array, and its random id is what deleting looks for later.
    if (text !== '') onReplies([...replies, { id: crypto.randomUUID(), text, author, createdMs: Date.now() }])
  }
  return (
    <>
      {replies.map(reply => (
        <div key={reply.id} className="pdf-reply">
          <header>
            <Head author={reply.author} writtenMs={reply.createdMs} />
            <IconButton
              size="small"
              icon={<Trash2 />}
              label={t('delete')}
              onClick={() => onReplies(replies.filter(({ id }) => id !== reply.id))}
            />
          </header>
          <p>{reply.text}</p>
        </div>
      ))}
      {isAnswering ? (
        <NoteField label={t('writeReply')} text="" onDone={answer} />
      ) : (
        canAnswer && (
          <Button look="quiet" size="small" onClick={() => setAnswering(true)}>
            {t('reply')}
          </Button>
        )
      )}
    </>
  )
}

interface HeadProps {
  author: string
  /**
   * Undefined where no time is known; the date is then left out.
   */
  writtenMs: number | undefined
  /** The marked words. */
  excerpt?: string
  /** Brings the place into view. */
  onShow?: () => void
}

/**
 * Serves remarks and answers alike. Answers pass no `onShow`, so their head is a disabled button
 * that leads nowhere.
 */
function Head({ author, writtenMs, excerpt, onShow }: HeadProps) {
  const t = useStrings(PDF_STRINGS)
  return (
    <button type="button" className="pdf-note-head" disabled={!onShow} onClick={onShow}>
      <strong>{author || t('nobody')}</strong>
      {writtenMs !== undefined && <WrittenAt date={writtenMs} />}
      {excerpt && <span className="pdf-excerpt">{excerpt}</span>}
    </button>
  )
}

/** A note that is being written counts as it stands when the document is saved or printed. */
export function finishNote(): void {
  const field = document.activeElement
  // Leaving the field runs its `onBlur`, and with it `onDone`, before `blur()` returns, so the
  // text has been handed on when this function ends. Fields outside the panel are left alone.
  if (field instanceof HTMLTextAreaElement && field.closest('.pdf-comments')) field.blur()
}

interface NoteFieldProps {
  label: string
  text: string
  /** Gets the text without blanks around it, on Ctrl+Enter and on a click elsewhere. */
  onDone: (text: string) => void
}

/**
 * The field keeps the typed text itself, as `defaultValue` only sets the beginning. Nothing is
 * reported while typing; `onDone` hears of it once the field loses the focus.
 */
function NoteField({ label, text, onDone }: NoteFieldProps) {
  return (
    <TextArea
      autoFocus
      rows={3}
      aria-label={label}
      placeholder={label}
      defaultValue={text}
      // Whoever takes up a note again goes on with it.
      onFocus={({ target }) => target.setSelectionRange(text.length, text.length)}
      onBlur={event => onDone(event.target.value.trim())}
      onKeyDown={event => {
        // Both keys only take the focus away, so `onBlur` stays the one way out. Escape therefore
        // keeps what was written and does not discard it.
        if (event.key === 'Escape' || (event.key === 'Enter' && event.ctrlKey)) event.currentTarget.blur()
      }}
    />
  )
}
