// What a press on a content control offers: its list, or a day for its date.

import { useEffect, useState } from 'react'
import { useStrings } from '../../../page/strings'
import { Menu, MenuItem, TextField } from '../../../page/ui'
import { DOCS_STRINGS } from '../strings'
import { CursorPopover } from './CursorPopover'
import type { DocsDesk } from '../desk/desk'
import { asks, dateFormatOf, itemsOf, pressedControl, setControl, type ControlHere } from '../editing/input/controls'
import { writtenDate } from './written-date'

interface Pressed {
  here: ControlHere
  /** Below it. */
  at: { x: number; y: number }
}

/** While a year is typed, its first digits make a date, too. */
const FIRST_DAY = '1000'

export function ControlChoices({ desk: { editor } }: { desk: DocsDesk }) {
  const t = useStrings(DOCS_STRINGS)
  const [pressed, setPressed] = useState<Pressed>()
  const { view } = editor
  useEffect(() => {
    const open = ({ target }: MouseEvent): void => {
      const here = view.editable ? pressedControl(view, target) : undefined
      const { from, to, empty } = view.state.selection
      // Who selects some of its letters means these.
      const isMeant = here && (empty || (from === here.from && to === here.to))
      if (!isMeant) return setPressed(undefined)
      const { left: x, bottom: y } = (target as Element).getBoundingClientRect()
      setPressed({ here, at: { x, y } })
    }
    view.dom.addEventListener('click', open)
    return () => view.dom.removeEventListener('click', open)
  }, [view])
  if (!pressed) return null

  const { here, at } = pressed
  const close = (): void => setPressed(undefined)
  const answer = (text: string): void => {
    editor.run(setControl(here, text))
    editor.focus()
  }
  const items = itemsOf(here)
  if (items.length > 0) {
    return (
      <Menu anchor={view.dom} at={at} onClose={close}>
        {items.map((item, index) => (
          <MenuItem key={index} onPick={() => answer(item)}>
            {item}
          </MenuItem>
        ))}
      </Menu>
    )
  }
  const date = asks(here) ? dateFormatOf(here) : undefined
  if (!date) return null
  const pick = (day: string): void => {
    if (day < FIRST_DAY) return
    close()
    answer(writtenDate(day, date.format, date.language))
  }
  return (
    <CursorPopover editor={editor} label={t('date')} onClose={close}>
      <TextField type="date" autoFocus aria-label={t('date')} onChange={event => pick(event.target.value)} />
    </CursorPopover>
  )
}
