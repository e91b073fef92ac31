// The line above the cells: where the user is, and what the active cell holds.

import type { EditorView } from '@codemirror/view'
import { Check, ChevronDown, SquareFunction, X } from 'lucide-react'
import { useEffect, useRef, useState, type FormEvent, type PointerEvent } from 'react'
import { useStrings } from '../../../page/strings'
import { IconButton, MenuButton, MenuItem, MenuLine, showMessage } from '../../../page/ui'
import { useStore } from '../../editor'
import { createEntryView, refreshAttributes } from '../entry/entry-view'
import { pressEntryKey } from '../entry/entry-keys'
import { pressInTurn } from '../entry/waiting-keys'
import { namesOfCells } from '../formula/defined-names'
import { nameSelection } from '../features/names/name-selection'
import { areaText, lastRange } from '../model/selection'
import { SHEETS_STRINGS } from '../strings'
import type { Desk } from '../desk/desk'
import { EntryHelp, comboboxOf } from './EntryHelp'
import { goToName } from './go-to'
import './formula-bar.css'

/**
 * In pixels: the edge cannot be dragged to make the bar lower than this.
 */
const LEAST_HEIGHT = 32

export function FormulaBar({ desk }: { desk: Desk }) {
  const t = useStrings(SHEETS_STRINGS)
  const { entry } = desk
  const text = useRef<HTMLDivElement>(null)
  const isOpen = useStore(entry, snapshot => snapshot.isOpen)
  // The text is that of the cell behind it.
  const hasDrawing = useStore(desk.editor, ({ drawing }) => drawing !== undefined)

  // The editor view is made by hand in the element that React has mounted, so it can only be made
  // in an effect. It is made anew when the desk, the entry or the language function changes.
  useEffect(() => {
    const { editor, completion } = desk
    // The callbacks use `view`, which has its value only once `createEntryView` has returned.
    const view: EditorView = createEntryView({
      parent: text.current!,
      // A function and not a fixed object: the attributes are worked out again at each refresh,
      // with the suggestion marked at that time.
      attributes: () => ({ 'aria-label': t('formulaBar'), ...comboboxOf(desk, 'bar') }),
      updated: update => entry.updated(view, update),
      keyPressed: event =>
        pressInTurn(desk.turns, entry, event, () => {
          // Tested when the key has its turn, not when it is pressed: a turn before it may have
          // closed the entry.
          if (!desk.place || !entry.snapshot.isOpen) return false
          // The list of suggestions has the first choice of a key. Only one it does not use goes
          // on to the entry, so a key can serve the list without also ending the entry.
          return completion.press(event) || pressEntryKey(entry, editor, desk.place.keys, event)
        }),
      focused: () => entry.open(undefined, 'bar'),
    })
    entry.attach('bar', view)
    // The field's attributes tell which suggestion is marked.
    const end = completion.subscribe(() => refreshAttributes(view))
    // The entry lets go of the view before it is destroyed, so that it does not hold on to a dead
    // one.
    return () => {
      end()
      entry.attach('bar', undefined)
      view.destroy()
    }
  }, [desk, entry, t])

  // The text field is hidden by a class and never left out, because the editor view lives inside
  // its element. It hides while a drawing is selected, unless an entry is open.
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
        <div ref={text} className={hasDrawing && !isOpen ? 'formula-text is-hidden' : 'formula-text'} />
        <EntryHelp desk={desk} place="bar" />
      </div>
      <div className="formula-edge" onPointerDown={dragEdge} />
    </div>
  )
}

/** Long formulas want more room. */
function dragEdge({ currentTarget: edge, pointerId, clientY: from }: PointerEvent<HTMLElement>): void {
  const bar = edge.parentElement!
  const height = bar.clientHeight
  // With the pointer captured, the moves still reach the narrow edge when the pointer runs ahead
  // of it.
  edge.setPointerCapture(pointerId)
  // Counted from the height and the pointer's place at the start of the drag, not from the last
  // move. From a height of 40, a pointer going from 100 to 130 gives 70, and one going up to 80
  // gives 32 instead of 20.
  edge.onpointermove = ({ clientY }) => bar.style.setProperty('--formula-height', `${Math.max(LEAST_HEIGHT, height + clientY - from)}px`)
  // Without this, the bar would go on following the pointer after the button is released.
  edge.onpointerup = () => (edge.onpointermove = null)
}

/** Tells what is selected, and leads to what is typed into it. A new name is given to the selection. */
function NameBox({ desk }: { desk: Desk }) {
  const t = useStrings(SHEETS_STRINGS)
  // A selected drawing shows its name. One without a name is not found among the named ones, so
  // the area of the last range is shown instead, as it is with no drawing.
  const selected = useStore(desk.editor, ({ selection, drawing }) => {
    const { name } = (drawing !== undefined && namedDrawings(desk).find(({ id }) => id === drawing)) || {}
    return name ?? areaText(lastRange(selection))
  })
  const hasNames = useStore(desk.editor, () => namesOfCells(desk.editor.book).length + namedDrawings(desk).length > 0)
  // Undefined means that nobody is typing, and the field follows the selection. An empty text is
  // something typed, and leaves the field empty.
  const [typed, setTyped] = useState<string>()
  const submit = (event: FormEvent): void => {
    // Otherwise the browser would submit the form and load the page anew.
    event.preventDefault()
    // What was being typed into a cell ends first, as it does when another cell is clicked.
    desk.turns.take(() => {
      // The order matters: when the cell's entry cannot be committed, nothing further happens and
      // no message appears here. Then the text is tried as a place to go to, and only if it leads
      // nowhere as a new name for the selection. The message comes when both fail.
      if (typed !== undefined && desk.entry.commit() && !goToTyped(desk, typed) && !nameSelection(desk.editor, typed.trim()))
        showMessage(t('notFound'))
    })
    // The turn may still be waiting, but it keeps the `typed` of this render, so the field can be
    // emptied at once.
    setTyped(undefined)
    desk.entry.focus()
  }
  return (
    <form className="name-box" onSubmit={submit}>
      <input
        aria-label={t('nameBox')}
        value={typed ?? selected}
        onFocus={event => event.currentTarget.select()}
        onChange={event => setTyped(event.currentTarget.value)}
        onBlur={() => setTyped(undefined)}
        onKeyDown={event => event.key === 'Escape' && setTyped(undefined)}
      />
      <MenuButton
        label={t('names')}
        align="end"
        button={<IconButton type="button" size="small" icon={<ChevronDown />} label={t('names')} disabled={!hasNames} />}
      >
        <NameItems desk={desk} />
      </MenuButton>
    </form>
  )
}

/** Where the workbook's names lead, and the charts and pictures of the sheet, which the keyboard reaches so. */
function NameItems({ desk }: { desk: Desk }) {
  const { editor, entry } = desk
  const drawings = namedDrawings(desk)
  const names = namesOfCells(editor.book)
  // Each pick gives the focus back to the entry, so the keys work on the cells again once the menu
  // is closed. The line between the two groups appears only when both have items.
  return (
    <>
      {names.map(name => (
        <MenuItem key={name} onPick={() => (goToName(desk, name), entry.focus())}>
          {name}
        </MenuItem>
      ))}
      {names.length > 0 && drawings.length > 0 && <MenuLine />}
      {drawings.map(({ id, name }) => (
        <MenuItem key={id} onPick={() => (editor.selectDrawing(id), entry.focus())}>
          {name}
        </MenuItem>
      ))}
    </>
  )
}

/** Cells, a name, a table, a chart or a picture. */
function goToTyped(desk: Desk, typed: string): boolean {
  // Cells and names go before drawings: a chart whose name also reads as a cell, such as `A1`, is
  // reached through the menu instead.
  if (goToName(desk, typed)) return true
  // Capitals and blanks around the text make no difference. When several drawings share a name,
  // the first one is taken.
  const drawing = namedDrawings(desk).find(({ name }) => name!.toLowerCase() === typed.trim().toLowerCase())
  if (drawing) desk.editor.selectDrawing(drawing.id)
  return drawing !== undefined
}

function namedDrawings({ editor: { book, sheet } }: Desk) {
  // Drops drawings with a missing or an empty name, which is why callers may treat `name` as
  // present.
  return book.feature(sheet, 'drawings').filter(({ name }) => name)
}

/**
 * Pressing the mouse on a button would take the focus from the field. Stopping the press keeps it
 * there, and the click still arrives.
 */
function keepFocus(event: { preventDefault: () => void }): void {
  event.preventDefault()
}
