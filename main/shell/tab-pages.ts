// The pages of open documents load again when their user wants it, or when they have failed.

import { getUiLang } from '../../common'
import type { Runtime } from '../../runtime/types'
import { watchForFailures, type PageWatch } from './page-failures'
import type { EditorTab } from './tabs'
import { runtimeTexts, tm } from './texts'

export class TabPages {
  readonly #watches = new WeakMap<EditorTab, PageWatch>()

  constructor(private readonly runtime: Runtime) {}

  watch(tab: EditorTab, shown: { isInSight: () => boolean; close: () => void }): void {
    this.#watches.set(tab, watchForFailures(this.runtime, { page: tab.view, name: () => tab.title, ...shown }))
  }

  /** The user is asked what is to become of a page that hangs only when he sees it. */
  cameIntoSight(tab: EditorTab): void {
    void this.#watches.get(tab)?.ask()
  }

  /** Asks first when something would be lost. In a new process when it is forced. */
  async reload(tab: EditorTab, isForced: boolean): Promise<void> {
    if ((await tab.host.isUnsaved(tab.view)) && !(await this.#mayReload(tab))) return
    await (isForced ? this.#watches.get(tab)!.restart() : tab.view.reload())
  }

  async #mayReload(tab: EditorTab): Promise<boolean> {
    const buttons = [tm('btnLoadAgain'), runtimeTexts(getUiLang()).cancel]
    const question = {
      type: 'warning',
      message: tab.title,
      detail: tm('pageReloadDetail'),
      buttons,
      defaultButton: 1,
      cancelButton: 1,
    } as const
    return (await this.runtime.dialogs.message(tab.view.window, question)) === 0
  }
}
