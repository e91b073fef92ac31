import { useEffect, useEffectEvent, useState } from 'react'
import { useStore } from '../../editor'
import type { DeckEditor } from './deck-editor'
import { useSettled } from './use-settled'

/**
 * What the host tells of something in the deck, asked again after changes. Until it has answered, the last answer stays: an element that
 * gets another name is still the same.
 */
export function useAnswer<Answer>(
  editor: DeckEditor,
  about: string | undefined,
  ask: (slideId: string, about: string) => Promise<Answer>,
): Answer | undefined {
  const slideId = useStore(editor.store, snapshot => snapshot.slideId)
  const settled = useSettled(editor.store, ({ deck }) => deck)
  const [answer, setAnswer] = useState<Answer>()
  const onAsk = useEffectEvent(ask)
  useEffect(() => {
    let isOutdated = false
    if (slideId !== undefined && about !== undefined) void onAsk(slideId, about).then(read => isOutdated || setAnswer(read))
    return () => {
      isOutdated = true
    }
  }, [slideId, about, settled])
  return answer
}
