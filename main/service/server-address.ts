// The address of the legal service that the user has chosen. A firm may run the service on its own servers.

import { activeBrand, defaultApiBaseUrl, safeExternalUrl, setApiBaseUrlOverride, textOf } from '../../common'
import { readAppSettings, writeAppSetting } from '../files'
import { fetchFromHost } from '../web'

const SETTING_KEY = 'kestroServerUrl'
const PROBE_TIMEOUT_MS = 6000

/** Scheme and host; empty for a text that is no web address. */
function normalizeServerUrl(typed: string): string {
  const address = typed.trim()
  const url = safeExternalUrl(/^[a-z][a-z\d+.-]*:\/\//i.test(address) ? address : `https://${address}`)
  if (!url) return ''
  const { protocol, host } = new URL(url)
  return `${protocol}//${host}`
}

export function currentServerUrl(): string {
  return normalizeServerUrl(activeBrand().apiBaseUrl)
}

export function serverUrlWouldChange(typed: string): boolean {
  return (normalizeServerUrl(typed) || normalizeServerUrl(defaultApiBaseUrl())) !== currentServerUrl()
}

/** The brand's own address is stored as no address, so that it may change with a later version. */
export function writeServerUrlSetting(settingsPath: string, typed: string): void {
  const address = normalizeServerUrl(typed)
  writeAppSetting(settingsPath, SETTING_KEY, address === normalizeServerUrl(defaultApiBaseUrl()) ? '' : address)
}

/** From now on every request goes to the stored address, or to the brand's own when there is none. */
export function applyServerUrlSetting(settingsPath: string): void {
  setApiBaseUrlOverride(normalizeServerUrl(textOf(readAppSettings(settingsPath)[SETTING_KEY])) || null)
}

/** Whether the service answers there; it need not know this device. */
export async function testServerUrl(typed: string): Promise<boolean> {
  const address = normalizeServerUrl(typed)
  if (!address) return false
  try {
    const response = await fetchFromHost(`${address}/api/law-branches`, {
      cache: 'no-store',
      headers: { Accept: 'application/json' },
      signal: AbortSignal.timeout(PROBE_TIMEOUT_MS),
    })
    await response.body?.cancel()
    return [200, 401].includes(response.status) && (response.headers.get('content-type') ?? '').includes('application/json')
  } catch {
    return false
  }
}
