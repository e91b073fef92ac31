// One request of a search service: bounded in time and size, and nothing but a success counts.

import { fetchFromHost, readText } from '../../web'

const LONGEST_REPLY = 8 * 1024 * 1024

export async function fetchText(url: string, init: RequestInit, timeoutMs: number): Promise<string> {
  const signal = AbortSignal.timeout(timeoutMs)
  const response = await fetchFromHost(url, { ...init, signal })
  if (!response.ok) {
    await response.body?.cancel()
    throw new Error(`http ${response.status}`)
  }
  return readText(response.body, LONGEST_REPLY, signal)
}
