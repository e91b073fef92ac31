// What the speaker wants to remember. Its first letter goes to the deck at once, so that nobody closes that without being asked; all
// others go after a rest, and when somebody goes elsewhere.

import { useEffect, useRef, useState } from 'react'
import { useStrings } from '../../../page/strings'
import { useStore } from '../../editor'
import { useSettled } from '../deck/use-settled'
import { SLIDES_STRINGS } from '../strings'
import type { SlidesDesk } from '../desk/desk'

const REST_MS = 1_000

interface Draft {
  slideId: string
  text: string
  /** What the deck has of it. */
  sent?: string
  step: string
  timer: ReturnType<typeof setTimeout>
}

export function NotesField({ desk: { api, editor, view } }: { desk: SlidesDesk }) {
  const t = useStrings(SLIDES_STRINGS)
  const slideId = useStore(editor.store, snapshot => snapshot.slideId)
  const settled = useSettled(editor.store, ({ deck }) => deck)
  const [notes, setNotes] = useState({ slideId: '', text: '' })
  const draft = useRef<Draft>(undefined)
  const found = useStore(view, ({ foundNotes }) => foundNotes)
  const [isEntered, setEntered] = useState(false)

  useEffect(() => {
    let isOutdated = false
    if (slideId !== undefined && !draft.current) {
      void api.readNotes([slideId]).then(([text = '']) => {
        if (!isOutdated && !draft.current) setNotes({ slideId, text })
      })
    }
    return () => {
      isOutdated = true
    }
  }, [api, slideId, settled])

  const handIn = (written: Draft): void => {
    if (written.sent === written.text) return
    written.sent = written.text
    void editor.edit([{ op: 'setNotes', target: { slide: written.slideId }, text: written.text }], written.step)
  }
  const send = (): void => {
    const { current } = draft
    if (!current) return
    clearTimeout(current.timer)
    draft.current = undefined
    handIn(current)
  }
  const write = (text: string): void => {
    if (slideId === undefined) return
    setNotes({ slideId, text })
    const { current } = draft
    clearTimeout(current?.timer)
    draft.current = { slideId, text, sent: current?.sent, step: current?.step ?? editor.newStep(), timer: setTimeout(send, REST_MS) }
    if (!current) handIn(draft.current)
  }
  // What is saved must hold them.
  useEffect(() => editor.queue.beforeSettling(send))
  // A field shows what is selected in it only while it has the keyboard, which the search has.
  if (found?.slide === slideId && found?.text === notes.text) {
    const { text, from, to } = found
    const enter = (): void => {
      setEntered(true)
      view.change({ foundNotes: undefined })
    }
    return (
      <div className="slide-notes slide-notes-found" onClick={enter}>
        {text.slice(0, from)}
        <mark ref={mark => void mark?.scrollIntoView({ block: 'nearest' })}>{text.slice(from, to)}</mark>
        {text.slice(to)}
      </div>
    )
  }
  return (
    <textarea
      autoFocus={isEntered}
      className="slide-notes"
      data-region="notes"
      aria-label={t('notes')}
      placeholder={t('addNotes')}
      value={notes.slideId === slideId ? notes.text : ''}
      onChange={event => write(event.target.value)}
      onBlur={() => {
        setEntered(false)
        send()
      }}
    />
  )
}
