// One remark in the panel: the user's own, or one that the document has, with its answers.

import { Trash2 } from 'lucide-react'
import { useState } from 'react'
import { useStrings } from '../../../page/strings'
import { Button, IconButton, TextArea } from '../../../page/ui'
import { WrittenAt, useStore, whenLeft } from '../../editor'
import type { SavedNote } from '../engine/messages'
import type { Reply } from '../marking/answers'
import { notesOfThread, type Thread } from '../marking/threads'
import { PDF_STRINGS } from '../strings'
import { beforeChange } from '../desk/before-change'
import { cssColor } from '../desk/css-color'
import type { PdfDesk } from '../desk/desk'
import { endsWriting } from '../desk/ends-writing'
import { finishField, isFinishing } from '../desk/finish-note'
import { takeHold } from '../marks/held-mark'

/**
 * What a mark and a note that stands alone have in common. The panel hands over the second kind
 * with an empty `excerpt`, and by that NewNote decides whether a note without text may stay.
 */
interface Note {
  id: string
  page: number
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
  onText: (text: string) => void
  onReplies: (replies: readonly Reply[]) => void
}

/** A mark with or without a note, or a note alone: that goes when nothing is written. */
export function NewNote({ desk, note, onText, onReplies }: NewNoteProps) {
  const t = useStrings(PDF_STRINGS)
  const { author, marking, view } = desk
  const { id, page, y, color, excerpt, text, replies = [] } = note
  // The desk's view holds the one id that is being written, so opening a note here closes the
  // field of another, and the panel knows which entry to keep. Answering is this component's own
  // state.
  const isWriting = useStore(view, ({ writing }) => writing === id)
  const [isAnswering, setAnswering] = useState(false)
  return (
    <article style={{ borderColor: cssColor(color) }}>
      <header>
        <Head
          author={note.author}
          writtenMs={note.createdMs}
          excerpt={excerpt}
          onShow={() => {
            takeHold(desk, id)
            view.change({ goal: { page, y } })
          }}
        />
        <IconButton size="small" icon={<Trash2 />} label={t('delete')} onClick={() => marking.remove(id)} />
      </header>
      {isWriting ? (
        <NoteField
          label={t('writeNote')}
          text={text}
          onKeep={written => {
            // Without its text, an answered note or one that stands alone would be nothing.
            if (written === '' && (replies.length > 0 || excerpt === '')) return
            // An emptied note of a mark without answers gets here and is cleared, since its
            // excerpt still stands.
            if (written !== text) onText(written)
          }}
          onDone={written => {
            // The click that ended the writing may have opened another note already. Clearing
            // `writing` without this check would close that one.
            if (view.snapshot.writing === id) view.change({ writing: undefined })
            if (written === '' && replies.length === 0 && excerpt === '') marking.remove(id)
          }}
        />
      ) : (
        <button type="button" className="pdf-note" data-empty={text === '' ? '' : undefined} onClick={() => view.change({ writing: id })}>
          {text || t('writeNote')}
        </button>
      )}
      <Answers
        author={author}
        replies={replies}
        canAnswer={text !== '' && !isWriting}
        isAnswering={isAnswering}
        onAnswering={setAnswering}
        onReplies={onReplies}
      />
    </article>
  )
}

/**
 * Lays the changes of this session over what the document says, looking them up by key; the thread
 * itself is not altered. Saved replies come first, each with its own bin, and then the user's new
 * answers, which are kept as `replies` in the change of the thread's first note.
 */
export function SavedThread({ desk, thread }: { desk: PdfDesk; thread: Thread }) {
  const { author, marking, pdf, view } = desk
  const { note, excerpt, replies } = thread
  const changes = useStore(marking.store, state => state.changes.notes)
  const isWriting = useStore(view, ({ writing }) => writing === note.key)
  const change = changes[note.key]
  const color = change?.color ?? note.color
  // Deleted replies stay in the thread and are left out here. With none left, no new answers and a
  // first note without text, the next thing written is offered as a note, not as a reply.
  const left = replies.filter(({ key }) => !changes[key]?.isDeleted)
  return (
    <article style={{ borderColor: color && cssColor(color) }}>
      <header>
        <Head
          author={note.author}
          writtenMs={note.writtenMs}
          excerpt={excerpt}
          onShow={() => {
            takeHold(desk, note.key)
            view.change({ goal: { page: note.page, y: note.box[1] } })
          }}
        />
        <SavedBin desk={desk} notes={notesOfThread(thread)} />
      </header>
      <SavedText desk={desk} note={note} />
      {left.map(reply => (
        <div key={reply.key} className="pdf-reply">
          <header>
            <Head author={reply.author} writtenMs={reply.writtenMs} />
            <SavedBin desk={desk} notes={[reply]} />
          </header>
          <SavedText desk={desk} note={reply} />
        </div>
      ))}
      <Answers
        author={author}
        replies={change?.replies ?? []}
        canAnswer={!pdf.isProtected}
        isFirst={note.contents === '' && left.length === 0}
        isAnswering={isWriting}
        onAnswering={isAnswering => {
          // For a saved thread the open answer field is the `writing` of the view, so that the
          // panel keeps the entry even if the thread has no remark yet. It is cleared only while
          // it still names this thread.
          if (isAnswering) view.change({ writing: note.key })
          else if (view.snapshot.writing === note.key) view.change({ writing: undefined })
        }}
        onReplies={written => beforeChange(desk, () => marking.changeNote(note, { replies: written }))}
      />
    </article>
  )
}

/** For the first of the notes, and whatever goes with it. */
function SavedBin({ desk, notes }: { desk: PdfDesk; notes: readonly SavedNote[] }) {
  const t = useStrings(PDF_STRINGS)
  if (desk.pdf.isProtected) return null
  return (
    <IconButton
      size="small"
      icon={<Trash2 />}
      label={t('delete')}
      onClick={() => beforeChange(desk, () => desk.marking.deleteNotes(notes))}
    />
  )
}

/** What the document says there, to be changed by a click, whoever wrote it. */
function SavedText({ desk, note }: { desk: PdfDesk; note: SavedNote }) {
  const t = useStrings(PDF_STRINGS)
  const { marking, pdf } = desk
  // A change may hold only a colour or new replies; its `contents` is undefined then, and the
  // saved text stands.
  const text = useStore(marking.store, state => state.changes.notes[note.key]?.contents) ?? note.contents
  const [isWriting, setWriting] = useState(false)
  if (text === '') return null
  if (!isWriting) {
    return (
      <button type="button" className="pdf-note" disabled={pdf.isProtected || note.kind === 'typed'} onClick={() => setWriting(true)}>
        {text}
      </button>
    )
  }
  // Emptying the field deletes nothing: the old text is shown again. An unchanged text makes no
  // change either.
  const keep = (written: string): void => {
    if (written !== '' && written !== text) beforeChange(desk, () => marking.changeNote(note, { contents: written }))
  }
  return <NoteField label={t('writeNote')} text={text} onKeep={keep} onDone={() => setWriting(false)} />
}

interface AnswersProps {
  /** The user. */
  author: string
  /** Those that he has written since the document was opened. */
  replies: readonly Reply[]
  canAnswer: boolean
  /** Nobody has said anything yet. */
  isFirst?: boolean
  isAnswering: boolean
  onAnswering: (isAnswering: boolean) => void
  onReplies: (replies: readonly Reply[]) => void
}

/**
 * Keeps no answers itself: it hands a whole new list to `onReplies` and shows what comes back in
 * `replies`. Its one piece of state is the id of the answer in the field, by which repeated
 * keeping replaces one answer and does not add more.
 */
function Answers({ author, replies, canAnswer, isFirst = false, isAnswering, onAnswering, onReplies }: AnswersProps) {
  const t = useStrings(PDF_STRINGS)
  /** The id of the answer that is being written: it may have been kept already. */
  const [ownId, setOwnId] = useState(() => crypto.randomUUID())
  // An answer that was kept while its field is open is already in `replies`; leaving it out here
  // avoids showing it twice.
  const others = replies.filter(({ id }) => id !== ownId)
  const isNote = isFirst && others.length === 0
  const keep = (text: string): void => {
    // Before the first keeping the old text counts as empty, so leaving an untouched field adds
    // nothing.
    if (text === (replies.find(({ id }) => id === ownId)?.text ?? '')) return
    // If 'yes' was kept when the field lost the keyboard, and the user goes on to 'yes, in May',
    // the same id takes its place and the list does not grow. Emptying the field takes the kept
    // answer out again. Each keeping renews the time.
    onReplies(text === '' ? others : [...others, { id: ownId, text, author, createdMs: Date.now() }])
  }
  const end = (): void => {
    // With a new id, the finished answer becomes one of the others and is listed, and the next one
    // starts afresh.
    setOwnId(crypto.randomUUID())
    onAnswering(false)
  }
  return (
    <>
      {others.map(reply => (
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
        <NoteField label={t(isNote ? 'writeNote' : 'writeReply')} text="" onKeep={keep} onDone={end} />
      ) : (
        canAnswer && (
          <Button look="quiet" size="small" onClick={() => onAnswering(true)}>
            {t(isNote ? 'note' : 'reply')}
          </Button>
        )
      )}
    </>
  )
}

interface HeadProps {
  author: string
  writtenMs: number | undefined
  /** The marked words. */
  excerpt?: string
  /** Brings the place into view. */
  onShow?: () => void
}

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

interface NoteFieldProps {
  label: string
  text: string
  /** Gets the text without blanks around it whenever the field loses the keyboard: whoever is in another tab may close this one. */
  onKeep: (text: string) => void
  /** After that, on Ctrl+Enter and on a click elsewhere on the page. */
  onDone: (text: string) => void
}

/**
 * The field holds its own text: `text` is just its first value, so keeping while the user is still
 * at it does not reset what stands there. Answers relies on this, as it passes an empty text
 * throughout.
 */
function NoteField({ label, text, onKeep, onDone }: NoteFieldProps) {
  return (
    <TextArea
      ref={caretToEnd}
      autoFocus
      rows={3}
      aria-label={label}
      placeholder={label}
      defaultValue={text}
      onBlur={({ target: field, relatedTarget }) => {
        // Keeping comes first and at once; being done may come later, as whenLeft decides. `end`
        // therefore reads the field anew when it runs.
        onKeep(field.value.trim())
        const end = (): void => onDone(field.value.trim())
        if (isFinishing()) end()
        else whenLeft(field, relatedTarget, end)
      }}
      onKeyDown={event => {
        if (endsWriting(event)) finishField(event.currentTarget)
      }}
    />
  )
}

/** Whoever takes up a note again goes on with it. */
function caretToEnd(field: HTMLTextAreaElement | null): void {
  field?.setSelectionRange(field.value.length, field.value.length)
}
