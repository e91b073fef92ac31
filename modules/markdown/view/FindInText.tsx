// Finding and replacing in the source, while the user wants to.

import { SearchQuery, findNext, findPrevious, replaceAll, replaceNext, setSearchQuery } from '@codemirror/search'
import type { Command } from '@codemirror/view'
import { useCallback, useEffect, useRef, useState } from 'react'
import { FindBar, useStore, type FindQuery, type FoundMatches } from '../../editor'
import { countMatches } from '../source/source-editor'
import type { Workbench } from '../workbench'

/** In a longer text matches are counted when the user rests, or every letter would have to wait for it. */
const QUICKLY_COUNTED = 300_000
const REST_MS = 250

export function FindInText({ workbench }: { workbench: Workbench }) {
  const finding = useStore(workbench.store, state => state.finding)
  return finding > 0 ? <OpenFindBar key={finding} workbench={workbench} /> : null
}

function OpenFindBar({ workbench }: { workbench: Workbench }) {
  const { view } = workbench
  const [matches, setMatches] = useState<FoundMatches>()
  const counting = useRef<ReturnType<typeof setTimeout>>(undefined)
  const query = useRef<FindQuery>({ text: '', matchCase: false, wholeWords: false })
  /** Searches for the query, and then does what the user wants with the matches. */
  const run = useCallback(
    (command?: Command, replace = '') => {
      const { text, matchCase, wholeWords } = query.current
      const search = new SearchQuery({ search: text, caseSensitive: matchCase, wholeWord: wholeWords, literal: true, replace })
      view.dispatch({ effects: setSearchQuery.of(search) })
      command?.(view)
      clearTimeout(counting.current)
      const count = (): void => setMatches(countMatches(view.state, search))
      if (view.state.doc.length < QUICKLY_COUNTED) count()
      else {
        setMatches(undefined)
        counting.current = setTimeout(count, REST_MS)
      }
    },
    [view],
  )
  useEffect(() => () => clearTimeout(counting.current), [])
  const onQuery = useCallback(
    (next: FindQuery) => {
      query.current = next
      run(findHere)
    },
    [run],
  )
  return (
    <FindBar
      initialText={selectedLine(workbench)}
      matches={matches}
      onQuery={onQuery}
      onNext={() => run(findNext)}
      onPrevious={() => run(findPrevious)}
      onReplace={replacement => run(replaceNext, replacement)}
      onReplaceAll={replacement => run(replaceAll, replacement)}
      onClose={() => {
        workbench.endFind()
        view.focus()
      }}
    />
  )
}

/** The first match from the cursor on: that which is selected, while the user goes on writing what to look for. */
const findHere: Command = view => {
  view.dispatch({ selection: { anchor: view.state.selection.main.from } })
  return findNext(view)
}

/** What is selected is what most want to look for. */
function selectedLine({ view }: Workbench): string {
  const { from, to } = view.state.selection.main
  return to - from < 200 ? view.state.sliceDoc(from, to).split('\n')[0]! : ''
}
