// A panel at the cursor, for what needs a word at one place. It closes with the focus back in the text.

import { useState, type ReactNode } from 'react'
import { createPortal } from 'react-dom'
import { NodeSelection } from 'prosemirror-state'
import { Popover } from '../../../page/ui'
import type { DocsEditor } from '../editing/editor'
import './cursor-popover.css'

export interface CursorPopoverProps {
  editor: DocsEditor
  label: string
  onClose: () => void
  children: ReactNode
}

export function CursorPopover({ editor, label, onClose, children }: CursorPopoverProps) {
  const [anchor, setAnchor] = useState<HTMLElement | null>(null)
  // The place of the moment when it opens: what is done in the panel may change the line.
  const [line] = useState(() => placeHere(editor))
  const style = { position: 'absolute', top: line.top, left: line.left, height: line.bottom - line.top, width: line.width ?? 1 } as const
  return (
    <>
      {createPortal(<span ref={setAnchor} style={style} />, editor.book)}
      {anchor && (
        <Popover anchor={anchor} label={label} onClose={onClose}>
          {children}
        </Popover>
      )}
    </>
  )
}

/** The line with the cursor, or all of what is selected as one piece. Beside a chart, the panel leaves it in sight. */
function placeHere({ view, paged, book }: DocsEditor): { top: number; bottom: number; left: number; width?: number } {
  const { selection } = view.state
  const element = selection instanceof NodeSelection ? view.nodeDOM(selection.from) : null
  if (!(element instanceof HTMLElement)) return paged.lineAt(selection.from) ?? { top: 0, bottom: 0, left: 0 }
  const chart = element.querySelector('.chart-frame')
  const [box, origin] = [(chart ?? element).getBoundingClientRect(), book.getBoundingClientRect()]
  return { top: box.top - origin.top, bottom: box.bottom - origin.top, left: box.left - origin.left, ...(chart && { width: box.width }) }
}
