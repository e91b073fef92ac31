// Texts with a search above them. The arrows walk through them while the search has the focus.

import { useState, type KeyboardEvent, type ReactNode } from 'react'
import { useStrings } from '../../../../page/strings'
import { Checkbox, TextField } from '../../../../page/ui'
import { localTruth } from '../../formula/local-writing'
import { SHEETS_STRINGS } from '../../strings'

interface SearchedListProps {
  label: string
  values: readonly string[]
  search: string
  onSearch: (search: string) => void
  /** Enter, or a click. Undefined where the search finds none. */
  onPick: (value: string | undefined) => void
  /** With it each value has a box to tick, and Space ticks it. */
  ticked?: ReadonlySet<string>
  onTick?: (value: string) => void
  children?: ReactNode
}

/** More are found by searching. */
const MOST_SHOWN = 300

export function SearchedList({ label, values, search, onSearch, onPick, ticked, onTick, children }: SearchedListProps) {
  const t = useStrings(SHEETS_STRINGS)
  const [marked, setMarked] = useState(0)
  /** The arrows were used since something was typed: Space is no part of the search then. */
  const [isWalking, setWalking] = useState(false)
  const shown = valuesWith(values, search).slice(0, MOST_SHOWN)
  const current = Math.min(marked, shown.length - 1)
  const onKeyDown = (event: KeyboardEvent): void => {
    const step = event.key === 'ArrowDown' ? 1 : event.key === 'ArrowUp' ? -1 : 0
    if (step !== 0) {
      setMarked(Math.max(0, Math.min(shown.length - 1, current + step)))
      setWalking(true)
    } else if (event.key === 'Enter') onPick(shown[current])
    else if (event.key === ' ' && isWalking && onTick && current >= 0) onTick(shown[current]!)
    else return
    event.preventDefault()
  }
  return (
    <div className="searched-list" onKeyDown={onKeyDown}>
      <TextField
        autoFocus
        aria-label={t('search')}
        placeholder={t('search')}
        value={search}
        onChange={event => {
          onSearch(event.target.value)
          setMarked(0)
          setWalking(false)
        }}
      />
      {children}
      <ul role="listbox" aria-label={label} aria-multiselectable={ticked !== undefined}>
        {shown.map((value, index) => (
          <li
            key={value}
            ref={element => {
              if (index === current) element?.scrollIntoView({ block: 'nearest' })
            }}
            role="option"
            aria-selected={ticked ? ticked.has(value) : index === current}
            data-marked={index === current || undefined}
            onMouseDown={event => event.preventDefault()}
            onClick={() => (onTick ?? onPick)(value)}
          >
            {ticked && <Checkbox tabIndex={-1} checked={ticked.has(value)} readOnly />}
            {localTruth(value) || t('emptyCells')}
          </li>
        ))}
      </ul>
    </div>
  )
}

export function valuesWith(values: readonly string[], search: string): string[] {
  const wanted = search.trim().toLowerCase()
  return values.filter(value => localTruth(value).toLowerCase().includes(wanted))
}
