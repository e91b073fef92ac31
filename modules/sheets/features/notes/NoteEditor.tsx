// The note of a cell, written beside it. An empty one is none.

import { useState } from 'react'
import { useStrings } from '../../../../page/strings'
import { Button, TextArea, useWriting } from '../../../../page/ui'
import type { Place } from '../../model/steps'
import { SHEETS_STRINGS } from '../../strings'
import type { Desk } from '../../desk/desk'
import { CellPopover } from '../CellPopover'
import { changeFeature } from '../change'
import type { Note } from '../../model/features/notes'

const LONGEST = 32_767

export function NoteEditor({ desk, place, onClose }: { desk: Desk; place: Place; onClose: () => void }) {
  const t = useStrings(SHEETS_STRINGS)
  // A note is found by its row and column.
  const isHere = ({ row, column }: Note): boolean => row === place.row && column === place.column
  const old = desk.editor.book.feature(desk.editor.sheet, 'notes').find(isHere)
  // A conversation goes before the plain text, because withAnswer later compares what was typed
  // with it.
  const before = old?.conversation ?? old?.text ?? ''
  const [text, setText] = useState(before)
  // Both the button and closing the popover end here. Text that was not changed writes nothing.
  const finish = (): void => {
    onClose()
    if (text !== before) setNote(desk, place, text)
  }
  useWriting(finish)
  return (
    <CellPopover desk={desk} place={place} label={t('note')} onClose={finish}>
      <div className="note-editor">
        <TextArea
          aria-label={t('note')}
          autoFocus
          rows={5}
          maxLength={LONGEST}
          value={text}
          onChange={event => setText(event.target.value)}
        />
        <Button size="small" look="primary" onClick={finish}>
          {t('apply')}
        </Button>
      </div>
    </CellPopover>
  )
}

/**
 * Replaces the note of the cell, answers its conversation, or removes it when the text is blank.
 */
export function setNote(desk: Desk, { row, column }: Place, text: string): void {
  changeFeature(desk, 'notes', notes => {
    const old = notes.find(note => note.row === row && note.column === column)
    // Without an old note this keeps all of them.
    const rest = notes.filter(note => note !== old)
    // The author is the one recorded in the file, or else a general word.
    const answered = old && withAnswer(old, text, desk.editor.file.record.author ?? desk.t('author'))
    if (answered) return [...rest, answered]
    // A changed conversation ends as a note that every program shows: newer ones would else bring back what it was before.
    const author = old?.conversation === undefined ? (old?.author ?? '') : ''
    // The author stays with a plain note but is emptied for a former conversation; was is carried
    // over if there is one.
    return text.trim() === '' ? rest : [...rest, { row, column, author, text, ...(old?.was && { was: old.was }) }]
  })
}

/** Undefined when the user has not simply gone on below what was said. */
function withAnswer(note: Note, text: string, author: string): Note | undefined {
  const { conversation, answers = [] } = note
  // The old conversation must stand unchanged at the start, followed by a line break. "Ana: Paid?"
  // typed on as "Ana: Paid?\nYes" adds "Yes"; "Paid" adds nothing.
  const added = conversation !== undefined && text.startsWith(`${conversation}\n`) ? text.slice(conversation.length).trim() : ''
  if (added === '') return undefined
  const answer = { id: `{${crypto.randomUUID().toUpperCase()}}`, author, date: new Date().toISOString(), text: added }
  // The answer goes into text, conversation and answers alike, so the three stay in step.
  return {
    ...note,
    text: `${note.text}\n${author}: ${added}`,
    conversation: `${conversation}\n${author}: ${added}`,
    answers: [...answers, answer],
  }
}
