// One request of a search service: bounded in time and size, and nothing but a success counts.

import { readText } from '../transport'

const LONGEST_REPLY = 8 * 1024 * 1024

export async function fetchText(url: string, init: RequestInit, timeoutMs: number): Promise<string> {
  const response = await fetch(url, { ...init, signal: AbortSignal.timeout(timeoutMs) })
  if (!response.ok) {
    await response.body?.cancel()
    throw new Error(`http ${response.status}`)
  }
  return readText(response.body, LONGEST_REPLY)
}
