// Everything that somebody has marked or said, by pages: what the document has, and what the user adds.

import { MessagesSquare } from 'lucide-react'
import { useEffect, useMemo, useState, type ReactNode } from 'react'
import { useStrings } from '../../../page/strings'
import { TextField } from '../../../page/ui'
import { SidePanel, useStore } from '../../editor'
import type { SavedNote } from '../engine/messages'
import type { Reply } from '../marking/answers'
import { isRemark, threadsOf } from '../marking/threads'
import { PDF_STRINGS } from '../strings'
import type { PdfDesk } from '../desk/desk'
import { useWantedPages } from '../desk/wanted-pages'
import { NewNote, SavedThread } from './entries'

/**
 * Notes are asked for in ranges of this many pages. A document of 70 pages takes three questions,
 * 0 to 32, 32 to 64 and 64 to 96; the last range goes past the end.
 */
const PAGES_AT_ONCE = 32
/** With so many, people look for those of one person, or about one thing. */
const MANY = 6

/**
 * One shape for saved threads, marks and the user's own notes, so that the three can be sorted,
 * searched and laid out by page together.
 */
interface Entry {
  key: string
  page: number
  /** In points from the top of the page. */
  y: number
  /** By which it is found: who, about what, and what. */
  words: string
  content: ReactNode
}

export function CommentsPanel({ desk, onClose }: { desk: PdfDesk; onClose: () => void }) {
  const t = useStrings(PDF_STRINGS)
  const saved = useSavedNotes(desk)
  const changed = useStore(desk.marking.store, state => state.changes.notes)
  const threads = useMemo(() => threadsOf(saved), [saved])
  const { marks, drawings } = useStore(desk.marking.store, ({ changes }) => ({ marks: changes.marks, drawings: changes.drawings }))
  const { shown, writing } = useStore(desk.view, state => ({ shown: state.shownNote, writing: state.writing }))
  const pages = useWantedPages(desk)
  const [wanted, setWanted] = useState('')
  const all: Entry[] = [
    ...threads.flatMap(thread => {
      const { key, page, box } = thread.note
      // Changes lie beside the saved notes and are looked up by key. Deleting the first note of a
      // thread takes the whole thread out of the list.
      if (changed[key]?.isDeleted) return []
      const { contents = '', replies } = changed[key] ?? {}
      // A thread in which nothing is said has no entry, unless the user is writing in it: without
      // that exception its field would not appear.
      if (!isRemark(thread, replies) && key !== writing) return []
      const said = [thread.note, ...thread.replies].map(note => `${note.author} ${note.contents}`)
      const words = `${said.join(' ')} ${thread.excerpt} ${contents} ${wordsOf(replies)}`
      return { key, page, y: box[1], words, content: <SavedThread desk={desk} thread={thread} /> }
    }),
    ...marks.map(({ id, page, boxes, note, ...mark }) => {
      // A mark goes by its first box; one without boxes counts as standing at the top of its page.
      const y = boxes[0]?.[1] ?? 0
      const content = (
        <NewNote
          desk={desk}
          note={{ ...mark, id, page, y, text: note }}
          onText={text => desk.marking.changeMark(id, { note: text })}
          onReplies={replies => desk.marking.changeMark(id, { replies })}
        />
      )
      return { key: id, page, y, words: `${mark.author} ${mark.excerpt} ${note} ${wordsOf(mark.replies)}`, content }
    }),
    ...drawings.flatMap(drawing => {
      if (drawing.kind !== 'note') return []
      const { id, page, box } = drawing
      const content = (
        <NewNote
          desk={desk}
          note={{ ...drawing, y: box[1], excerpt: '' }}
          onText={text => desk.marking.changeDrawing(id, { text })}
          onReplies={replies => desk.marking.changeDrawing(id, { replies })}
        />
      )
      return { key: id, page, y: box[1], words: `${drawing.author} ${drawing.text} ${wordsOf(drawing.replies)}`, content }
    }),
  ].toSorted((one, other) => one.y - other.y)
  // Each word must be found, in any order and also inside of longer words. An empty search splits
  // into one empty string, which every text includes, so nothing is left out then.
  const wantedWords = wanted.toLowerCase().split(/\s+/)
  // The entry that is being written or shown stays whatever the search says, else its field could
  // vanish under the user's hands.
  const isWanted = ({ key, words }: Entry): boolean =>
    key === writing || key === shown || wantedWords.every(word => words.toLowerCase().includes(word))
  const entries = all.filter(isWanted)
  // The headings follow the order of `pages`, and the number is the place in that list, not the
  // page's index: page 7 in first place is headed 1. Entries on pages that are not in the list are
  // not shown.
  const noted = pages.flatMap(({ page }, index) => (entries.some(entry => entry.page === page) ? { page, number: index + 1 } : []))
  return (
    <SidePanel
      label={t('comments')}
      head={
        <>
          <MessagesSquare aria-hidden />
          <span>{t('comments')}</span>
        </>
      }
      onClose={onClose}
    >
      <div className="pdf-comments">
        {(all.length > MANY || wanted !== '') && (
          <TextField
            type="search"
            aria-label={t('find')}
            placeholder={t('find')}
            value={wanted}
            onChange={event => setWanted(event.target.value)}
          />
        )}
        {all.length === 0 && <p>{t('noComments')}</p>}
        {noted.map(({ page, number }) => (
          <section key={page}>
            {pages.length > 1 && <h3>{t('page', { number })}</h3>}
            {entries.map(
              entry =>
                entry.page === page && (
                  <div key={entry.key} ref={entry.key === shown ? intoView : undefined} data-shown={entry.key === shown ? '' : undefined}>
                    {entry.content}
                  </div>
                ),
            )}
          </section>
        ))}
      </div>
    </SidePanel>
  )
}

function wordsOf(replies: readonly Reply[] = []): string {
  return replies.map(({ author, text }) => `${author} ${text}`).join(' ')
}

/**
 * Stands outside of the component so that the ref stays the same function between renders. React
 * then calls it when an entry becomes the shown one, not at each render, and with null when that
 * ends.
 */
function intoView(entry: HTMLElement | null): void {
  entry?.scrollIntoView({ block: 'nearest' })
}

function useSavedNotes({ pdf, reader }: PdfDesk): readonly SavedNote[] {
  const [notes, setNotes] = useState<readonly SavedNote[]>([])
  useEffect(() => {
    const ending = new AbortController()
    const read = async (): Promise<void> => {
      let all: SavedNote[] = []
      for (let from = 0; from < pdf.pages.length; from += PAGES_AT_ONCE) {
        const found = await reader.ask<'readNotes'>({ do: 'readNotes', from, to: from + PAGES_AT_ONCE }, 2, ending.signal)
        // An answer may still arrive after the panel was closed or the document changed; it must
        // not get into the state.
        if (ending.signal.aborted) return
        all = [...all, ...found]
        // Set after each range, so that the comments of the first pages are there before the last
        // ones are read.
        setNotes(all)
      }
    }
    read().catch(error => console.error('The comments could not be read.', error))
    return () => ending.abort()
  }, [pdf, reader])
  return notes
}
