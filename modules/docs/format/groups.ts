// What the Format panel holds, tab by tab and from top to bottom. Whatever can be adjusted has its row here.

import { SourcesGroup, SourcesState } from './SourcesGroup'
import type { DocsDesk } from '../desk/desk'
import type { FormatTab } from '../desk/view-state'
import { BackgroundGroup, BackgroundState } from './BackgroundGroup'
import { FontGroup } from './FontGroup'
import type { FormatGroup } from './group'
import { HeaderGroup, HeaderState } from './HeaderGroup'
import { LinesGroup } from './LinesGroup'
import { NumberingGroup, listHere } from './NumberingGroup'
import { PageGroup, PageState } from './PageGroup'
import { ParagraphGroup } from './ParagraphGroup'
import { PictureGroup, isAtDrawing } from './PictureGroup'
import { ProtectionGroup, ProtectionState } from './ProtectionGroup'
import { SendingGroup, SendingState } from './SendingGroup'
import { StyleGroup, StyleList } from './StyleGroups'
import { CellsGroup, TableGroup, isAtTable } from './TableGroups'
import { TabsGroup } from './TabsGroup'
import { ThemeGroup, ThemeState } from './ThemeGroup'

function isAtText({ editor }: DocsDesk): boolean {
  return !isAtDrawing(editor)
}

export const FORMAT_GROUPS: Readonly<Record<FormatTab, readonly FormatGroup[]>> = {
  selection: [
    { id: 'drawing', title: 'pictureOrBox', isShown: ({ editor }) => isAtDrawing(editor), Fields: PictureGroup },
    { id: 'table', title: 'table', isShown: ({ editor }) => isAtTable(editor), Fields: TableGroup },
    { id: 'cells', title: 'cells', isShown: ({ editor }) => isAtTable(editor), Fields: CellsGroup },
    { id: 'font', title: 'font', isShown: isAtText, Fields: FontGroup },
    { id: 'paragraph', title: 'paragraph', isShown: isAtText, Fields: ParagraphGroup },
    { id: 'lines', title: 'bordersAndShading', isShown: isAtText, Fields: LinesGroup },
    { id: 'tabs', title: 'tabStops', isShown: isAtText, Fields: TabsGroup },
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
    { id: 'sources', title: 'sources', State: SourcesState, Fields: SourcesGroup },
    { id: 'protection', title: 'protection', isAlwaysUsable: true, State: ProtectionState, Fields: ProtectionGroup },
    { id: 'sending', title: 'beforeSending', isAlwaysUsable: true, State: SendingState, Fields: SendingGroup },
  ],
}
