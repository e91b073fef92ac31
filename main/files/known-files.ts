// What is known of files that are not being read: what the lists of the home screen show, and which are the same. A network drive may take
// seconds for each answer, and Node waits for four at once in the whole program: so few files are examined at a time, and whoever waited
// long enough goes by what is known.

import { stat } from 'node:fs/promises'
import { setTimeout as wait } from 'node:timers/promises'

const AT_ONCE = 2
const PATIENCE_MS = 1_000

export interface KnownFile {
  mtimeMs: number
  sizeBytes: number
  /** The same whatever name leads to the file. Some shares number none. */
  id?: string
}

/** A file that somebody waits for. */
interface Look {
  isBegun: boolean
  readonly done: Promise<void>
  end(): void
}

export class KnownFiles {
  /** Nothing for a file that is not there. */
  readonly #known = new Map<string, KnownFile | undefined>()
  readonly #looks = new Map<string, Look>()
  /** What is left of each list. They take turns, so that a short one does not wait for one with thousands of files. */
  readonly #lists: Iterator<string>[] = []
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
    const all = this.#examineAll(paths)
    const stopped = new AbortController()
    const isInTime = await Promise.race([all.then(() => true), wait(this.patienceMs, false, { signal: stopped.signal })])
    stopped.abort()
    const answered = paths.map(path => this.#known.get(path))
    // Who is told asks again: that must come to an end, however slow the drive is.
    if (!isInTime) void all.then(() => paths.some((path, at) => !isSame(this.#known.get(path), answered[at])) && this.lateAnswers())
    return paths.map((path, at) => (this.#isHidden(path) ? undefined : answered[at]))
  }

  /** Which of the others leads to the same file: a link, another spelling, a second name. */
  async findSame(path: string, others: readonly string[]): Promise<string | undefined> {
    if (others.includes(path)) return path
    await this.examine([path, ...others])
    // What was known before does not count: a file that is saved gets another number, and its old one may be a new file's.
    const idOf = (one: string): string | undefined => (this.#looks.has(one) ? undefined : this.#known.get(one)?.id)
    const id = idOf(path)
    return id === undefined ? undefined : others.find(other => idOf(other) === id)
  }

  /** Whoever asks while a file is being examined waits for the same answer. */
  async #examineAll(paths: readonly string[]): Promise<void> {
    const looks = paths.map(path => {
      const look = this.#looks.get(path) ?? newLook()
      this.#looks.set(path, look)
      return look.done
    })
    this.#lists.push(paths.values())
    while (this.#running < AT_ONCE && this.#lists.length > 0) void this.#work()
    await Promise.all(looks)
  }

  async #work(): Promise<void> {
    this.#running++
    for (let path = this.#next(); path !== undefined; path = this.#next()) {
      const look = this.#looks.get(path)!
      look.isBegun = true
      this.#known.set(path, await this.look(path))
      this.#looks.delete(path)
      look.end()
    }
    this.#running--
  }

  #next(): string | undefined {
    for (let list = this.#lists.shift(); list; list = this.#lists.shift()) {
      const { value: path, done } = list.next()
      if (done) continue
      this.#lists.push(list)
      if (this.#looks.get(path)?.isBegun === false) return path
    }
    return undefined
  }
}

function newLook(): Look {
  let end = (): void => undefined
  const done = new Promise<void>(resolve => (end = resolve))
  return { isBegun: false, done, end }
}

function isSame(one: KnownFile | undefined, other: KnownFile | undefined): boolean {
  return one?.mtimeMs === other?.mtimeMs && one?.sizeBytes === other?.sizeBytes
}

async function lookAtFile(path: string): Promise<KnownFile | undefined> {
  try {
    // Numbers of files may be too large for the usual kind.
    const { mtimeNs, size, dev, ino } = await stat(path, { bigint: true })
    return { mtimeMs: Number(mtimeNs) / 1e6, sizeBytes: Number(size), ...(ino > 0n && { id: `${dev} ${ino}` }) }
  } catch {
    return undefined
  }
}
