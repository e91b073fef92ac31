// A field and the list of what fits its text: arrows choose, Enter takes.

import { useId, useLayoutEffect, useRef, useState, type KeyboardEvent, type ReactNode } from 'react'
import { TextField } from '../../../page/ui'
import './cursor-popover.css'

export interface SearchListProps<Item> {
  label: string
  /** What is shown for this text, best first. */
  find: (text: string) => readonly Item[]
  keyOf: (item: Item) => string
  onPick: (item: Item) => void
  /** What stands in the place of an empty list. */
  nothing: string
  children: (item: Item) => ReactNode
}

export function SearchList<Item>({ label, find, keyOf, onPick, nothing, children }: SearchListProps<Item>) {
  const id = useId()
  const list = useRef<HTMLDivElement>(null)
  const [text, setText] = useState('')
  const [active, setActive] = useState(0)
  const found = find(text)
  useLayoutEffect(() => {
    list.current?.children[active]?.scrollIntoView({ block: 'nearest' })
  }, [active])
  const onKeyDown = (event: KeyboardEvent): void => {
    const last = found.length - 1
    if (event.key === 'ArrowDown') setActive(Math.min(last, active + 1))
    else if (event.key === 'ArrowUp') setActive(Math.max(0, active - 1))
    else if (event.key === 'Enter' && found[active]) onPick(found[active])
    else return
    event.preventDefault()
  }
  return (
    <div className="search-list">
      <TextField
        autoFocus
        dir="auto"
        role="combobox"
        aria-label={label}
        aria-expanded
        aria-controls={id}
        aria-activedescendant={found[active] && `${id}-${active}`}
        placeholder={label}
        value={text}
        onChange={event => {
          setText(event.target.value)
          setActive(0)
        }}
        onKeyDown={onKeyDown}
      />
      <div ref={list} id={id} role="listbox" aria-label={label} className="search-list-items">
        {found.map((item, index) => (
          <div
            key={keyOf(item)}
            id={`${id}-${index}`}
            role="option"
            tabIndex={-1}
            aria-selected={index === active}
            className="search-list-item"
            onMouseMove={() => setActive(index)}
            onMouseDown={event => event.preventDefault()}
            onClick={() => onPick(item)}
          >
            {children(item)}
          </div>
        ))}
        {found.length === 0 && <p className="search-list-nothing">{nothing}</p>}
      </div>
    </div>
  )
}
