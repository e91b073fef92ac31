// Everything that somebody has marked or said, by pages: what the file has, and what is still to be saved.

import { MessagesSquare, Trash2 } from 'lucide-react'
import { useEffect, useState } from 'react'
import { useStrings } from '../../../page/strings'
import { IconButton, TextArea } from '../../../page/ui'
import { SidePanel, useStore } from '../../shared'
import type { SavedNote } from '../engine/messages'
import type { Mark } from '../marking/marks'
import { PDF_STRINGS } from '../strings'
import type { PdfDesk } from './desk'

const PAGES_AT_ONCE = 32

export function CommentsPanel({ desk, onClose }: { desk: PdfDesk; onClose: () => void }) {
  const t = useStrings(PDF_STRINGS)
  const { marking, pdf, view } = desk
  const saved = useSavedNotes(desk)
  const marks = useStore(marking.store, state => state.changes.marks)
  const pages = [...pdf.pages.keys()].filter(page => [...saved, ...marks].some(entry => entry.page === page))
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
        {pages.length === 0 && <p>{t('noComments')}</p>}
        {pages.map(page => (
          <section key={page}>
            <h3>{t('page', { number: page + 1 })}</h3>
            {saved.map(
              (note, index) =>
                note.page === page && (
                  <article key={index} style={{ borderColor: cssColor(note.color) }}>
                    <button type="button" onClick={() => view.change({ goal: { page, y: note.box[1] } })}>
                      <strong>{note.author}</strong>
                      <span>{note.contents}</span>
                    </button>
                  </article>
                ),
            )}
            {marks.map(mark => mark.page === page && <MarkEntry key={mark.id} desk={desk} mark={mark} />)}
          </section>
        ))}
      </div>
    </SidePanel>
  )
}

function MarkEntry({ desk: { marking, view }, mark }: { desk: PdfDesk; mark: Mark }) {
  const t = useStrings(PDF_STRINGS)
  const { id, page, boxes, author, excerpt, note, color } = mark
  const isWriting = useStore(view, ({ writing }) => writing === id)
  const finish = (text: string): void => {
    view.change({ writing: undefined })
    if (text.trim() !== note) marking.setNote(id, text.trim())
  }
  return (
    <article style={{ borderColor: cssColor(color) }}>
      <header>
        <button type="button" onClick={() => view.change({ goal: { page, y: boxes[0]?.[1] } })}>
          <strong>{author}</strong>
          <span className="pdf-excerpt">{excerpt}</span>
        </button>
        <IconButton size="small" icon={<Trash2 />} label={t('deleteMark')} onClick={() => marking.remove(id)} />
      </header>
      {isWriting ? (
        <TextArea
          autoFocus
          rows={3}
          aria-label={t('writeNote')}
          placeholder={t('writeNote')}
          defaultValue={note}
          onBlur={event => finish(event.target.value)}
          onKeyDown={event => {
            if (event.key === 'Escape' || (event.key === 'Enter' && event.ctrlKey)) event.currentTarget.blur()
          }}
        />
      ) : (
        <button type="button" className="pdf-note" data-empty={note === '' ? '' : undefined} onClick={() => view.change({ writing: id })}>
          {note || t('writeNote')}
        </button>
      )}
    </article>
  )
}

function useSavedNotes({ pdf, reader, view }: PdfDesk): readonly SavedNote[] {
  const version = useStore(view, state => state.version)
  const [notes, setNotes] = useState<readonly SavedNote[]>([])
  useEffect(() => {
    const ending = new AbortController()
    const read = async (): Promise<void> => {
      let all: SavedNote[] = []
      for (let from = 0; from < pdf.pages.length; from += PAGES_AT_ONCE) {
        const found = await reader.ask<'readNotes'>({ do: 'readNotes', from, to: from + PAGES_AT_ONCE }, 2, ending.signal)
        if (ending.signal.aborted) return
        all = [...all, ...found]
        setNotes(all)
      }
    }
    read().catch(error => console.error('The comments could not be read.', error))
    return () => ending.abort()
  }, [pdf, reader, version])
  return notes
}

function cssColor(color: readonly number[] | undefined): string | undefined {
  return color && `rgb(${color.map(part => Math.round(part * 255)).join(' ')})`
}
