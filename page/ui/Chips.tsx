// A row of choices that narrow a list: buttons of which one is pressed in.

import './tab-list.css'

export interface ChipsProps<Value extends string> {
  label: string
  options: readonly { value: Value; label: string; lang?: string }[]
  value: Value
  onPick: (value: Value) => void
}

export function Chips<Value extends string>({ label, options, value, onPick }: ChipsProps<Value>) {
  return (
    <div className="ui-tabs" role="group" aria-label={label}>
      {options.map(option => (
        <button
          key={option.value}
          type="button"
          className="ui-tab"
          lang={option.lang}
          aria-pressed={option.value === value}
          onClick={() => onPick(option.value)}
        >
          {option.label}
        </button>
      ))}
    </div>
  )
}
