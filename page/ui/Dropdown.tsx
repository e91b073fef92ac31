// The select control: a button with the current option and, while open, the list of all.

import { ChevronDown } from 'lucide-react'
import {
  useId,
  useLayoutEffect,
  useRef,
  useState,
  type ComponentProps,
  type ComponentType,
  type KeyboardEvent,
  type MouseEvent,
  type ReactNode,
} from 'react'
import { withClass } from './Button'
import { useCloseOnScroll, useDismissablePopover } from './popover-dismissal'
import './dropdown.css'
import './popup.css'

const GAP_PX = 2
/** Letters that follow one another so quickly are one word. */
const TYPING_MS = 700

export interface DropdownOption {
  value: string
  label: string
  /** Shown in place of the label. */
  render?: ReactNode
  disabled?: boolean
}

export interface DropdownProps {
  value: string
  options: readonly DropdownOption[]
  onPick: (value: string) => void
  /** For a label. */
  id?: string
  className?: string
  ariaLabel?: string
  disabled?: boolean
  tip?: string
  /** Where the button belongs to something around it, such as a toolbar. */
  Button?: ComponentType<ComponentProps<'button'>> | 'button'
}

export function Dropdown(props: DropdownProps) {
  const { value, options, onPick, id, className, ariaLabel, disabled, tip, Button = 'button' } = props
  const [isOpen, setOpen] = useState(false)
  const [active, setActive] = useState(0)
  const root = useRef<HTMLDivElement>(null)
  const list = useRef<HTMLDivElement>(null)
  const listId = useId()
  const typed = useRef({ text: '', at: 0 })
  const current = options.find(option => option.value === value)
  const close = (): void => setOpen(false)
  useDismissablePopover(isOpen, close, { inside: () => [root.current] })
  useCloseOnScroll(isOpen, close, () => root.current)

  useLayoutEffect(() => {
    if (isOpen) showList(list.current!, root.current!)
  }, [isOpen])
  useLayoutEffect(() => {
    if (isOpen) list.current?.children[active]?.scrollIntoView({ block: 'nearest' })
  }, [isOpen, active])

  const open = (): void => {
    typed.current = { text: '', at: 0 }
    setActive(Math.max(0, options.indexOf(current!)))
    setOpen(true)
  }
  const press = ({ detail }: MouseEvent): void => {
    if (!isOpen) open()
    // Whoever takes the button for a field presses it twice, and then types: if the list were closed, into the document.
    else if (detail < 2) close()
  }
  const pick = (option: DropdownOption | undefined): void => {
    if (!option || option.disabled) return
    close()
    onPick(option.value)
  }
  /** Long lists, such as those of fonts, are searched by typing. */
  const findTyped = (letter: string): void => {
    if (!isOpen) open()
    const { text: before, at } = typed.current
    const text = Date.now() - at < TYPING_MS ? before + letter.toLowerCase() : letter.toLowerCase()
    typed.current = { text, at: Date.now() }
    const shown = isOpen ? active : options.indexOf(current!)
    const from = text.length === 1 ? shown + 1 : shown
    const places = options.map((_, index) => (from + index) % options.length)
    const found = places.find(index => options[index]!.label.toLowerCase().startsWith(text))
    if (found !== undefined) setActive(found)
  }
  const onKeyDown = (event: KeyboardEvent): void => {
    const last = options.length - 1
    const answers: Record<string, () => void> = isOpen
      ? {
          Escape: close,
          ArrowDown: () => setActive(Math.min(last, active + 1)),
          ArrowUp: () => setActive(Math.max(0, active - 1)),
          Home: () => setActive(0),
          End: () => setActive(Math.max(0, last)),
          Enter: () => pick(options[active]),
          ' ': () => pick(options[active]),
        }
      : { ArrowDown: open, ArrowUp: open, Enter: open, ' ': open }
    const isLetter = /^\S$/u.test(event.key) && !event.ctrlKey && !event.metaKey && !event.altKey
    // Whoever takes the button for a field begins with Ctrl+A, which would select the document.
    const isForField = isOpen && (event.ctrlKey || event.metaKey) && event.key.toLowerCase() === 'a'
    const typedAnswer = isLetter ? () => findTyped(event.key) : isForField ? () => undefined : undefined
    const answer = Object.hasOwn(answers, event.key) ? answers[event.key] : typedAnswer
    if (!answer) return
    event.preventDefault()
    // So that Escape closes the list alone and not a dialog around it.
    if (isOpen) event.stopPropagation()
    answer()
  }

  return (
    <div
      ref={root}
      className={withClass('ui-dropdown', className)}
      onBlur={event => !event.currentTarget.contains(event.relatedTarget) && close()}
    >
      <Button
        type="button"
        id={id}
        className="ui-dropdown-button"
        disabled={disabled}
        data-tip={tip}
        role="combobox"
        aria-haspopup="listbox"
        aria-expanded={isOpen}
        aria-controls={isOpen ? listId : undefined}
        aria-activedescendant={isOpen && options[active] && !options[active].disabled ? `${listId}-${active}` : undefined}
        aria-label={ariaLabel ?? current?.label ?? value}
        onClick={press}
        onKeyDown={onKeyDown}
      >
        <span className="ui-dropdown-value" dir="auto" title={current?.label}>
          {current?.render ?? current?.label ?? value}
        </span>
        <ChevronDown aria-hidden />
      </Button>
      {isOpen && (
        <div ref={list} id={listId} popover="manual" className="ui-popup ui-dropdown-list" role="listbox" aria-label={ariaLabel}>
          {options.map((option, index) => (
            <div
              key={option.value}
              id={`${listId}-${index}`}
              className="ui-dropdown-option"
              role="option"
              tabIndex={-1}
              aria-selected={option.value === value}
              aria-disabled={option.disabled}
              aria-label={option.label}
              title={option.label}
              data-active={index === active && !option.disabled ? '' : undefined}
              onMouseEnter={() => setActive(index)}
              onMouseDown={event => event.preventDefault()}
              onClick={event => {
                // A label around the field would open it again.
                event.preventDefault()
                pick(option)
              }}
            >
              {option.render ?? option.label}
            </div>
          ))}
        </div>
      )}
    </div>
  )
}

/**
 * In the browser's top layer, where neither a dialog nor a scrolled box cuts it off. It goes above the button when there is more room
 * than below it, and lines up with the button's other edge when it would leave the window.
 */
function showList(list: HTMLElement, root: HTMLElement): void {
  const button = root.getBoundingClientRect()
  list.style.minWidth = `${button.width}px`
  list.showPopover()
  const { width, height } = list.getBoundingClientRect()
  const isForward = getComputedStyle(root).direction === 'ltr'
  const fromLeft = isForward ? button.left + width <= window.innerWidth : button.right < width
  const [above, below] = [button.top - GAP_PX, window.innerHeight - button.bottom - GAP_PX]
  const isBelow = below >= Math.min(height, above)
  const shownHeight = Math.min(height, isBelow ? below : above)
  list.style.left = `${fromLeft ? button.left : button.right - width}px`
  list.style.maxHeight = `${shownHeight}px`
  list.style.top = `${isBelow ? button.bottom + GAP_PX : above - shownHeight}px`
}
