// A choice of which all possibilities are in sight: words or icons in a row, or pictures in a grid.

import type { KeyboardEvent, ReactNode } from 'react'
import { placeAfterKey } from './walking'
import './segments.css'

export interface SegmentsProps<Value extends string> {
  label: string
  /** None of them holds while the selected things differ. */
  value: Value | undefined
  /** An option with an icon or a picture shows its label as a screen tip. */
  options: readonly { value: Value; label: string; icon?: ReactNode; isDisabled?: boolean }[]
  onPick: (value: Value) => void
  /** Pictures in so many columns, such as the looks of a table. */
  columns?: number
}

export function Segments<Value extends string>({ label, value, options, onPick, columns }: SegmentsProps<Value>) {
  const at = Math.max(
    0,
    options.findIndex(option => option.value === value),
  )
  const onKeyDown = (event: KeyboardEvent<HTMLDivElement>): void => {
    const next = placeAfterKey(event, at, options.length, columns)
    if (next === undefined) return
    event.preventDefault()
    if (!options[next]!.isDisabled) onPick(options[next]!.value)
    ;(event.currentTarget.children[next] as HTMLElement).focus()
  }
  return (
    <div
      className={columns === undefined ? 'ui-segments' : 'ui-tiles'}
      role="radiogroup"
      aria-label={label}
      style={columns === undefined ? undefined : { gridTemplateColumns: `repeat(${columns}, 1fr)` }}
      onKeyDown={onKeyDown}
    >
      {options.map(({ value: own, label: text, icon, isDisabled }, index) => (
        <button
          key={own}
          type="button"
          role="radio"
          aria-checked={own === value}
          aria-label={text}
          aria-disabled={isDisabled}
          // One below the other have room for their words.
          data-tip={icon && columns !== 1 ? text : undefined}
          tabIndex={index === at ? 0 : -1}
          onMouseDown={event => event.preventDefault()}
          onClick={() => !isDisabled && onPick(own)}
        >
          {icon ?? text}
        </button>
      ))}
    </div>
  )
}
