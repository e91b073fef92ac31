// A check takes minutes, and pages and the assistant want to know how it goes. Each subject is read by one loop, whoever watches it
// and whoever waits for its end.

import type { Page } from '../../../runtime/types'
import type { RegistryFailure, RegistryFailureCode, RegistryResult, RegistrySubject, RegistrySubjectUpdate } from '../records/registry'
import { KESTRO_REGISTRY } from './channels'

const POLL_MS = 4000
const LONGEST_PAUSE_MS = 30_000
/** In a row, until a waiter is told; pages that watch hear of each. */
const FAILURES_TOLERATED = 3

const TRANSIENT: readonly RegistryFailureCode[] = ['offline', 'busy', 'failed', 'source-unavailable']

interface Follow {
  uuid: string
  /** With the end of listening for the page's end. */
  watchers: Map<Page, () => void>
  waiters: Set<Waiter>
  isRunning: boolean
}

interface Waiter {
  page: Page
  failures: number
  last: RegistrySubject | undefined
  /** Nothing when the time is up. */
  answer(result: Followed | undefined): void
}

/** A failure comes with what was read before it. */
export type Followed = { ok: true; value: RegistrySubject } | (RegistryFailure & { last?: RegistrySubject })

export class SubjectFollows {
  #follows = new Map<string, Follow>()

  constructor(private readonly read: (uuid: string) => Promise<RegistryResult<RegistrySubject>>) {}

  /** The page is told of each reading until the checks have ended. */
  watch(uuid: string, page: Page): void {
    const follow = this.#followOf(uuid)
    if (!follow.watchers.has(page)) {
      follow.watchers.set(
        page,
        page.destroyed.listen(() => this.unwatch(uuid, page)),
      )
    }
    this.#start(follow)
  }

  unwatch(uuid: string, page: Page): void {
    const follow = this.#follows.get(uuid)
    if (!follow) return
    follow.watchers.get(page)?.()
    follow.watchers.delete(page)
    this.#forgetIdle(follow)
  }

  /**
   * Answers when the checks have ended or cannot be followed, and at the latest after `waitMs`, with the subject as it stands then. The
   * page hears of each reading meanwhile.
   */
  async whenChecked(uuid: string, page: Page, signal: AbortSignal, waitMs: number): Promise<Followed> {
    const follow = this.#followOf(uuid)
    const waiter: Waiter = { page, failures: 0, last: undefined, answer: () => undefined }
    const answered = new Promise<Followed | undefined>(resolve => (waiter.answer = resolve))
    const timer = setTimeout(() => waiter.answer(undefined), waitMs)
    const cancel = (): void => waiter.answer({ ok: false, code: 'failed', message: 'cancelled' })
    signal.addEventListener('abort', cancel)
    if (signal.aborted) cancel()
    follow.waiters.add(waiter)
    this.#start(follow)
    const result = await answered
    clearTimeout(timer)
    signal.removeEventListener('abort', cancel)
    follow.waiters.delete(waiter)
    this.#forgetIdle(follow)
    if (result) return result
    return waiter.last ? { ok: true, value: waiter.last } : this.read(uuid)
  }

  /** The subject was removed. */
  end(uuid: string): void {
    const follow = this.#follows.get(uuid)
    if (!follow) return
    this.#endFollow(follow, 'not-found')
    this.#forgetIdle(follow)
  }

  /** The account changes: what is being read for the old one reaches nobody. */
  endAll(): void {
    const follows = [...this.#follows.values()]
    this.#follows = new Map()
    for (const follow of follows) this.#endFollow(follow, 'signed-out')
  }

  #endFollow(follow: Follow, code: RegistryFailureCode): void {
    for (const endListening of follow.watchers.values()) endListening()
    follow.watchers.clear()
    answerAll(follow, { ok: false, code, message: null })
  }

  #followOf(uuid: string): Follow {
    const known = this.#follows.get(uuid)
    if (known) return known
    const follow = { uuid, watchers: new Map(), waiters: new Set<Waiter>(), isRunning: false }
    this.#follows.set(uuid, follow)
    return follow
  }

  #forgetIdle(follow: Follow): void {
    if (!follow.isRunning && !isWanted(follow) && this.#follows.get(follow.uuid) === follow) this.#follows.delete(follow.uuid)
  }

  #start(follow: Follow): void {
    if (!follow.isRunning) void this.#poll(follow)
  }

  async #poll(follow: Follow): Promise<void> {
    follow.isRunning = true
    try {
      let failures = 0
      while (isWanted(follow)) {
        const read = await this.read(follow.uuid)
        if (this.#follows.get(follow.uuid) !== follow) return
        const isOver = read.ok ? !read.value.checking : !isTransient(read)
        failures = read.ok ? 0 : failures + 1
        if (!read.ok && !isOver) answerTired(follow, read)
        tellPages(follow, read, isOver)
        if (isOver) return answerAll(follow, read)
        if (read.ok) for (const waiter of follow.waiters) Object.assign(waiter, { failures: 0, last: read.value })
        await pause(Math.min(POLL_MS * 2 ** failures, LONGEST_PAUSE_MS))
      }
    } finally {
      follow.isRunning = false
      this.#forgetIdle(follow)
    }
  }
}

export function isTransient({ code }: RegistryFailure): boolean {
  return TRANSIENT.includes(code)
}

function isWanted({ watchers, waiters }: Follow): boolean {
  return watchers.size > 0 || waiters.size > 0
}

function answerAll({ waiters }: Follow, result: Followed): void {
  for (const waiter of waiters) waiter.answer(result)
  waiters.clear()
}

function answerTired({ waiters }: Follow, failure: RegistryFailure): void {
  for (const waiter of waiters) {
    if (++waiter.failures < FAILURES_TOLERATED) continue
    waiters.delete(waiter)
    waiter.answer({ ...failure, ...(waiter.last && { last: waiter.last }) })
  }
}

function tellPages({ uuid, watchers, waiters }: Follow, read: RegistryResult<RegistrySubject>, isOver: boolean): void {
  const update: RegistrySubjectUpdate = read.ok
    ? { subjectUuid: uuid, subject: read.value, error: null, stopped: false }
    : { subjectUuid: uuid, subject: null, error: read.code, stopped: isOver }
  const pages = new Set([...watchers.keys(), ...[...waiters].map(({ page }) => page)])
  for (const page of pages) page.push(KESTRO_REGISTRY.events.update, update)
}

function pause(delayMs: number): Promise<void> {
  return new Promise(resolve => void setTimeout(resolve, delayMs))
}
