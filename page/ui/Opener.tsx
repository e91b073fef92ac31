// What menus and panels have in common: a button opens one against itself, and the next press closes it.

import { cloneElement, useState, type MouseEvent, type ReactElement, type ReactNode } from 'react'

/** Any button of this folder, or a plain one. */
export type OpenerButton = ReactElement<{
  'aria-haspopup'?: 'menu' | 'dialog'
  'aria-expanded'?: boolean
  onClick?: (event: MouseEvent<HTMLButtonElement>) => void
}>

interface OpenerProps {
  button: OpenerButton
  opens: 'menu' | 'dialog'
  children: (anchor: Element, close: () => void) => ReactNode
}

export function Opener({ button, opens, children }: OpenerProps) {
  const [anchor, setAnchor] = useState<Element | null>(null)
  return (
    <>
      {cloneElement(button, {
        'aria-haspopup': opens,
        'aria-expanded': anchor !== null,
        onClick: event => setAnchor(anchor ? null : event.currentTarget),
      })}
      {anchor && children(anchor, () => setAnchor(null))}
    </>
  )
}
