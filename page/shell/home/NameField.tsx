// A name typed in place: Enter or leaving the field takes it, Escape gives it up.

import { useEffect, useRef, type KeyboardEvent } from 'react'
import { TextField } from '../../ui'

export interface NameFieldProps {
  label: string
  initial?: string
  placeholder?: string
  /** Called once, with the name without blanks around it, or with nothing after Escape. */
  onEnd: (name: string | undefined) => void
}

export function NameField({ label, initial = '', placeholder, onEnd }: NameFieldProps) {
  const field = useRef<HTMLInputElement>(null)
  // Taking the field away takes its focus too, which must not end it a second time.
  const isOver = useRef(false)
  useEffect(() => {
    field.current?.focus()
    field.current?.select()
  }, [])
  const end = (name: string | undefined): void => {
    if (isOver.current) return
    isOver.current = true
    onEnd(name)
  }
  const onKeyDown = (event: KeyboardEvent<HTMLInputElement>): void => {
    event.stopPropagation()
    if (event.nativeEvent.isComposing) return
    if (event.key === 'Enter') end(event.currentTarget.value.trim())
    if (event.key === 'Escape') end(undefined)
  }
  return (
    <TextField
      ref={field}
      className="name-field"
      aria-label={label}
      defaultValue={initial}
      placeholder={placeholder}
      spellCheck={false}
      onClick={event => event.stopPropagation()}
      onKeyDown={onKeyDown}
      onBlur={event => end(event.currentTarget.value.trim())}
    />
  )
}
