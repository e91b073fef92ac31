// Fetches from addresses that others chose, without reaching this machine or its network.

import type { LookupFunction } from 'node:net'
import { proxyFor, proxyInstalled } from './proxy'
import { publicAddressesOf, type HostAddress, type Resolve } from './remote-address'

export interface GuardedFetchOptions {
  maxRedirects?: number
  headers?: Record<string, string>
  signal?: AbortSignal
  /** How names are resolved and requests sent; the process's own ways when not given. */
  resolve?: Resolve
  send?: Send
}

/** Sends one request, to one of the given addresses of its host, and hands back redirects as they are. */
export type Send = (url: string, addresses: readonly HostAddress[], init: Pick<RequestInit, 'headers' | 'signal'>) => Promise<Response>

const MAX_REDIRECTS = 5

/** The unread response. Nothing when an address on the road is not public, or when a redirect leads nowhere. */
export async function fetchWithSsrfGuard(url: string, options: GuardedFetchOptions = {}): Promise<Response | undefined> {
  const { maxRedirects = MAX_REDIRECTS, headers = {}, signal, resolve, send = sendToAddresses } = options
  let current = url
  for (let hop = 0; hop <= maxRedirects; hop++) {
    const addresses = await publicAddressesOf(current, resolve)
    if (!addresses) return undefined
    const response = await send(current, addresses, { headers, ...(signal && { signal }) })
    if (response.status < 300 || response.status >= 400) return response
    await response.body?.cancel()
    const location = response.headers.get('location')
    if (!location || !URL.canParse(location, current)) return undefined
    current = new URL(location, current).href
  }
  return undefined
}

/**
 * A name server may answer another address to every question. So the connection goes to the addresses that were checked, while
 * host header and certificate stay those of the name. A proxy resolves names itself.
 */
export const sendToAddresses: Send = async (url, addresses, init) => {
  const { Agent, ProxyAgent, fetch } = await import('undici')
  await proxyInstalled()
  const proxy = proxyFor(url)
  // Without pipelining a connection ends with its response, so the agent leaves nothing open.
  const dispatcher = proxy ? new ProxyAgent(proxy) : new Agent({ pipelining: 0, connect: { lookup: answering(addresses) } })
  return (await fetch(url, { ...init, redirect: 'manual', dispatcher } as Parameters<typeof fetch>[1])) as unknown as Response
}

function answering(addresses: readonly HostAddress[]): LookupFunction {
  return (_host, { all }, answer) => {
    if (all) answer(null, [...addresses])
    else answer(null, addresses[0]!.address, addresses[0]!.family)
  }
}
