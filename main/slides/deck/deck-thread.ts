// A deck as its host has it: in a thread of its own. Should that be held up for too long, or crash, the next one goes on with the deck
// as it was last.

import { errorCode, type ReadonlyBytes } from '../../../common'
import { KeptWorker, sharedBytes } from '../../files'
import type { SentSlide } from '../../hosts/slides/channels'
import type { PartChanges } from './changed-parts'
import type { DeckChange, DeckContent, KeptDeck } from './deck'
import type { DeckFile } from './deck-file'
import type { DeckJobs, DeckOwner, DeckStart } from './deck.worker'
import type { PagesOptions, SlidePages } from './slide-pages'

/** Drawings that take longer than a few seconds give up by themselves, but for those that measure no text. */
const PATIENCE_MS = 20_000

/** What waits for all slides of a deck. */
export interface PagesTask {
  readonly signal: AbortSignal
  readonly tell: (done: number, total: number) => void
}

/** A thread can be started before there is a deck for it, so that it is ready by then. */
export class DeckThread {
  /** Answers what the thread asks. */
  owner: Omit<DeckOwner, 'drewSlides'> | undefined
  readonly #worker: KeptWorker<DeckJobs>
  readonly #tasks = new Map<number, PagesTask>()
  #lastTask = 0
  #kept: (KeptDeck & { parts: Map<string, ValueOf<PartChanges>>; tooLarge: string[] }) | undefined

  constructor(fonts: DeckStart['fonts'], patienceMs = PATIENCE_MS) {
    this.#worker = new KeptWorker(import.meta.url, 'deck', {
      given: (): DeckStart => ({ fonts, deck: this.#kept }),
      patienceMs,
      answers: {
        changed: (change: DeckChange) => this.#changed(change),
        measureTexts: async (texts: never) => this.owner?.measureTexts(texts) ?? {},
        drawMetafiles: async (files: never) => this.owner?.drawMetafiles(files),
        drewSlides: (task: number, done: number, total: number) => {
          this.#tasks.get(task)?.signal.throwIfAborted()
          this.#tasks.get(task)?.tell(done, total)
        },
      },
    })
    // Fonts are found before the first deck is there.
    this.call('prepare').catch(() => undefined)
  }

  get call(): KeptWorker<DeckJobs>['call'] {
    return this.#worker.call
  }

  /** `id` begins the addresses of the deck's pictures. */
  async open(id: number, bytes: ReadonlyBytes): Promise<DeckContent> {
    const kept = { id, source: sharedBytes(bytes), parts: new Map(), state: 0, lastState: 0, version: 1, tooLarge: [] }
    this.#kept = kept
    return this.call('open', kept)
  }

  /** The file as it was opened. */
  get source(): ReadonlyBytes {
    return this.#kept!.source
  }

  /** Nothing when there is no such slide. */
  async draw(id: string, widthPx: number, known?: number): Promise<SentSlide | undefined> {
    try {
      return await this.call('draw', id, widthPx, known)
    } catch (error) {
      if (!isThreadEnd(error)) throw error
      this.#kept!.tooLarge.push(id)
      return this.call('draw', id, widthPx, known)
    }
  }

  /** For the printer. */
  async slidePages(options: PagesOptions, task: PagesTask): Promise<SlidePages> {
    const number = ++this.#lastTask
    this.#tasks.set(number, task)
    try {
      return await this.call('slidePages', options, number)
    } finally {
      this.#tasks.delete(number)
    }
  }

  /** The file of the deck as it stands now. */
  makeFile(): Promise<DeckFile> {
    return this.call('makeFile')
  }

  close(): void {
    this.#worker.close()
  }

  #changed(change: DeckChange): void {
    const { content, parts } = change
    const kept = this.#kept!
    for (const [path, part] of parts) kept.parts.set(path, part)
    kept.state = content.state
    kept.lastState = Math.max(kept.lastState, content.state)
    kept.version = Math.max(kept.version, ...content.slides.map(({ version }) => version))
    this.owner?.changed(change)
  }
}

type ValueOf<Table> = Table extends ReadonlyMap<string, infer Value> ? Value : never

/** Whether a call has cost the deck its thread. */
export function isThreadEnd(error: unknown): boolean {
  return ['timeout', 'too-large'].includes(errorCode(error) ?? '')
}
