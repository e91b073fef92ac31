export { SlideFonts, type EmbeddedFace, type PrivateFontFace, type SlideFontsOptions } from './registry'
export {
  FontStore,
  fontCdnBaseUrl,
  type FontCatalogEntry,
  type FontCatalogFile,
  type FontCatalogItem,
  type FontStoreOptions,
} from './catalog'
export { complexScriptOf, type MeasureInPage } from './shaping'
