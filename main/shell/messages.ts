// Short boxes with a warning or an error, over the shell's window when there is one. Nobody waits for them.

import type { AppWindow, MessageOptions, Runtime } from '../../runtime/types'
import { failureText } from './failure-text'

export class Messages {
  #isErrorShown = false

  constructor(
    private readonly runtime: Runtime,
    private readonly window: () => AppWindow | undefined,
  ) {}

  showAppWarning(message: string, detail?: string): void {
    this.window()?.reveal()
    void this.#show({ type: 'warning', message, ...(detail && { detail }) })
  }

  /** Errors that follow from one another show one box. */
  showErrorDialog(message: string, error: unknown): void {
    if (this.#isErrorShown) return
    this.#isErrorShown = true
    console.error('[shell]', message, error)
    void this.#show({ type: 'error', message, detail: failureText(error) }).finally(() => (this.#isErrorShown = false))
  }

  async #show(options: MessageOptions): Promise<void> {
    try {
      await this.runtime.dialogs.message(this.window(), options)
    } catch (error) {
      console.error('[shell] could not show:', options.message, options.detail ?? '', error)
    }
  }
}
