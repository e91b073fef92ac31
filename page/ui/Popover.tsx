// A panel with controls of any kind, shown while rendered, placed against the element that opened it.

import { Popover as Parts } from '@base-ui/react/popover'
import { useRef, type ReactNode } from 'react'
import { openPopups } from './Menu'
import { Opener, type OpenerButton } from './Opener'
import { useDismissablePopover } from './popover-dismissal'
import { focusAtOnce, keepTabInside } from './walking'
import './popup.css'

export interface PopoverProps {
  anchor: Element
  /**
   * Must stop the rendering of the panel: `open` is fixed below, so nothing else takes it away.
   */
  onClose: () => void
  label: string
  align?: 'start' | 'center' | 'end'
  children: ReactNode
}

export function Popover({ anchor, onClose, label, align = 'start', children }: PopoverProps) {
  // Looked up at each call, so that menus opened from the panel count as inside too. The panel
  // itself is in the list only through its class `ui-popup`.
  useDismissablePopover(true, onClose, { inside: () => [anchor, ...openPopups()] })
  const panel = useRef<HTMLDivElement>(null)
  return (
    <Parts.Root
      open
      onOpenChange={(isOpen, { reason }) => {
        // These two reasons are left to the hook above: a press on the anchor has to reach its
        // button, and the focus may just have gone to a menu that stands elsewhere in the page.
        // Other reasons, such as Escape, close the panel here.
        if (!isOpen && reason !== 'outside-press' && reason !== 'focus-out') onClose()
      }}
    >
      <Parts.Portal>
        <Parts.Positioner className="ui-popup-place" anchor={anchor} align={align} sideOffset={4} collisionPadding={8}>
          <Parts.Popup
            ref={panel}
            className="ui-popup ui-panel"
            aria-label={label}
            initialFocus={() => focusAtOnce(panel)}
            onKeyDown={keepTabInside}
            finalFocus={anchor instanceof HTMLElement ? { current: anchor } : undefined}
          >
            {children}
          </Parts.Popup>
        </Parts.Positioner>
      </Parts.Portal>
    </Parts.Root>
  )
}

interface PopoverButtonProps extends Omit<PopoverProps, 'anchor' | 'onClose' | 'children'> {
  button: OpenerButton
  /** Gets the function that closes the panel. */
  children: (close: () => void) => ReactNode
}

/**
 * `Opener` calls the inner function only while it holds an anchor, so the content is mounted anew
 * at each opening and keeps no state of its own in between.
 */
export function PopoverButton({ button, children, ...panel }: PopoverButtonProps) {
  return (
    <Opener button={button} opens="dialog">
      {(anchor, close) => (
        <Popover {...panel} anchor={anchor} onClose={close}>
          {children(close)}
        </Popover>
      )}
    </Opener>
  )
}
