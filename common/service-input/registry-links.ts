// The public registries whose pages may be opened from a report.

import { safeExternalUrl } from '../external-url'

/** Each with everything below it. */
const REGISTRY_HOSTS = [
  // Russia: arbitration courts, bailiffs, bankruptcies, taxes, justice, financial monitoring, pledges, interior, procurement,
  // inspections, general courts.
  'kad.arbitr.ru',
  'fssp.gov.ru',
  'fedresurs.ru',
  'nalog.ru',
  'nalog.gov.ru',
  'minjust.gov.ru',
  'fedsfm.ru',
  'reestr-zalogov.ru',
  'xn--b1aew.xn--p1ai',
  'zakupki.gov.ru',
  'proverki.gov.ru',
  'sudrf.ru',
  // The European Union.
  'europa.eu',
  // Portugal: insolvencies, the commercial registry's certificates.
  'citius.mj.pt',
  'justica.gov.pt',
]
const MAX_LENGTH = 2048

export function isRegistryUrl(value: unknown): boolean {
  const url = safeExternalUrl(value, ['https:'])
  if (!url || url.length > MAX_LENGTH) return false
  const { hostname } = new URL(url)
  return REGISTRY_HOSTS.some(host => hostname === host || hostname.endsWith(`.${host}`))
}
