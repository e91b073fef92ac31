// Requests to the main process. One that breaks counts as one that failed, so that whoever waits for it goes on.

interface Broken {
  code: 'failed'
  message: null
  limits?: undefined
}

/** For requests that answer `ok` with a value or a code. */
export function answerOf<Answer>(request: Promise<Answer>): Promise<Answer | ({ ok: false } & Broken)> {
  return answerOr(request, { ok: false, code: 'failed', message: null })
}

/** For requests that answer with a status, "error" among others. */
export function outcomeOf<Outcome>(request: Promise<Outcome>): Promise<Outcome | ({ status: 'error' } & Broken)> {
  return answerOr(request, { status: 'error', code: 'failed', message: null })
}

export async function answerOr<Answer, Other>(request: Promise<Answer>, other: Other): Promise<Answer | Other> {
  try {
    return await request
  } catch (error) {
    console.error('A request to the main process broke.', error)
    return other
  }
}
