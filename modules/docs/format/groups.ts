// What the Format panel holds, tab by tab and from top to bottom. Whatever can be adjusted has its row here.

import type { FormatTab } from '../view/view-state'
import type { FormatGroup } from './group'
import { PageGroup } from './PageGroup'
import { ParagraphGroup } from './ParagraphGroup'

export const FORMAT_GROUPS: Readonly<Record<FormatTab, readonly FormatGroup[]>> = {
  selection: [{ id: 'paragraph', title: 'paragraph', Fields: ParagraphGroup }],
  styles: [],
  document: [{ id: 'page', title: 'page', isShown: ({ editor }) => editor.hasOnePage, Fields: PageGroup }],
}
