// The button at the cells that were just pasted, with the other ways in which they could be.

import { ClipboardPaste } from 'lucide-react'
import { useEffect, useRef } from 'react'
import { useStrings } from '../../../page/strings'
import { IconButton, MenuButton, MenuChoice } from '../../../page/ui'
import { useStore } from '../../editor'
import { PASTE_WAYS, type PasteWhat } from '../editing/clipboard'
import type { CellArea } from '../../../main/xlsx/contract'
import type { Layout } from '../grid/layout'
import { SHEETS_STRINGS, type SheetsKey } from '../strings'
import { pasteAgain } from './clipboard-events'
import type { Desk } from '../desk/desk'

/**
 * Shows a button beside the cells that were pasted last, from which the same paste can be done
 * again in another way. It is drawn only while the paste belongs to the shown sheet and no entry
 * is open. An effect then writes its position straight to the element, once at the start and again
 * whenever the grid reports a layout, so scrolling needs no new drawing.
 */
const WORDS: Record<PasteWhat, SheetsKey> = {
  all: 'paste',
  values: 'pasteValues',
  formulas: 'pasteFormulas',
  formats: 'pasteFormats',
  transposed: 'pasteTransposed',
}

export function PasteWays({ desk }: { desk: Desk }) {
  const t = useStrings(SHEETS_STRINGS)
  const pasted = useStore(desk.clipboard, snapshot => snapshot.pasted)
  const isTyping = useStore(desk.entry, ({ isOpen }) => isOpen)
  const sheetId = useStore(desk.editor, snapshot => snapshot.sheetId)
  const root = useRef<HTMLDivElement>(null)
  // Without a paste the left side is undefined and differs from the sheet's id, so pasted.area is
  // read only when there is a paste.
  const area = isTyping || pasted?.sheetId !== sheetId ? undefined : pasted.area
  useEffect(() => {
    const { grid } = desk.place ?? {}
    if (!area || !grid) return
    // The div is drawn whenever area is set, and effects run after drawing, so the ref is filled
    // here.
    place(root.current!, grid.layout, area)
    // React runs what add returns as the cleanup, before the effect starts again for another area.
    return grid.add({ placed: layout => place(root.current!, layout, area) })
  }, [desk, area])
  if (!pasted || !area) return null
  return (
    <div ref={root} className="paste-ways">
      <MenuButton label={t('pasteWays')} button={<IconButton size="small" icon={<ClipboardPaste />} label={t('pasteWays')} />}>
        <MenuChoice
          value={pasted.what}
          options={PASTE_WAYS.map(value => ({ value, label: t(WORDS[value]) }))}
          onPick={what => {
            pasteAgain(desk, what)
            desk.entry.focus()
          }}
        />
      </MenuButton>
    </div>
  )
}

/** Below the last cell; out of sight with it. */
function place(element: HTMLElement, layout: Layout, { endRow, endColumn }: CellArea): void {
  // Only the corner at the end counts: for rows 2 to 5 and columns 1 to 3 this is the box of row
  // 5, column 3.
  const { x, y, width, height } = layout.boxOf({ startRow: endRow, endRow, startColumn: endColumn, endColumn })
  // The middle of the cell decides, so a cell of which just an edge shows has no button.
  const isSeen = layout.paneAt(x + width / 2, y + height / 2) !== undefined
  element.hidden = !isSeen
  // A box at 100, 40 that is 80 wide and 20 high puts the button at 184px 64px.
  element.style.translate = `${x + width + 4}px ${y + height + 4}px`
}
