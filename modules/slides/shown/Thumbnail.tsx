// A slide, layout or master as a small picture.

import { MessageSquare } from 'lucide-react'
import { useDeferredValue, useEffect } from 'react'
import { useStore } from '../../editor'
import { PaintedSlide } from './PaintedSlide'
import type { DeckEditor } from '../deck/deck-editor'
import { versionOf } from '../deck/deck-view'
import { useSettled } from '../deck/use-settled'
import './thumbnail.css'

interface PictureProps {
  editor: DeckEditor
  id: string
  /** Tells the slide from others on the page. */
  prefix: string
}

interface ThumbnailProps extends PictureProps {
  /** The slide's place in the deck, counted from 1. Layouts have none. */
  number?: number
  isNear: boolean
}

export function Thumbnail({ number, isNear, ...picture }: ThumbnailProps) {
  const { store } = picture.editor
  const { isHidden, commentCount } = useStore(store, ({ deck }) => (number === undefined ? undefined : deck.slides[number - 1])) ?? {}
  const { cx, cy } = useStore(store, ({ deck }) => deck.size)
  return (
    <div className="slide-thumbnail" data-hidden={isHidden ? '' : undefined}>
      {number !== undefined && (
        <span>
          {number}
          {commentCount !== undefined && <MessageSquare aria-hidden />}
        </span>
      )}
      <div className="ui-thumbnail" style={{ aspectRatio: `${cx} / ${cy}` }}>
        {isNear && <Picture {...picture} />}
      </div>
    </div>
  )
}

/** The canvas comes first: while somebody types, this waits. */
function Picture({ editor, id, prefix }: PictureProps) {
  const version = useStore(editor.store, ({ deck }) => versionOf(deck, id))
  const shown = useDeferredValue(useSettled(editor.store, ({ drawings }) => drawings.get(id)))
  useEffect(() => editor.slides.want(id), [editor, id, version])
  return shown && <PaintedSlide slide={shown.slide} prefix={prefix} />
}
