import { useId } from 'react'
import type { DeckEditor } from '../deck/deck-editor'
import { Thumbnail } from './Thumbnail'

/** Beside its name in a list. Layouts that the deck does not have yet look like their names. */
export function LayoutPicture({ editor, path }: { editor: DeckEditor; path: string }) {
  // A hidden list may show the same layout, and what is hidden lends nobody its colours.
  const id = useId()
  return (
    <span className="layout-picture" aria-hidden>
      {path.endsWith('.xml') && <Thumbnail editor={editor} id={path} isNear prefix={`offered-${id}-`} />}
    </span>
  )
}
