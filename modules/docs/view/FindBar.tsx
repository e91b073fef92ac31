// Find and replace in the document.

import type { Command } from 'prosemirror-state'
import { useCallback, useEffect, useLayoutEffect } from 'react'
import { FindBar as SharedFindBar, useStore, type FindQuery } from '../../editor'
import type { DocsEditor } from '../editing/editor'
import { find, findNext, findState, replaceAllFound, replaceFound } from '../editing/find'

/** With its distance from the toolbar. */
const BAR_PX = 136

export function FindBar({ editor, onClose }: { editor: DocsEditor; onClose: () => void }) {
  const matches = useStore(editor, ({ state }) => {
    const { matches: found, current } = findState(state)
    return { total: found.length, current: current + 1 }
  })
  // Before the first search: a match under the bar would not be seen.
  useLayoutEffect(() => {
    editor.paged.sight.cover(BAR_PX)
    return () => editor.paged.sight.cover(0)
  }, [editor])
  const run = (command: Command): void => void editor.run(command)
  const onQuery = useCallback((query: FindQuery) => void editor.run(find(query)), [editor])
  useEffect(() => () => void editor.run(find(null)), [editor])
  return (
    <SharedFindBar
      initialText={selectedText(editor)}
      matches={matches}
      onQuery={onQuery}
      onNext={() => run(findNext(1))}
      onPrevious={() => run(findNext(-1))}
      onReplace={replacement => run(replaceFound(replacement))}
      onReplaceAll={replacement => run(replaceAllFound(replacement))}
      onClose={onClose}
    />
  )
}

/** A word or a line that is selected is what most want to look for. */
function selectedText({ view }: DocsEditor): string {
  const { from, to, $from, $to } = view.state.selection
  return $from.sameParent($to) ? view.state.doc.textBetween(from, Math.min(to, from + 200)) : ''
}
