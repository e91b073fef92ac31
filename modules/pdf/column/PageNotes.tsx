// Notes on the page as buttons: the pointer reads them, a click leads to them in the panel.

import { useEffect, useState } from 'react'
import { useStrings } from '../../../page/strings'
import { useStore } from '../../editor'
import type { Box, SavedNote } from '../engine/messages'
import { notePlace } from '../marking/marks'
import { PDF_STRINGS } from '../strings'
import type { PdfDesk } from '../desk/desk'
import { takeHold } from '../marks/held-mark'

/** The size of a note's icon. */
const NOTE_PT = [18, 16] as const

interface PageNotesProps {
  desk: PdfDesk
  index: number
  /** In CSS pixels for each point. */
  scale: number
}

export function PageNotes({ desk, index, scale }: PageNotesProps) {
  const { marking, pdf, notes: known } = desk
  const t = useStrings(PDF_STRINGS)
  const { marks, notes } = useStore(marking.store, ({ changes }) => ({ marks: changes.marks, notes: changes.notes }))
  // Notes read from the file stay as they were read; the user's changes to them are laid over at
  // drawing, by key.
  const [saved, setSaved] = useState<readonly SavedNote[]>([])
  useEffect(() => {
    const ending = new AbortController()
    // An answer that comes after the page or the desk's notes have changed is dropped, so it can't
    // replace the newer list.
    known.read(index, ending.signal).then(
      found => ending.signal.aborted || setSaved(found),
      error => console.error(`The notes on page ${index + 1} could not be read.`, error),
    )
    return () => ending.abort()
  }, [known, index])
  // The box is in points and scaled here. The key serves React and also tells `takeHold` which
  // note is meant, so it must be the note's or mark's own.
  const spot = (key: string, text: string, [left, top, right, bottom]: Box) => (
    <button
      key={key}
      type="button"
      className="pdf-note-spot"
      aria-label={`${t('note')}: ${text}`}
      data-tip={text}
      style={{ left: left * scale, top: top * scale, width: (right - left) * scale, height: (bottom - top) * scale }}
      onClick={() => {
        takeHold(desk, key)
        desk.view.change({ right: 'comments' })
      }}
    />
  )
  return (
    <>
      {saved.map(note => {
        // Marked words with a remark are still words that can be selected.
        const isBelowAnother = saved.some(({ key, kind }) => key === note.replyTo && kind === 'note')
        // A reply has no button if the note it answers is in the same list; one whose note is not
        // found there still gets its own.
        if (note.kind !== 'note' || isBelowAnother) return null
        // An emptied text counts as a change, since `??` only passes over null and undefined; the
        // button then goes, as it does for a deleted note.
        const change = notes[note.key]
        const text = change?.contents ?? note.contents
        return text !== '' && !change?.isDeleted && spot(note.key, text, note.box)
      })}
      {marks.map(mark => {
        // `notePlace` gives the upper left corner. At 100, 50 and a scale of 2 the button lies at
        // 200, 100 and measures 36 by 32 pixels.
        const [x, y] = notePlace(mark, pdf.pages[index]!.width)
        return mark.page === index && mark.note !== '' && spot(mark.id, mark.note, [x, y, x + NOTE_PT[0], y + NOTE_PT[1]])
      })}
    </>
  )
}
