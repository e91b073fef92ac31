import type { DeckEditor } from '../deck/deck-editor'
import { Thumbnail } from './Thumbnail'

/** Beside its name in a list. Layouts that the deck does not have yet look like their names. */
export function LayoutPicture({ editor, path }: { editor: DeckEditor; path: string }) {
  return (
    <span className="layout-picture" aria-hidden>
      {path.endsWith('.xml') && <Thumbnail editor={editor} id={path} isNear prefix={`offered-${path}-`} />}
    </span>
  )
}
