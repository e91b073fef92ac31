// Keys that come while the ones before them are still at work.

import { TAKES_KEYS, tellAboutKeys } from '../../../runtime/page-keys'
import { keepKeysUntilActive } from '../../editor'
import type { Turns } from '../selection/turns'
import type { CellEntry } from './cell-entry'

const KEYS = /^(?:Arrow\w+|Enter|Tab|Home|End|PageUp|PageDown|Backspace|Delete|Escape|F2)$/
/** With others the browser brings something, such as what was copied: that has its own turn. */
const KEYS_WITH_CONTROL = /^(?:Arrow\w+|Enter|Home|End|[ aA])$/

/** True when the key was not meant for the text, or has to wait. `press` answers whether it meant something else. */
export function pressInTurn(turns: Turns, entry: CellEntry, event: KeyboardEvent, press: () => boolean): boolean {
  const isText = typesText(event)
  // On most keyboards this key writes a point, also where people write "1,234" with it: as "1.234" that would be a thousand.
  const isDecimal = isText && event.code === 'NumpadDecimal'
  const letter = isDecimal ? entry.decimalSign : event.key
  const isControl = event.ctrlKey || event.metaKey
  if (!turns.areTaken || !(isText || (isControl ? KEYS_WITH_CONTROL : KEYS).test(event.key))) {
    if (press()) return true
    if (isDecimal) entry.insert(letter)
    return isDecimal
  }
  if (opensList(event)) {
    keepKeysUntilActive()
    turns.take(() => tellAboutKeys(TAKES_KEYS))
    return true
  }
  turns.take(() =>
    entry.catchUp(() => {
      if (press()) return
      if (isText) entry.insert(letter)
      else entry.edit(event)
    }),
  )
  return true
}

/** Of the active cell. All that is typed behind it is for the list, so the program presses it again, and the others when that is there. */
export function opensList({ key, altKey }: KeyboardEvent): boolean {
  return altKey && key === 'ArrowDown'
}

export function typesText(event: KeyboardEvent): boolean {
  // Some systems tell AltGr by the names of two other keys.
  const isCommand = (event.ctrlKey || event.metaKey || event.altKey) && !event.getModifierState('AltGraph')
  return event.key.length === 1 && !isCommand
}
