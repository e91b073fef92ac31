// The host of an editor that has no functions yet: its page shows the document's name, and nothing can be lost by closing it.

import { basename } from 'node:path'
import type { EditorModule } from '../../common'
import type { Page } from '../../runtime/types'
import { DROP_OPEN_CHANNEL, PAGE_CHANNELS, PLAIN_CHANNELS, TABS_CHANNELS, type PlainRequests } from './channels'
import type { EditorHost, EditorShell } from './editor-host'
import { tm } from './texts'

const CHANNELS = [
  PLAIN_CHANNELS.getDocument,
  PAGE_CHANNELS.getLanguage,
  PAGE_CHANNELS.getTheme,
  TABS_CHANNELS.chromePressed,
  DROP_OPEN_CHANNEL,
]

/** Shared by the hosts of all such editors, which answer the same request. */
const names = new WeakMap<Page, string>()

export function createPlainHost(kind: EditorModule, shell: EditorShell): EditorHost {
  shell.runtime.channels.answer<PlainRequests>({
    [PLAIN_CHANNELS.getDocument]: page => ({ name: names.get(page) ?? '' }),
  })
  return {
    kind,
    openView(window, { path = '' }) {
      const view = window.addView({ kind, folder: `pages/${kind}`, bridge: `bridge/${kind}.js`, channels: CHANNELS })
      names.set(view, basename(path))
      return view
    },
    isUnsaved: () => false,
    askBeforeClose: async () => true,
    fileRenamed(view, _, newPath) {
      names.set(view, basename(newPath))
      view.push(PLAIN_CHANNELS.documentRenamed, { name: basename(newPath) })
    },
    menu: () => {
      const { open, backToHome, closeTab, edit, view, window } = shell.menuItems
      return [{ label: tm('menuFile'), items: [open(), {}, backToHome(), {}, closeTab()] }, edit(), view({ canReload: true }), window()]
    },
  }
}
