export { isAmountOrDate } from './amounts'
export { ATTACHABLE_DOCUMENTS, ATTACHABLE_PICTURES, ATTACHABLE_TEXTS } from './attachable-files'
export { groupedBy } from './grouped-by'
export { forReading, type ReadonlyBytes } from './bytes'
export { CodedError, ToldError, UnsoundFileError, errorCode, errorText, toldText } from './errors'
export { SYSTEM_FAILURES } from './system-failures'
export { PLATFORM, type Platform } from './platform'
export { ownEntry, tableOf } from './own-entries'
export { joined, present, presentOrNone } from './present'
export { LANGS, directionOf, htmlLang, isLang, normalizeLang, textLocale, type Lang } from './languages'
export {
  BUILD_BRAND,
  activeBrand,
  brandLangOf,
  brandParams,
  brandProductName,
  defaultApiBaseUrl,
  moduleTitle,
  setApiBaseUrlOverride,
  setDevelopmentApiBaseUrl,
  type BrandLang,
  type EditorModule,
} from './brand'
export { macShortcutsToWin } from './shortcuts'
export {
  createI18n,
  format,
  getUiLang,
  joinTables,
  makeTables,
  pluralRules,
  setUiLang,
  type StringTables,
  type Text,
  type TextParams,
  type Translation,
  type Translator,
} from './i18n'
export { AI_PROVIDERS, KESTRO_MODEL_ID, metaOf } from './ai-providers'
export { listOf, parseRecord, recordOf, textOf, textsOf, type JsonRecord } from './json-fields'
export { TURNING_SIGNS, WEB_AND_MAIL, linkTip, readableAddress, safeExternalUrl, withoutAttachments } from './external-url'
export { fileNameOf, nameFromWords } from './file-names'
export { classifyFamily, familiesAlike, familiesOfSameWidths, fontStack } from './font-families'
export { fontNameKey } from './font-names'
export { imageTypeOf, pictureTypeOf } from './image-types'
export { decodeWindows1252, encodeWindows1252 } from './windows-1252'
export { perLocale } from './per-locale'
export { loosely, plainSigns, searchedText, signsLike } from './searched-text'
export { numberSeparators } from './number-separators'
export { DAYS_TO_1904, chartTimeOfSerial, serialOfDay, serialOfTime, timeOfSerial } from './serial-dates'
export { PAGE_MARK, TOTAL_PAGES_MARK } from './page-marks'
export { PAPERS, type PaperName } from './papers'
export { bytes, flag, list, nullable, number, oneOf, optional, record, shortText, text, wholeNumber, type Check } from './checks'
