// Buttons with a text, and buttons with an icon alone, which always carry a name and a screen tip.

import type { ComponentProps, ReactNode } from 'react'
import { PLATFORM } from '../../common'
import { shownShortcut } from '../../runtime/shortcuts'
import './button.css'

export interface ButtonProps extends ComponentProps<'button'> {
  look?: 'plain' | 'primary' | 'danger' | 'quiet'
  /** A quiet button for something that cannot be taken back. */
  tone?: 'danger'
  size?: 'normal' | 'small'
}

export function Button({ look = 'plain', tone, size = 'normal', className, ...rest }: ButtonProps) {
  return <button type="button" className={withClass('ui-button', className)} data-look={look} data-tone={tone} data-size={size} {...rest} />
}

export interface IconButtonProps extends Omit<ButtonProps, 'aria-label' | 'children'> {
  icon: ReactNode
  label: string
  /** As menus write it, "Control+B"; the screen tip shows it after the label. */
  shortcut?: string
}

export function IconButton({ icon, label, shortcut, look = 'quiet', ...rest }: IconButtonProps) {
  return (
    <Button
      look={look}
      aria-label={label}
      data-icon-only=""
      data-tip={label}
      data-tip-kbd={shortcut && readableShortcut(shortcut)}
      aria-keyshortcuts={shortcut}
      {...rest}
    >
      {icon}
    </Button>
  )
}

/** As people read it on this system. */
export function readableShortcut(shortcut: string): string {
  return shownShortcut(shortcut, PLATFORM === 'mac')
}

export function withClass(own: string, given?: string): string {
  return given ? `${own} ${given}` : own
}
