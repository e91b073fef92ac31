// A row of choices of which one holds: one stop of the Tab key, arrow keys choose.

import type { KeyboardEvent } from 'react'
import { placeAfterKey } from './walking'
import './tab-list.css'

export interface TabListProps<Id extends string> {
  label: string
  tabs: readonly { id: Id; label: string }[]
  /**
   * Has to be the id of one of the tabs: only the button that matches it gets `tabIndex` 0 and can
   * be reached with Tab.
   */
  selected: Id
  onSelect: (id: Id) => void
}

export function TabList<Id extends string>({ label, tabs, selected, onSelect }: TabListProps<Id>) {
  const onKeyDown = (event: KeyboardEvent<HTMLDivElement>): void => {
    const at = tabs.findIndex(tab => tab.id === selected)
    const next = placeAfterKey(event, at, tabs.length)
    // Other keys keep their usual effect; without this return Tab could not leave the row.
    if (next === undefined) return
    event.preventDefault()
    // One index serves both lists: with the second of three tabs selected, a step forward gives 2,
    // thus `tabs[2]` and the third child. The buttons must therefore stay the only children of the
    // row.
    onSelect(tabs[next]!.id)
    ;(event.currentTarget.children[next] as HTMLElement).focus()
  }
  return (
    <div className="ui-tabs" role="tablist" aria-label={label} onKeyDown={onKeyDown}>
      {tabs.map(({ id, label: text }) => (
        <button
          key={id}
          type="button"
          role="tab"
          className="ui-tab"
          aria-selected={id === selected}
          tabIndex={id === selected ? 0 : -1}
          onClick={() => onSelect(id)}
        >
          {text}
        </button>
      ))}
    </div>
  )
}
