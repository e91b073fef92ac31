// Menus: shown while rendered, placed against the element that opened them. `MenuButton` opens and closes one by itself.

import { Menu as Parts } from '@base-ui/react/menu'
import { Check, ChevronRight } from 'lucide-react'
import { createContext, useContext, useState, type ReactNode } from 'react'
import { flushSync } from 'react-dom'
import { readableShortcut } from './Button'
import { Opener, type OpenerButton } from './Opener'
import { useCloseOnScroll, useDismissablePopover } from './popover-dismissal'
import './popup.css'

export interface MenuProps {
  anchor: Element
  onClose: () => void
  /** Which edges of menu and anchor lie in one line. */
  align?: 'start' | 'end'
  side?: 'bottom' | 'top' | 'inline-end'
  /** A point of the page to open at instead, for a right click; the focus still goes back to the anchor. */
  at?: { x: number; y: number }
  gapPx?: number
  label?: string
  children: ReactNode
}

/** Closes the menu and does what was chosen. */
const ChoiceContext = createContext((run: () => void): void => run())

export function Menu({ anchor, onClose, align = 'start', side = 'bottom', at, gapPx = 4, label, children }: MenuProps) {
  useDismissablePopover(true, onClose, { inside: () => [anchor, ...openPopups()] })
  const [pressed] = useState(() => at && document.elementFromPoint(at.x, at.y))
  useCloseOnScroll(true, onClose, () => pressed ?? anchor)
  // At once, because the next key may come before the next picture. Who opens a menu by keyboard finds its first item chosen.
  const [takeFocus] = useState(() => (menu: HTMLElement | null) => {
    if (!at && anchor.matches(':focus-visible')) {
      // The menu knows its items only after this.
      queueMicrotask(() => menu?.querySelector<HTMLElement>('[role^=menuitem]')?.focus({ preventScroll: true }))
    }
    menu?.focus({ preventScroll: true })
  })
  // All in the task of the choice, so that the next key finds everything in its place.
  const choose = (run: () => void): void => {
    flushSync(onClose)
    // The menu that has just gone returns the focus in the microtask before.
    queueMicrotask(run)
  }
  return (
    <Parts.Root
      open
      modal={false}
      onOpenChange={(isOpen, { reason, event }) => {
        // Presses outside are ours: a press on the anchor must reach it, so that it closes the menu instead of opening it again.
        const stays = reason === 'outside-press' || (reason === 'focus-out' && anchor.contains((event as FocusEvent).relatedTarget as Node))
        if (!isOpen && !stays) onClose()
      }}
    >
      <Parts.Portal>
        <Parts.Positioner
          className="ui-popup-place"
          anchor={at ? () => pointAt(at) : anchor}
          side={side}
          align={align}
          sideOffset={gapPx}
          collisionPadding={8}
          collisionAvoidance={{ side: 'shift', align: 'shift' }}
        >
          <Parts.Popup
            ref={takeFocus}
            className="ui-popup"
            aria-label={label}
            finalFocus={anchor instanceof HTMLElement ? { current: anchor } : undefined}
            onKeyDown={event => {
              if (event.key !== 'Tab') return
              // The key would lead out of the page, at whose end the menu stands.
              event.preventDefault()
              onClose()
            }}
          >
            <ChoiceContext value={choose}>{children}</ChoiceContext>
          </Parts.Popup>
        </Parts.Positioner>
      </Parts.Portal>
    </Parts.Root>
  )
}

/** `<MenuButton button={<IconButton … />}>…items…</MenuButton>`. Without a label of its own the menu has the name of its button. */
export function MenuButton({ button, ...menu }: { button: OpenerButton } & Omit<MenuProps, 'anchor' | 'onClose'>) {
  return (
    <Opener button={button} opens="menu">
      {(anchor, close) => <Menu label={anchor.ariaLabel ?? anchor.textContent} {...menu} anchor={anchor} onClose={close} />}
    </Opener>
  )
}

export interface MenuItemProps {
  icon?: ReactNode
  /** As menus write it: "Control+K". */
  shortcut?: string
  tone?: 'danger'
  isDisabled?: boolean
  /** Called once the menu is gone and the focus is back, so that it may give the focus to something else. */
  onPick: () => void
  children: ReactNode
}

export function MenuItem({ icon, shortcut, tone, isDisabled, onPick, children }: MenuItemProps) {
  const choose = useContext(ChoiceContext)
  return (
    <Parts.Item className="ui-menu-item" data-tone={tone} disabled={isDisabled} closeOnClick={false} onClick={() => choose(onPick)}>
      {icon}
      <span className="ui-menu-text">{children}</span>
      <Shortcut keys={shortcut} />
    </Parts.Item>
  )
}

export interface MenuChoiceProps<Value extends string> {
  /** Says above the items what is chosen. */
  title?: string
  value: Value
  options: readonly { value: Value; label: ReactNode }[]
  onPick: (value: Value) => void
}

/** Items of which exactly one is ticked. */
export function MenuChoice<Value extends string>({ title, value, options, onPick }: MenuChoiceProps<Value>) {
  const choose = useContext(ChoiceContext)
  return (
    <Parts.RadioGroup aria-label={title} value={value}>
      {title && (
        <p className="ui-menu-title" aria-hidden>
          {title}
        </p>
      )}
      {options.map(option => (
        <Parts.RadioItem
          key={option.value}
          value={option.value}
          className="ui-menu-item"
          onClick={() => choose(() => onPick(option.value))}
        >
          <Check className="ui-menu-tick" data-on={option.value === value ? '' : undefined} aria-hidden />
          <span className="ui-menu-text">{option.label}</span>
        </Parts.RadioItem>
      ))}
    </Parts.RadioGroup>
  )
}

export interface MenuSwitchProps extends Pick<MenuItemProps, 'shortcut' | 'isDisabled' | 'children'> {
  isOn: boolean
  onSwitch: (isOn: boolean) => void
}

/** An item with a tick that it switches on and off. */
export function MenuSwitch({ isOn, onSwitch, shortcut, isDisabled, children }: MenuSwitchProps) {
  const choose = useContext(ChoiceContext)
  return (
    <Parts.CheckboxItem className="ui-menu-item" checked={isOn} disabled={isDisabled} onClick={() => choose(() => onSwitch(!isOn))}>
      <Check className="ui-menu-tick" data-on={isOn ? '' : undefined} aria-hidden />
      <span className="ui-menu-text">{children}</span>
      <Shortcut keys={shortcut} />
    </Parts.CheckboxItem>
  )
}

/** An item that opens a menu of its own beside it, on a press or when the pointer rests on it. */
export function Submenu({ icon, label, children }: { icon?: ReactNode; label: ReactNode; children: ReactNode }) {
  return (
    <Parts.SubmenuRoot>
      <Parts.SubmenuTrigger className="ui-menu-item" openOnHover delay={160} closeDelay={140}>
        {icon}
        <span className="ui-menu-text">{label}</span>
        <ChevronRight aria-hidden />
      </Parts.SubmenuTrigger>
      <Parts.Portal>
        <Parts.Positioner className="ui-popup-place" collisionPadding={8} sideOffset={2} alignOffset={-4}>
          <Parts.Popup className="ui-popup">{children}</Parts.Popup>
        </Parts.Positioner>
      </Parts.Portal>
    </Parts.SubmenuRoot>
  )
}

function Shortcut({ keys }: { keys: string | undefined }) {
  return keys && <span className="ui-menu-shortcut">{readableShortcut(keys)}</span>
}

export function MenuLine() {
  return <Parts.Separator className="ui-menu-line" />
}

function pointAt({ x, y }: { x: number; y: number }): { getBoundingClientRect: () => DOMRect } {
  return { getBoundingClientRect: () => new DOMRect(x, y, 0, 0) }
}

/** Submenus lie beside their menu in the page, not in it. */
export function openPopups(): Element[] {
  return [...document.querySelectorAll('.ui-popup')]
}
