// Ends a request that has fallen silent.

import { AiTimeoutError } from './failures'

/** Until the headers of a streamed reply. */
const AI_CONNECT_TIMEOUT_MS = 60_000
/** Between two pieces of a reply. */
const AI_IDLE_TIMEOUT_MS = 180_000
/** Until the headers of a whole reply, which the model writes first. */
export const AI_CHAT_RESPONSE_TIMEOUT_MS = 180_000

export interface StreamWatchdog {
  /** Aborted by silence, or together with the caller's. */
  readonly signal: AbortSignal
  /** Something came. */
  touch(): void
  /** Does not count the time that somebody else takes. */
  waitFor(work: Promise<void> | undefined): Promise<void>
  /** Runs the request; whatever its outcome, nothing of the watchdog is left afterwards. */
  guard<Result>(run: () => Promise<Result>): Promise<Result>
}

export function createStreamWatchdog(
  callerSignal?: AbortSignal,
  connectMs = AI_CONNECT_TIMEOUT_MS,
  idleMs = AI_IDLE_TIMEOUT_MS,
): StreamWatchdog {
  const controller = new AbortController()
  let expiredMs: number | undefined
  let isTouched = false
  const startTimer = (ms: number) =>
    setTimeout(() => {
      expiredMs = ms
      controller.abort()
    }, ms)
  let timer = startTimer(connectMs)

  const follow = () => controller.abort(callerSignal?.reason)
  if (callerSignal?.aborted) follow()
  else callerSignal?.addEventListener('abort', follow)

  return {
    signal: controller.signal,
    touch() {
      // A stream touches thousands of times: the timer is made once.
      if (isTouched) return void timer.refresh()
      isTouched = true
      clearTimeout(timer)
      timer = startTimer(idleMs)
    },
    async waitFor(work) {
      if (!work) return
      clearTimeout(timer)
      await work
      timer = startTimer(idleMs)
    },
    async guard(run) {
      try {
        return await run()
      } catch (error) {
        throw expiredMs === undefined ? error : new AiTimeoutError(expiredMs)
      } finally {
        clearTimeout(timer)
        callerSignal?.removeEventListener('abort', follow)
      }
    },
  }
}
