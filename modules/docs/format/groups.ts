// What the Format panel holds, tab by tab and from top to bottom. Whatever can be adjusted has its row here.

import type { FormatTab } from '../view/view-state'
import { FontGroup } from './FontGroup'
import type { FormatGroup } from './group'
import { NumberingGroup, listHere } from './NumberingGroup'
import { PageGroup } from './PageGroup'
import { ParagraphGroup } from './ParagraphGroup'
import { StyleGroup, StyleList } from './StyleGroups'

export const FORMAT_GROUPS: Readonly<Record<FormatTab, readonly FormatGroup[]>> = {
  selection: [
    { id: 'font', title: 'font', Fields: FontGroup },
    { id: 'paragraph', title: 'paragraph', Fields: ParagraphGroup },
  ],
  styles: [
    { id: 'styles', Fields: StyleList },
    { id: 'style', Fields: StyleGroup },
    { id: 'numbering', title: 'numbering', isShown: ({ editor }) => listHere(editor) !== undefined, Fields: NumberingGroup },
  ],
  document: [{ id: 'page', title: 'page', isShown: ({ editor }) => editor.hasOnePage, Fields: PageGroup }],
}
