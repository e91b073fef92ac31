// The grid's place on the page, and what opens over it.

import { useEffect, useRef, useState } from 'react'
import { Menu } from '../../../page/ui'
import { AtCell } from '../features/AtCell'
import { CellListPopover } from '../features/cell-lists/CellListPopover'
import type { CellList } from '../features/cell-lists/cell-buttons'
import type { Hit } from '../grid/hits'
import type { Place } from '../model/steps'
import { CellMenu } from './CellMenu'
import { CellTip } from './CellTip'
import type { SheetsCommands } from './commands'
import type { Desk } from './desk'
import { EntryHelp } from './EntryHelp'
import { PasteWays } from './PasteWays'
import { openSurface } from './sheet-surface'
import './entry.css'

export function SheetCanvas({ desk, commands }: { desk: Desk; commands: SheetsCommands }) {
  const root = useRef<HTMLDivElement>(null)
  const field = useRef<HTMLDivElement>(null)
  const [menu, setMenu] = useState<{ anchor: Element; at: { x: number; y: number }; hit: Hit }>()

  const [hovered, setHovered] = useState<Place>()
  const [list, setList] = useState<CellList>()

  useEffect(
    () =>
      openSurface(desk, {
        root: root.current!,
        field: field.current!,
        hovered: setHovered,
        openList: setList,
        openMenu: ({ clientX, clientY }, hit) => setMenu({ anchor: root.current!, at: { x: clientX, y: clientY }, hit }),
      }),
    [desk],
  )

  return (
    <div ref={root} className="grid">
      <div className="entry">
        <div ref={field} className="entry-field" />
        <EntryHelp desk={desk} place="cell" />
      </div>
      {list && <CellListPopover desk={desk} list={list} onClose={() => setList(undefined)} />}
      {hovered && !menu && !list && <CellTip key={`${hovered.row},${hovered.column}`} desk={desk} place={hovered} />}
      <AtCell desk={desk} />
      <PasteWays desk={desk} />
      {menu && (
        <Menu anchor={menu.anchor} at={menu.at} onClose={() => setMenu(undefined)}>
          <CellMenu desk={desk} commands={commands} hit={menu.hit} />
        </Menu>
      )}
    </div>
  )
}
