export { SlideFonts, fontFaces, type SlideFontsOptions } from './registry'
export { FontStore, familiesOf, fontCdnBaseUrl, type FontCatalogEntry, type FontCatalogFile } from './catalog'
export { complexScriptOf } from './shaping'
