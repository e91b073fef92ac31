// A panel with controls of any kind, shown while rendered, placed against the element that opened it.

import { Popover as Parts } from '@base-ui/react/popover'
import { cloneElement, useState, type MouseEvent, type ReactElement, type ReactNode } from 'react'
import { openPopups } from './Menu'
import { useDismissablePopover } from './popover-dismissal'
import './popup.css'

export interface PopoverProps {
  anchor: Element
  onClose: () => void
  label: string
  align?: 'start' | 'center' | 'end'
  /** Where the user goes on working while the panel is open; without it the panel takes the focus. */
  workplace?: HTMLElement
  children: ReactNode
}

export function Popover({ anchor, onClose, label, align = 'start', workplace, children }: PopoverProps) {
  useDismissablePopover(true, onClose, { inside: () => [anchor, ...openPopups()] })
  return (
    <Parts.Root
      open
      onOpenChange={(isOpen, { reason }) => {
        if (!isOpen && reason !== 'outside-press' && reason !== 'focus-out') onClose()
      }}
    >
      <Parts.Portal>
        <Parts.Positioner className="ui-popup-place" anchor={anchor} align={align} sideOffset={4} collisionPadding={8}>
          <Parts.Popup
            className="ui-popup ui-panel"
            aria-label={label}
            initialFocus={workplace ? false : undefined}
            finalFocus={workplace ? { current: workplace } : anchor instanceof HTMLElement ? { current: anchor } : undefined}
          >
            {children}
          </Parts.Popup>
        </Parts.Positioner>
      </Parts.Portal>
    </Parts.Root>
  )
}

interface PopoverButtonProps extends Omit<PopoverProps, 'anchor' | 'onClose' | 'children'> {
  button: ReactElement<{
    'aria-haspopup'?: 'dialog'
    'aria-expanded'?: boolean
    onClick?: (event: MouseEvent<HTMLButtonElement>) => void
  }>
  /** Gets the function that closes the panel. */
  children: (close: () => void) => ReactNode
}

export function PopoverButton({ button, children, ...panel }: PopoverButtonProps) {
  const [anchor, setAnchor] = useState<Element | null>(null)
  const close = (): void => setAnchor(null)
  return (
    <>
      {cloneElement(button, {
        'aria-haspopup': 'dialog',
        'aria-expanded': anchor !== null,
        onClick: event => setAnchor(anchor ? null : event.currentTarget),
      })}
      {anchor && (
        <Popover {...panel} anchor={anchor} onClose={close}>
          {children(close)}
        </Popover>
      )}
    </>
  )
}
