// What must be read or calculated before it can be painted. The old answer is shown until the new one is there.

import type { SheetsEditor } from '../editor/sheets-editor'
import type { Workbook } from '../model/workbook'

interface Answer {
  value: unknown
  /** For which it is right. */
  workbook: Workbook | undefined
}

export class Asked {
  readonly #editor: SheetsEditor
  readonly #arrived: () => void
  readonly #answers = new Map<string, Answer>()
  #wanted: (() => void)[] = []
  #asked = 0

  constructor(editor: SheetsEditor, arrived: () => void) {
    this.#editor = editor
    this.#arrived = arrived
  }

  /** Something that was asked for is still to come. */
  get isWaiting(): boolean {
    return this.#wanted.length + this.#asked > 0
  }

  /** Undefined until there is an answer. The key tells everything but the workbook that it depends on. */
  answer<T>(key: string, ask: () => Promise<T>): T | undefined {
    const { workbook } = this.#editor.book
    const known = this.#answers.get(key) ?? { value: undefined, workbook: undefined }
    if (known.workbook !== workbook) {
      known.workbook = workbook
      this.#answers.set(key, known)
      this.#wanted.push(() => {
        this.#asked++
        void ask().then(value => {
          this.#asked--
          if (known.value === value) return
          known.value = value
          this.#arrived()
        })
      })
    }
    return known.value as T | undefined
  }

  /** Asks for what was missing while the cells were drawn. */
  request(): void {
    for (const ask of this.#wanted.splice(0)) ask()
  }
}
