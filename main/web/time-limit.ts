/**
 * For work that others may end as well. Node forgets `AbortSignal.timeout` where nobody but `AbortSignal.any` knows of it, and the work then
 * waits for ever: this limit is held by its timer.
 */
export function timeLimit(ms: number, ...others: readonly (AbortSignal | undefined)[]): AbortSignal {
  const limit = new AbortController()
  setTimeout(() => limit.abort(new DOMException('It took too long.', 'TimeoutError')), ms).unref()
  return AbortSignal.any([limit.signal, ...others.filter(signal => signal !== undefined)])
}
