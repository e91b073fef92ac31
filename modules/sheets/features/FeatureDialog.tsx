// Dialogs that ask what a new thing on the sheet should be.

import type { ComponentType } from 'react'
import type { Desk } from '../desk/desk'
import type { DialogName } from '../desk/view-state'
import { ShapeDialog } from './drawings/ShapeDialog'
import { LinkDialog } from './links/LinkDialog'
import { SparklinesDialog } from './sparklines/SparklinesDialog'
import { TableDialog } from './tables/TableDialog'

/**
 * `Partial`, because `DialogName` may have names that are shown elsewhere. A new dialog needs an
 * entry here and has to take `desk` and `onClose`.
 */
const DIALOGS: Partial<Record<DialogName, ComponentType<{ desk: Desk; onClose: () => void }>>> = {
  table: TableDialog,
  sparklines: SparklinesDialog,
  link: LinkDialog,
  shape: ShapeDialog,
}

export function FeatureDialog({ desk, name, onClose }: { desk: Desk; name: DialogName; onClose: () => void }) {
  // A name without an entry gives undefined, and then nothing is rendered.
  const Content = DIALOGS[name]
  return Content && <Content desk={desk} onClose={onClose} />
}
