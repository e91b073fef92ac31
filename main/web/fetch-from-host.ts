// Requests that carry a key, a sign-in or the user's words.

import { CodedError } from '../../common'
import { proxyInstalled } from './proxy'

export class RedirectedError extends CodedError<'redirected'> {}

const MAX_REDIRECTS = 5

/** Only the host that was asked answers: a redirect to another one fails, and nothing is sent there. */
export async function fetchFromHost(url: string, init: RequestInit = {}): Promise<Response> {
  await proxyInstalled()
  let asked = new URL(url)
  for (let hop = 0; hop <= MAX_REDIRECTS; hop++) {
    const response = await fetch(asked, { ...init, redirect: 'manual' })
    const target = redirectOf(response, asked, init.method)
    if (!target) return response
    await response.body?.cancel()
    const isSecured = asked.protocol === 'http:' && target.protocol === 'https:' && target.hostname === asked.hostname
    if (target.origin !== asked.origin && !isSecured) {
      throw new RedirectedError('redirected', `${asked.host} sends requests on to ${target.host}`)
    }
    asked = target
  }
  throw new RedirectedError('redirected', `${asked.host} sends requests on without an end`)
}

/** By the other codes a request with a body would lose it on the way: then the redirect itself is the answer. */
function redirectOf({ status, headers }: Response, from: URL, method = 'GET'): URL | undefined {
  const isFollowed = method === 'GET' ? [301, 302, 303, 307, 308].includes(status) : [307, 308].includes(status)
  const location = headers.get('location')
  return isFollowed && location && URL.canParse(location, from) ? new URL(location, from) : undefined
}
