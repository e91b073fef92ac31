// What the Format panel holds, tab by tab and from top to bottom. Whatever can be adjusted has its row here.

import type { FormatTab } from '../view/view-state'
import { BackgroundGroup, BackgroundState } from './BackgroundGroup'
import { FontGroup } from './FontGroup'
import type { FormatGroup } from './group'
import { HeaderGroup, HeaderState } from './HeaderGroup'
import { NumberingGroup, listHere } from './NumberingGroup'
import { PageGroup, PageState } from './PageGroup'
import { ParagraphGroup } from './ParagraphGroup'
import { ProtectionGroup, ProtectionState } from './ProtectionGroup'
import { SendingGroup, SendingState } from './SendingGroup'
import { StyleGroup, StyleList } from './StyleGroups'
import { ThemeGroup, ThemeState } from './ThemeGroup'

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
  document: [
    { id: 'page', title: 'page', State: PageState, Fields: PageGroup },
    { id: 'headers', title: 'headerAndFooter', State: HeaderState, Fields: HeaderGroup },
    { id: 'background', title: 'background', State: BackgroundState, Fields: BackgroundGroup },
    { id: 'theme', title: 'fontsAndColours', State: ThemeState, Fields: ThemeGroup },
    { id: 'protection', title: 'protection', isAlwaysUsable: true, State: ProtectionState, Fields: ProtectionGroup },
    { id: 'sending', title: 'beforeSending', isAlwaysUsable: true, State: SendingState, Fields: SendingGroup },
  ],
}
