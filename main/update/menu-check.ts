// "Check for Updates…" in the Help menu: there always is an answer.

import { brandProductName, errorText, getUiLang } from '../../common'
import type { MessageOptions, Runtime } from '../../runtime/types'
import { tm } from '../shell'

export class MenuCheck {
  #isRunning = false

  constructor(
    private readonly runtime: Runtime,
    private readonly checkForUpdatesNow: () => Promise<boolean | undefined>,
  ) {}

  async run(): Promise<void> {
    if (this.#isRunning) return
    this.#isRunning = true
    try {
      const isAvailable = await this.checkForUpdatesNow()
      if (isAvailable === undefined) this.#tell('information', tm('ktUpdUnavailable'), tm('ktUpdUnavailableDetail'))
      if (isAvailable === false) this.#tell('information', tm('ktUpdLatest'))
    } catch (error) {
      console.warn('[updater] manual check failed:', errorText(error))
      this.#tell('warning', tm('ktUpdCheckFailed'), tm('ktUpdCheckFailedDetail'))
    } finally {
      this.#isRunning = false
    }
  }

  #tell(type: MessageOptions['type'], message: string, advice?: string): void {
    const version = tm('ktUpdVersion', { version: this.runtime.program.version })
    const detail = advice ? `${advice}\n\n${version}` : version
    void this.runtime.dialogs.message(undefined, { type, title: brandProductName(getUiLang()), message, detail })
  }
}
