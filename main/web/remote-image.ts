// Pictures that a document, a page or the assistant names by their address.

import { setTimeout as wait } from 'node:timers/promises'
import { activeBrand } from '../../common'
import { fetchWithSsrfGuard, type GuardedFetchOptions } from './guarded-fetch'

const RETRY_DELAYS_MS = [500, 1500]
/** Callers know PNG, JPEG and GIF; a server that can choose must not prefer another form. */
const HEADERS = { 'User-Agent': 'Mozilla/5.0', Accept: 'image/png,image/jpeg,image/gif,image/*;q=0.8,*/*;q=0.5' }

/** Tries again when the failure may pass. Callers check the status, and bound the size of what they read. */
export async function fetchRemoteImage(
  url: string,
  { retryDelaysMs = RETRY_DELAYS_MS, ...options }: GuardedFetchOptions & { retryDelaysMs?: readonly number[] } = {},
): Promise<Response | undefined> {
  const headers = remoteImageHeaders(url)
  for (let attempt = 0; ; attempt++) {
    const result = await fetchWithSsrfGuard(url, { headers, ...options }).catch(() => 'unreachable' as const)
    const isTransient = result === 'unreachable' || (result !== undefined && mayPass(result.status))
    const delayMs = retryDelaysMs[attempt]
    if (!isTransient || delayMs === undefined) return result === 'unreachable' ? undefined : result
    if (result !== 'unreachable') await result.body?.cancel()
    await wait(delayMs)
  }
}

/** The cloud gives its pictures to its own site. */
function remoteImageHeaders(url: string): Record<string, string> {
  const site = new URL(activeBrand().cloudSiteUrl)
  const domain = site.hostname.replace(/^www\./, '')
  const host = URL.canParse(url) ? new URL(url).hostname : ''
  return host === domain || host.endsWith(`.${domain}`) ? { ...HEADERS, Referer: site.href } : HEADERS
}

function mayPass(status: number): boolean {
  return status === 403 || status === 408 || status === 429 || status >= 500
}
