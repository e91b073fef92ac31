// Finds words in all slides, opens their text where they stand, and replaces them.

import { useCallback, useState } from 'react'
import { FindBar as SharedFindBar } from '../../shared'
import type { SlidesDesk } from './desk'
import { DeckSearch } from './deck-search'

export function FindBar({ desk, onClose }: { desk: SlidesDesk; onClose: () => void }) {
  const [search] = useState(() => new DeckSearch(desk))
  const [found, setFound] = useState<{ current: number; total: number }>()
  const run = (act: Promise<unknown>): void => void act.then(() => setFound(search.found))
  return (
    <SharedFindBar
      initialText=""
      matches={found}
      onQuery={useCallback(
        next => {
          void search.find(next).then(() => setFound(search.found))
        },
        [search],
      )}
      onNext={() => run(search.go(1))}
      onPrevious={() => run(search.go(-1))}
      onReplace={replacement => run(search.replace(replacement))}
      onReplaceAll={replacement => run(search.replaceAll(replacement))}
      onClose={onClose}
    />
  )
}
