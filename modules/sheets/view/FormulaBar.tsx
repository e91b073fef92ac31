// The line above the cells: where the user is, and what the active cell holds.

import type { EditorView } from '@codemirror/view'
import { Check, SquareFunction, X } from 'lucide-react'
import { useEffect, useRef, useState, type FormEvent } from 'react'
import { useStrings } from '../../../page/strings'
import { IconButton } from '../../../page/ui'
import { useStore } from '../../shared'
import { createEntryView, refreshAttributes } from '../entry/entry-view'
import { pressEntryKey } from '../entry/entry-keys'
import { areaText, lastRange } from '../selection/selection'
import { SHEETS_STRINGS } from '../strings'
import type { Desk } from './desk'
import { EntryHelp, comboboxOf } from './EntryHelp'
import { goToName } from './go-to'
import './formula-bar.css'

export function FormulaBar({ desk }: { desk: Desk }) {
  const t = useStrings(SHEETS_STRINGS)
  const { entry } = desk
  const text = useRef<HTMLDivElement>(null)
  const isOpen = useStore(entry, snapshot => snapshot.isOpen)

  useEffect(() => {
    const { editor, completion } = desk
    const view: EditorView = createEntryView({
      parent: text.current!,
      attributes: () => ({ 'aria-label': t('formulaBar'), ...comboboxOf(desk, 'bar') }),
      updated: update => entry.updated(view, update),
      keyPressed: event =>
        desk.place !== undefined &&
        entry.snapshot.isOpen &&
        (completion.press(event) || pressEntryKey(entry, editor, desk.place.keys, event)),
      focused: () => entry.open(undefined, 'bar'),
    })
    entry.attach('bar', view)
    // Its attributes tell which suggestion is marked.
    const end = completion.subscribe(() => refreshAttributes(view))
    return () => {
      end()
      entry.attach('bar', undefined)
      view.destroy()
    }
  }, [desk, entry, t])

  return (
    <div className="formula-bar" data-region="formula">
      <NameBox desk={desk} />
      <div className="formula-buttons">
        {isOpen && <IconButton size="small" icon={<X />} label={t('cancelEntry')} onMouseDown={keepFocus} onClick={() => entry.cancel()} />}
        {isOpen && (
          <IconButton size="small" icon={<Check />} label={t('acceptEntry')} onMouseDown={keepFocus} onClick={() => entry.commit()} />
        )}
        <IconButton
          size="small"
          icon={<SquareFunction />}
          label={t('enterFormula')}
          onMouseDown={keepFocus}
          onClick={() => entry.open('=')}
        />
      </div>
      <div className="formula-field">
        <div ref={text} className="formula-text" />
        <EntryHelp desk={desk} place="bar" />
      </div>
    </div>
  )
}

/** Names the selection, and leads to what is typed into it. */
function NameBox({ desk }: { desk: Desk }) {
  const t = useStrings(SHEETS_STRINGS)
  const selection = useStore(desk.editor, snapshot => snapshot.selection)
  const [typed, setTyped] = useState<string>()
  const submit = (event: FormEvent): void => {
    event.preventDefault()
    if (typed !== undefined) goToName(desk, typed)
    setTyped(undefined)
    desk.entry.focus()
  }
  return (
    <form className="name-box" onSubmit={submit}>
      <input
        aria-label={t('nameBox')}
        value={typed ?? areaText(lastRange(selection))}
        onFocus={event => event.currentTarget.select()}
        onChange={event => setTyped(event.currentTarget.value)}
        onBlur={() => setTyped(undefined)}
        onKeyDown={event => event.key === 'Escape' && setTyped(undefined)}
      />
    </form>
  )
}

function keepFocus(event: { preventDefault: () => void }): void {
  event.preventDefault()
}
