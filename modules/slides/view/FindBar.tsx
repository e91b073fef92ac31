// Finds words in all slides, opens their text where they stand, and replaces them.

import { useCallback, useEffect, useState } from 'react'
import { FindBar as SharedFindBar, type FindQuery } from '../../editor'
import { selectedText } from '../text/edited-text'
import type { SlidesDesk } from '../desk/desk'
import { DeckSearch } from './deck-search'

export function FindBar({ desk, onClose }: { desk: SlidesDesk; onClose: () => void }) {
  // Made once by the lazy initializer and kept for as long as the bar is open, as it holds the
  // state of the search between the calls below.
  const [search] = useState(() => new DeckSearch(desk))
  const [found, setFound] = useState<{ current: number; total: number }>()
  // Leaves the search when the bar goes away, however it was closed.
  useEffect(() => () => search.leave(), [search])
  // Shows the count only after the act is done, and reads it from the search at that moment. It
  // must stay the same function between renders, since onQuery depends on it.
  const run = useCallback((act: Promise<unknown>): void => void act.then(() => setFound(search.found)), [search])
  return (
    <SharedFindBar
      initialText={selectedWords(desk)}
      matches={found}
      onQuery={useCallback(
        (query: FindQuery) => {
          // The count of the former query must not stand beside the new words while the search
          // runs.
          setFound(undefined)
          run(search.begin(query))
        },
        [run, search],
      )}
      onNext={() => run(search.go(1))}
      onPrevious={() => run(search.go(-1))}
      onReplace={replacement => run(search.replace(replacement))}
      onReplaceAll={async (replacement, task) => {
        // Awaited here and not handed to run, because the shared bar needs the number of
        // replacements back.
        const count = await search.replaceAll(replacement, task)
        setFound(search.found)
        return count
      }}
      onClose={onClose}
    />
  )
}

function selectedWords({ text: { text } }: SlidesDesk): string {
  // A selection over several lines is not taken as the words to look for: "one" fills the field,
  // "one" and "two" on two lines leave it empty.
  const words = text ? selectedText(text.paragraphs, text.range) : ''
  return words.includes('\n') ? '' : words
}
