// The page of every editor: its toolbar, the document, one panel at its side, and the status bar.

import { Children, useDeferredValue, useEffect, useEffectEvent, useRef, useState, type ReactNode } from 'react'
import { LEADS_AWAY, OWN_SHORTCUT } from '../../../runtime/page-keys'
import { useStrings } from '../../../page/strings'
import { Toolbar, applyTyped } from '../../../page/ui'
import { runByKey, type Commands } from '../commands/commands'
import { EDITOR_STRINGS } from '../strings'
import { MessageLine } from './MessageLine'
import { PartBoundary } from './PartBoundary'
import { BAR, CONTENT, PANEL, keepFocusInContent } from './regions'
import './frame.css'

export interface EditorFrameProps {
  /** Groups of the toolbar. The row is there from the start, so that nothing moves when the document has opened. */
  toolbar?: ReactNode
  /** Further rows over the whole width, each with the attribute `data-region`. */
  rows?: ReactNode
  /** One line above the document and the panel beside it. */
  message?: ReactNode
  /** A `SidePanel` or an `AssistantSide`. */
  side?: ReactNode
  /** What is clicked in tools and in panels changes the document, which gets the keys back. */
  sideKind?: 'tools' | 'panel' | 'other'
  status?: ReactNode
  /** Their keys work everywhere on the page. */
  commands?: Commands
  /** Gives the keys to the document. Missing while there is none. */
  focusContent?: () => void
  /** Fills the place of the document, which is a row. */
  children: ReactNode
}

const SIDE_REGIONS = { tools: BAR, panel: PANEL, other: 'side' }

export function EditorFrame({
  toolbar,
  rows,
  message,
  side,
  sideKind = 'other',
  status,
  commands,
  focusContent,
  children,
}: EditorFrameProps) {
  const t = useStrings(EDITOR_STRINGS)
  // Drawing the buttons takes as long as drawing a small document, which comes first.
  const isDocumentShown = useDeferredValue(true, false)
  const [lacksPart, setLacksPart] = useState(false)
  const safely = (part: ReactNode): ReactNode => part && <PartBoundary onGone={() => setLacksPart(true)}>{part}</PartBoundary>
  const save = commands?.save
  const onFocusContent = useEffectEvent(() => focusContent?.())
  const frame = useRef<HTMLElement>(null)
  const runOwn = useEffectEvent((event: KeyboardEvent) => {
    // A dialog or a show lies over the editor.
    const isCovered = document.querySelector('.ui-dialog') || frame.current?.closest('[inert]')
    return commands !== undefined && !isCovered && runByKey(commands, event)
  })
  const onKeyDown = useEffectEvent((event: KeyboardEvent) => {
    if (!runOwn(event)) return
    event.preventDefault()
    event.stopPropagation()
  })
  useEffect(() => {
    const listener = (event: KeyboardEvent): void => onKeyDown(event)
    const onShortcut = (event: Event): void => {
      if (runOwn((event as CustomEvent<KeyboardEvent>).detail)) event.preventDefault()
    }
    // Before the document sees the key: editing libraries have uses of their own for some.
    document.addEventListener('keydown', listener, true)
    window.addEventListener(OWN_SHORTCUT, onShortcut)
    // Whoever closes the document has not left its field.
    window.addEventListener(LEADS_AWAY, applyTyped)
    const endFocus = keepFocusInContent(() => onFocusContent())
    return () => {
      document.removeEventListener('keydown', listener, true)
      window.removeEventListener(OWN_SHORTCUT, onShortcut)
      window.removeEventListener(LEADS_AWAY, applyTyped)
      endFocus()
    }
  }, [])
  return (
    <main ref={frame} className="editor">
      <div data-region={BAR}>
        <Toolbar label={t('formatting')} moreLabel={t('more')}>
          {isDocumentShown && safely(toolbar)}
        </Toolbar>
      </div>
      {safely(rows)}
      {lacksPart && (
        <MessageLine isFailure {...(save && { button: { label: t('save'), onClick: () => save.run() } })}>
          {t('lacksPart')}
        </MessageLine>
      )}
      {safely(message)}
      <div className="editor-middle">
        <div className="editor-content" data-region={CONTENT}>
          {Children.map(children, safely)}
        </div>
        {side && (
          <aside className="editor-side" data-region={SIDE_REGIONS[sideKind]}>
            {safely(side)}
          </aside>
        )}
      </div>
      <footer className="editor-status" data-region={BAR}>
        {safely(status)}
      </footer>
    </main>
  )
}

/** In the status bar; what follows stands at its end. */
export function StatusRoom() {
  return <span className="editor-status-room" />
}
