// Find and replace over the cells.

import { useCallback, useEffect, useState } from 'react'
import { useStrings } from '../../../../page/strings'
import { FindBar as SharedFindBar, useStore, type FindQuery } from '../../../editor'
import { SHEETS_STRINGS } from '../../strings'
import type { Desk } from '../../desk/desk'
import { CellSearch } from './search'

/**
 * Shows the shared find bar over a `CellSearch` that lives as long as the bar, and colours the
 * matches on the grid meanwhile. Typed queries go to the search, whose new matches redraw both bar
 * and grid; next and previous move the selection. The selection is watched too, because
 * `search.found()` works out the current match's number from the active cell.
 */
export function FindBar({ desk, onClose }: { desk: Desk; onClose: () => void }) {
  const t = useStrings(SHEETS_STRINGS)
  const { editor, rules } = desk
  const [search] = useState(() => new CellSearch(editor, rules))
  const [inAllSheets, setInAllSheets] = useState(false)
  useStore(search, snapshot => snapshot.matches)
  useStore(editor, snapshot => snapshot.selection)

  useEffect(() => {
    const end = desk.place?.grid.add({
      looks: sheet => [
        {
          at: (row, column) =>
            search.isMatch(sheet.id, { row, column }) ? { style: { fillColor: FOUND, fontColor: '#17212c' } } : undefined,
        },
      ],
    })
    // The looks ask `isMatch` anew for each cell, so cells already drawn need this call to show
    // new matches.
    const endRedraw = search.subscribe(() => desk.place?.grid.invalidate())
    return () => {
      endRedraw()
      end?.()
      search.close()
    }
  }, [desk, search])

  // Whoever closes the bar and writes on means the cell that was found.
  const go = (step: 1 | -1): void => {
    // The step starts before the turn is taken. Its promise resolves once the match is selected,
    // or with the selection unchanged if nothing was found.
    const found = search.go(step)
    desk.turns.take(() => found)
  }
  return (
    <SharedFindBar
      initialText=""
      matches={search.found()}
      // At once: the Enter that asks for the first match may be on its way.
      onQuery={useCallback((query: FindQuery) => search.find({ ...query, inAllSheets }), [search, inAllSheets])}
      onNext={() => go(1)}
      onPrevious={() => go(-1)}
      onReplace={replacement => search.replace(replacement)}
      onReplaceAll={(replacement, task) => search.replaceAll(replacement, task)}
      onClose={onClose}
      options={[{ label: t('searchWorkbook'), isOn: inAllSheets, onChange: setInAllSheets }]}
    />
  )
}

const FOUND = '#ffe58a'
