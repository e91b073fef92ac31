// What the lists of the home screen show of their files. A network drive may take seconds for each answer, and Node waits for four
// at once in the whole program: so few files are examined at a time, and a list that waited long enough goes by what is known.

import { stat } from 'node:fs/promises'
import { setTimeout as wait } from 'node:timers/promises'

const AT_ONCE = 2
const PATIENCE_MS = 1_000

export interface KnownFile {
  mtimeMs: number
  sizeBytes: number
}

export class KnownFiles {
  /** Nothing for a file that is not there. */
  readonly #known = new Map<string, KnownFile | undefined>()
  readonly #examined = new Map<string, Promise<void>>()
  readonly #waiting: (() => void)[] = []
  #running = 0
  #isHidden: (path: string) => boolean = () => false

  constructor(
    /** A list went by old answers, or without files that were never examined, and the new answers are there now. */
    private readonly lateAnswers: () => void = () => undefined,
    private readonly look: (path: string) => Promise<KnownFile | undefined> = lookAtFile,
    private readonly patienceMs = PATIENCE_MS,
  ) {}

  /** These are shown to nobody: they belong to another account than the one that is signed in. */
  hide(isHidden: (path: string) => boolean): void {
    this.#isHidden = isHidden
  }

  isHidden(path: string): boolean {
    return this.#isHidden(path)
  }

  /** In the order of the paths; nothing for one that is hidden. */
  async examine(paths: readonly string[]): Promise<(KnownFile | undefined)[]> {
    const all = Promise.all(paths.map(path => this.#examine(path)))
    const stopped = new AbortController()
    const isInTime = await Promise.race([all.then(() => true), wait(this.patienceMs, false, { signal: stopped.signal })])
    stopped.abort()
    if (!isInTime) void all.then(() => this.lateAnswers())
    return paths.map(path => (this.#isHidden(path) ? undefined : this.#known.get(path)))
  }

  /** Whoever asks while a file is being examined waits for the same answer. */
  #examine(path: string): Promise<void> {
    const running = this.#examined.get(path)
    if (running) return running
    const examined = this.#inTurn(async () => {
      this.#known.set(path, await this.look(path))
    }).finally(() => this.#examined.delete(path))
    this.#examined.set(path, examined)
    return examined
  }

  async #inTurn(task: () => Promise<void>): Promise<void> {
    if (this.#running === AT_ONCE) await new Promise<void>(resolve => this.#waiting.push(resolve))
    else this.#running++
    try {
      await task()
    } finally {
      const next = this.#waiting.shift()
      if (next) next()
      else this.#running--
    }
  }
}

async function lookAtFile(path: string): Promise<KnownFile | undefined> {
  try {
    const { mtimeMs, size } = await stat(path)
    return { mtimeMs, sizeBytes: size }
  } catch {
    return undefined
  }
}
