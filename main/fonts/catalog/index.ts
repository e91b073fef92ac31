export { FontStore } from './font-store'
export { fontCdnBaseUrl, normalizeFontCdnBaseUrl } from './base-address'
export { fetchVerified } from './fetch-verified'
export type { FontCatalogEntry, FontCatalogFile } from './font-catalog'
