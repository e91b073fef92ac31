// The grid's place on the page, and what opens over it.

import { useEffect, useRef, useState } from 'react'
import { useStrings } from '../../../page/strings'
import { Menu } from '../../../page/ui'
import { useStore } from '../../shared'
import type { Hit } from '../grid/hits'
import { SHEETS_STRINGS } from '../strings'
import { CellMenu } from './CellMenu'
import type { SheetsCommands } from './commands'
import type { Desk } from './desk'
import { openSurface } from './sheet-surface'
import './entry.css'

export function SheetCanvas({ desk, commands }: { desk: Desk; commands: SheetsCommands }) {
  const t = useStrings(SHEETS_STRINGS)
  const root = useRef<HTMLDivElement>(null)
  const field = useRef<HTMLDivElement>(null)
  const [menu, setMenu] = useState<{ anchor: Element; at: { x: number; y: number }; hit: Hit }>()
  const fault = useStore(desk.entry, ({ fault: found }) => found?.fault)

  useEffect(
    () =>
      openSurface(desk, {
        root: root.current!,
        field: field.current!,
        openMenu: ({ clientX, clientY }, hit) => setMenu({ anchor: root.current!, at: { x: clientX, y: clientY }, hit }),
      }),
    [desk],
  )

  return (
    <div ref={root} className="grid">
      <div ref={field} className="entry" />
      {fault && (
        <p className="entry-fault" role="alert">
          {t(`fault-${fault}`)}
        </p>
      )}
      {menu && (
        <Menu anchor={menu.anchor} at={menu.at} onClose={() => setMenu(undefined)}>
          <CellMenu desk={desk} commands={commands} hit={menu.hit} />
        </Menu>
      )}
    </div>
  )
}
