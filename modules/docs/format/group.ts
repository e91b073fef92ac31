// One group of the Format panel, as its table tells it.

import type { ComponentType } from 'react'
import type { DocsKey } from '../strings'
import type { DocsDesk } from '../desk/desk'

export interface GroupProps {
  desk: DocsDesk
}

export interface FormatGroup {
  /** By which commands open it. */
  id: string
  /** Missing where the fields bring titles of their own. */
  title?: DocsKey
  /** Without it the group is always there. Asked again whenever the document or the selection changes. */
  isShown?: (desk: DocsDesk) => boolean
  /** How things stand, in a word or two, while the group is closed. */
  State?: ComponentType<GroupProps>
  /** Also while the document allows no changes. */
  isAlwaysUsable?: true
  /** Fields act at once, each with one step to undo. */
  Fields: ComponentType<GroupProps>
}
