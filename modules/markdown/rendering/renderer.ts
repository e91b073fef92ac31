// The page's end of its renderer. Some texts are made to keep a renderer busy for ever: then it is ended, and the page is told.

import type { ChangeSet, Text } from '@codemirror/state'
import type { RendererAnswer, RendererRequest } from './messages'
import type { BlockChange } from './rendered-document'

export interface RendererEvents {
  changed(change: BlockChange, words: number): void
  /** All blocks are to be forgotten; those of the whole text follow. */
  restarted(): void
  /** True when the renderer has been ended; false when it has shown the text again. */
  stuck(isStuck: boolean): void
}

const PATIENCE_MS = 15_000
/** After the last key in a text that was too much before. */
const RETRY_MS = 3_000

export class Renderer {
  #worker?: Worker
  #waiting = 0
  #isWhole = false
  #done: (() => void)[] = []
  #timer?: ReturnType<typeof setTimeout>

  readonly #events: RendererEvents

  constructor(events: RendererEvents) {
    this.#events = events
  }

  open(text: Text): void {
    this.close()
    this.#events.restarted()
    this.#worker = new Worker(new URL('./render.worker.ts', import.meta.url), { type: 'module' })
    this.#worker.onmessage = ({ data }: MessageEvent<RendererAnswer>) => this.#hear(data)
    this.#worker.onerror = event => {
      event.preventDefault()
      this.#giveUp()
    }
    this.#ask({ kind: 'open', text: text.toString() })
  }

  change(changes: ChangeSet, text: Text): void {
    if (this.#worker) return this.#ask({ kind: 'change', changes: changes.toJSON() })
    clearTimeout(this.#timer)
    this.#timer = setTimeout(() => this.open(text), RETRY_MS)
  }

  /** Resolves when the whole text has been shown as it is now, or when that is given up. */
  async settled(): Promise<void> {
    if (this.#worker && !(this.#isWhole && this.#waiting === 0)) await new Promise<void>(resolve => this.#done.push(resolve))
  }

  close(): void {
    this.#tellDone()
    clearTimeout(this.#timer)
    this.#worker?.terminate()
    this.#worker = undefined
    this.#waiting = 0
    this.#isWhole = false
  }

  #ask(request: RendererRequest): void {
    this.#worker!.postMessage(request)
    if (this.#waiting++ === 0) this.#watch()
  }

  #hear({ change, words, isWhole, isLate }: RendererAnswer): void {
    if (!isLate) this.#waiting--
    this.#isWhole = isWhole
    this.#watch()
    this.#events.stuck(false)
    this.#events.changed(change, words)
    if (isWhole && this.#waiting === 0) this.#tellDone()
  }

  #tellDone(): void {
    for (const tell of this.#done.splice(0)) tell()
  }

  #watch(): void {
    clearTimeout(this.#timer)
    if (this.#waiting > 0 || !this.#isWhole) this.#timer = setTimeout(() => this.#giveUp(), PATIENCE_MS)
  }

  #giveUp(): void {
    this.close()
    this.#events.stuck(true)
  }
}
