// What the speaker wants to remember. It goes to the deck after a rest, and when somebody goes elsewhere.

import { useEffect, useRef, useState } from 'react'
import { useStrings } from '../../../page/strings'
import { useStore } from '../../editor'
import { useSettled } from '../deck/use-settled'
import { SLIDES_STRINGS } from '../strings'
import type { SlidesDesk } from '../desk/desk'

const REST_MS = 1_000

export function NotesField({ desk: { api, editor } }: { desk: SlidesDesk }) {
  const t = useStrings(SLIDES_STRINGS)
  const slideId = useStore(editor.store, snapshot => snapshot.slideId)
  const settled = useSettled(editor.store, ({ deck }) => deck)
  const [notes, setNotes] = useState({ slideId: '', text: '' })
  const draft = useRef<{ slideId: string; text: string; step: string; timer?: ReturnType<typeof setTimeout> }>(undefined)

  useEffect(() => {
    let isOutdated = false
    if (slideId !== undefined && !draft.current) {
      void api.readNotes(slideId).then(text => {
        if (!isOutdated && !draft.current) setNotes({ slideId, text })
      })
    }
    return () => {
      isOutdated = true
    }
  }, [api, slideId, settled])

  const send = (): void => {
    const { current } = draft
    if (!current) return
    clearTimeout(current.timer)
    draft.current = undefined
    void editor.edit([{ op: 'setNotes', target: { slide: current.slideId }, text: current.text }], current.step)
  }
  const write = (text: string): void => {
    if (slideId === undefined) return
    setNotes({ slideId, text })
    clearTimeout(draft.current?.timer)
    draft.current = { slideId, text, step: draft.current?.step ?? editor.newStep(), timer: setTimeout(send, REST_MS) }
  }
  // What is saved must hold them.
  useEffect(() => editor.queue.beforeSettling(send))
  return (
    <textarea
      className="slide-notes"
      data-region="notes"
      aria-label={t('notes')}
      placeholder={t('addNotes')}
      value={notes.slideId === slideId ? notes.text : ''}
      onChange={event => write(event.target.value)}
      onBlur={send}
    />
  )
}
