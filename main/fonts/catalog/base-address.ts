// Where the program fetches fonts from.

import { BUILD_BRAND } from '../../../common'

/** Nothing when there is no address that may be used: then the program offers no downloads. */
export function fontCdnBaseUrl(isPackaged: boolean): string | undefined {
  return normalizeFontCdnBaseUrl(isPackaged ? BUILD_BRAND.fontCatalogUrl : process.env.DOVETRAIL_FONT_CDN_URL)
}

/** An "https" address without a user, query or fragment, and with no slash at its end. */
export function normalizeFontCdnBaseUrl(value: unknown): string | undefined {
  const url = typeof value === 'string' && URL.canParse(value.trim()) ? new URL(value.trim()) : undefined
  if (url?.protocol !== 'https:' || url.username || url.password || url.search || url.hash) return undefined
  return url.origin + url.pathname.replace(/\/+$/, '')
}
