export { SlideFonts } from './registry'
export { FontStore, fontCdnBaseUrl, type FontCatalogEntry, type FontCatalogFile } from './catalog'
export { complexScriptOf } from './shaping'
