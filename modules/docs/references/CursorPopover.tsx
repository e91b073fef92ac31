// A panel at the cursor, for what needs a word at one place. It closes with the focus back in the text.

import { useState, type ReactNode } from 'react'
import { createPortal } from 'react-dom'
import { Popover } from '../../../page/ui'
import type { DocsEditor } from '../editing/editor'

export interface CursorPopoverProps {
  editor: DocsEditor
  label: string
  onClose: () => void
  children: ReactNode
}

export function CursorPopover({ editor, label, onClose, children }: CursorPopoverProps) {
  const [anchor, setAnchor] = useState<HTMLElement | null>(null)
  // The place of the moment when it opens: what is done in the panel may change the line.
  const [line] = useState(() => editor.paged.lineAt(editor.view.state.selection.from) ?? { top: 0, bottom: 0, left: 0 })
  const style = { position: 'absolute', top: line.top, left: line.left, height: line.bottom - line.top, width: 1 } as const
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
