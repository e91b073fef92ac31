// The page of a new tab, whatever it edits.

import { getUiLang, type EditorModule } from '../../../common'
import { heardOn, type TableParts } from '../../../runtime/channel-table'
import type { PageOptions } from '../../../runtime/types'
import { ASSISTANT } from '../../ai/channels'
import { SERVICE_TOOLS } from '../../service/editors/channels'
import { CHAT } from '../../projects/channels'
import { PAGE, PRESSES } from '../../shell/channels'
import { ASSISTANT_FILES } from './assistant-files/channels'
import { DOCUMENT } from './channels'

/** On which every editor's page is heard: for itself, and for the assistant's panel beside the document. */
const SHARED_TABLES: readonly TableParts[] = [PAGE, PRESSES, DOCUMENT, ASSISTANT, ASSISTANT_FILES, CHAT, SERVICE_TOOLS]

/** `tables` hold what the page may ask beyond what all editors do, first of all of its own host. */
export function editorTab(kind: EditorModule, ...tables: readonly TableParts[]): PageOptions {
  const answeredAhead = [PAGE.requests.getLanguage, PAGE.requests.getTheme]
  return { ...editorPage(kind, ...tables), opensDocument: true, answeredAhead }
}

/** For a window of its own. */
export function editorPage(kind: EditorModule, ...tables: readonly TableParts[]): PageOptions {
  return {
    kind,
    folder: `pages/${kind}`,
    file: `${getUiLang()}.html`,
    bridge: `bridge/${kind}.js`,
    ...heardOn([...tables, ...SHARED_TABLES]),
    // For shows.
    ...(kind === 'slides' && { fillsScreen: true }),
  }
}
