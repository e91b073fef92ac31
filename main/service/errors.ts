// How a request to the legal service can fail. What is none of these is the connection's own failure.

import { recordOf, textOf } from '../../common'

/** Nothing was sent. */
export class KestroNotSignedInError extends Error {
  override readonly name = 'KestroNotSignedInError'

  constructor() {
    super('not signed in')
  }
}

export class KestroTimeoutError extends Error {
  override readonly name = 'KestroTimeoutError'

  /** "download" means that the bytes of a file stopped coming. */
  constructor(readonly stage: 'response' | 'download') {
    super(`Kestro request timed out (${stage})`)
  }
}

/** The service answered with something else than a success. */
export class KestroHttpError extends Error {
  override readonly name = 'KestroHttpError'

  /** `code` is the service's own, such as "insufficient_scope"; `body` is what it said besides, if that was JSON. */
  constructor(
    readonly status: number,
    readonly code?: string,
    readonly body?: unknown,
  ) {
    super(`Kestro request failed: ${status}${code ? ` (${code})` : ''}`)
  }
}

/** The code that the body of a refusal names; parts of the service put it in different places. */
export function errorCodeOf(body: unknown): string | undefined {
  const { code, error } = recordOf(body)
  return textOf(code) || textOf(error) || textOf(recordOf(error).code) || undefined
}
