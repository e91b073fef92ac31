// Fields that act at once: Enter, or going elsewhere, applies what was typed; Escape restores what was there.

import {
  useEffect,
  useEffectEvent,
  useLayoutEffect,
  useRef,
  useState,
  type ComponentProps,
  type KeyboardEvent,
  type ReactNode,
} from 'react'
import { parseNumber, writtenNumber } from './numbers'
import './applied-fields.css'

interface AppliedProps extends Omit<ComponentProps<'input'>, 'value' | 'onChange' | 'onBlur' | 'onKeyDown'> {
  /** What stands for nothing, such as "Automatic". */
  placeholder?: string
}

export interface AppliedTextProps extends AppliedProps {
  /** Missing while the selected things differ. */
  value: string | undefined
  onApply: (value: string) => void
}

export function AppliedText({ value, onApply, ...rest }: AppliedTextProps) {
  const apply = (text: string): boolean => {
    onApply(text)
    return true
  }
  return <AppliedField {...rest} shown={value} apply={apply} />
}

export interface NumberFieldProps extends AppliedProps {
  /** Missing while the selected things differ, or for what has no value of its own. */
  value: number | undefined
  onApply: (value: number, typed: string) => void
  /** For fields that may be empty. */
  onClear?: () => void
  /** Stands after the number. Other units of length may be typed, and are converted. */
  unit?: string
  /** Stands before the number in place of a label above the field: "X", or an icon. */
  sign?: ReactNode
  least?: number
  most?: number
  /** What the arrow keys add. */
  step?: number
  decimals?: number
  /** Reads what was typed: amounts have groups of digits, which measures have not. */
  read?: (text: string) => number | undefined
}

export function NumberField(props: NumberFieldProps) {
  const { value, onApply, onClear, unit, sign, least = -Infinity, most = Infinity, step = 1, decimals = 2, ...others } = props
  const { read = text => parseNumber(text, unit), ...rest } = others
  const written = (number: number): string => writtenNumber(number, decimals)
  const isAllowed = (number: number): boolean => number >= least && number <= most
  const apply = (text: string): boolean => {
    if (text.trim() === '' && onClear) {
      onClear()
      return true
    }
    const number = read(text)
    if (number === undefined || !isAllowed(number)) return false
    onApply(number, text)
    return true
  }
  const stepped = (text: string, direction: 1 | -1): string => {
    const next = (read(text) ?? value ?? 0) + direction * step
    return written(Math.min(most, Math.max(least, next)))
  }
  return (
    <span className="ui-number">
      {sign && <span aria-hidden>{sign}</span>}
      <AppliedField
        {...rest}
        inputMode="decimal"
        shown={value === undefined ? undefined : written(value)}
        apply={apply}
        stepped={stepped}
      />
      {unit && <span aria-hidden>{unit}</span>}
    </span>
  )
}

/** What stands in a field that nobody has left yet, for commands that are given there by a key. The keyboard stays there. */
export function applyTyped(): void {
  for (const finish of writings) finish()
  enterAnew(typedField())
}

/** Whatever is pressed beside the field may show something else at once, for which the words were not meant, and the field goes. */
export function applyBeforePress({ target }: PointerEvent): void {
  const field = typedField()
  if (field !== target) enterAnew(field)
}

function typedField(): HTMLElement | null {
  return document.querySelector<HTMLElement>('[data-typed]:focus')
}

function enterAnew(field: HTMLElement | null): void {
  field?.blur()
  field?.focus()
}

const writings = new Set<() => void>()

/** For what is written in a place of its own, such as a note beside its cell: saving and closing finish it, too. */
export function useWriting(finish: () => void): void {
  const end = useEffectEvent(finish)
  useEffect(() => {
    const writing = (): void => end()
    writings.add(writing)
    return () => void writings.delete(writing)
  }, [])
}

interface AppliedFieldProps extends AppliedProps {
  shown: string | undefined
  /** False for what the field cannot take. */
  apply: (text: string) => boolean
  /** What an arrow key makes of the text. */
  stepped?: (text: string, direction: 1 | -1) => string
}

function AppliedField({ shown = '', apply, stepped, placeholder = '–', onFocus, ...rest }: AppliedFieldProps) {
  /** Missing while the field shows what holds. */
  const [draft, setDraft] = useState<string>()
  const [isRefused, setRefused] = useState(false)
  const input = useRef<HTMLInputElement>(null)
  /** What was applied may come back later, and the next number replaces it all the same. */
  useLayoutEffect(() => {
    if (draft === undefined && document.activeElement === input.current) input.current?.select()
  }, [shown, draft])
  const restore = (): void => {
    setDraft(undefined)
    setRefused(false)
  }
  const take = (text: string): void => {
    if (text === shown || apply(text)) restore()
    else setRefused(true)
  }
  const onKeyDown = (event: KeyboardEvent<HTMLInputElement>): void => {
    const { key, currentTarget: field } = event
    if (key === 'Enter') {
      take(field.value)
      // In a dialog the same key ends that.
      if (field.form) return
      field.select()
    } else if (key === 'Escape' && (draft !== undefined || isRefused)) restore()
    else if (stepped && (key === 'ArrowUp' || key === 'ArrowDown')) take(stepped(field.value, key === 'ArrowUp' ? 1 : -1))
    else return
    event.preventDefault()
    event.stopPropagation()
  }
  return (
    <input
      ref={input}
      type="text"
      className="ui-field"
      {...rest}
      placeholder={placeholder}
      value={draft ?? shown}
      aria-invalid={isRefused || undefined}
      data-applied={draft === undefined ? '' : undefined}
      data-typed={draft === undefined ? undefined : ''}
      onChange={event => setDraft(event.target.value)}
      onFocus={event => {
        event.currentTarget.select()
        onFocus?.(event)
      }}
      onKeyDown={onKeyDown}
      onBlur={event => {
        // What cannot be taken does not stay behind as if it held.
        if (draft !== undefined && draft !== shown) apply(event.currentTarget.value)
        restore()
      }}
    />
  )
}
