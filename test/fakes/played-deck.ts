// A presentation's editor whose host is played by a test.

import type { DeckState } from '../../main/hosts/slides/channels'
import { DeckEditor } from '../../modules/slides/deck/deck-editor'

type SlidesApi = DeckEditor['api']

interface PlayedDeck {
  editor: DeckEditor
  api: SlidesApi
  /** As the host does after each change. */
  tell: (deck: DeckState) => void
}

/** `answers` are those that matter; slides are empty where nothing else is said. */
export function playDeck(deck: DeckState, answers: Partial<SlidesApi>): PlayedDeck {
  let tell: PlayedDeck['tell'] = () => undefined
  const played: Partial<SlidesApi> = {
    onFontsChanged: () => () => undefined,
    onDeckChanged: listener => {
      tell = listener
      return () => undefined
    },
    readSlides: async ids => ids.map(id => ({ id, version: 9, drawing: '{"nodes":[]}' })),
    ...answers,
  }
  const api = played as SlidesApi
  return { editor: new DeckEditor(api, deck), api, tell: now => tell(now) }
}
