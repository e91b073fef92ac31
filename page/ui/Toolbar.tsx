// Toolbars of the editors: one stop of the Tab key, arrow keys inside. A press never takes the selection from the document.

import { Toolbar as Parts } from '@base-ui/react/toolbar'
import type { ComponentProps, ReactNode } from 'react'
import { Button, IconButton, type ButtonProps } from './Button'
import './toolbar.css'

export function Toolbar({ label, children }: { label: string; children: ReactNode }) {
  return (
    <Parts.Root className="ui-toolbar" aria-label={label}>
      {children}
    </Parts.Root>
  )
}

export function ToolbarGroup({ label, children }: { label: string; children: ReactNode }) {
  return (
    <Parts.Group className="ui-toolbar-group" aria-label={label}>
      {children}
    </Parts.Group>
  )
}

export function ToolbarLine() {
  return <Parts.Separator className="ui-toolbar-line" />
}

/** What follows stands at the end of the row. */
export function ToolbarRoom() {
  return <span className="ui-toolbar-room" />
}

export interface ToolbarButtonProps extends Omit<ComponentProps<'button'>, 'aria-label'> {
  label: string
  /** With an icon the label is the button's name and screen tip, without one its text. */
  icon?: ReactNode
  shortcut?: string
  /** For buttons that switch something on and off. */
  isPressed?: boolean
}

export function ToolbarButton({ label, icon, shortcut, isPressed, ...rest }: ToolbarButtonProps) {
  const look: ButtonProps = { look: 'quiet', size: 'small', 'aria-pressed': isPressed, onMouseDown: event => event.preventDefault() }
  return (
    <Parts.Button
      {...rest}
      render={
        icon ? (
          <IconButton {...look} icon={icon} label={label} shortcut={shortcut} />
        ) : (
          <Button {...look} data-tip-kbd={shortcut}>
            {label}
          </Button>
        )
      }
    />
  )
}
