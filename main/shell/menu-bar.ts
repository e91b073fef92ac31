// The menu bar of the window. It belongs to what is in front: the editor of a document, or the home screen.

import type { MenuItem, Runtime } from '../../runtime/types'

export class MenuBar {
  #turn = 0

  constructor(
    private readonly runtime: Runtime,
    private readonly build: () => readonly MenuItem[] | Promise<readonly MenuItem[]>,
  ) {}

  /** What changes together, such as the active tab and the recent files, makes one new menu. */
  changed(): void {
    const turn = ++this.#turn
    setImmediate(() => turn === this.#turn && void this.#show(turn))
  }

  async #show(turn: number): Promise<void> {
    try {
      const menu = await this.build()
      if (turn === this.#turn) this.runtime.menus.setApplicationMenu(menu)
    } catch (error) {
      console.error('[shell] the menu could not be built:', error)
    }
  }
}
