/*
 * Asks the host for the details of the slide on the canvas when another slide comes there, and
 * hands out an answer only while the slide it was read for is still shown.
 */
import { useEffect, useState } from 'react'
import type { SlideDetails } from '../../../main/slides/host/channels'
import { useStore } from '../../shared'
import type { DeckEditor } from './deck-editor'
import { useSettled } from './use-settled'

/** What no drawing tells of the slide on the canvas. Nothing until the host has answered. */
export function useSlideDetails(editor: DeckEditor): SlideDetails | undefined {
  const { slideId, deck } = useStore(editor.store, snapshot => ({ slideId: snapshot.slideId, deck: snapshot.deck }))
  const settled = useSettled(deck)
  const [read, setRead] = useState<{ slideId: string; details: SlideDetails }>()
  useEffect(() => {
    let isOutdated = false
    if (slideId !== undefined) {
      void editor.api.readSlideDetails(slideId).then(details => {
        if (details && !isOutdated) setRead({ slideId, details })
      })
    }
    return () => {
      // A slow answer for the slide before can then no longer overwrite the newer one.
      isOutdated = true
    }
  }, [editor, slideId, settled])
  return read?.slideId === slideId ? read?.details : undefined
}
