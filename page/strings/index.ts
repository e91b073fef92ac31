export { LocaleContext, LocaleProvider, textsOf, useStrings, type Locale, type Texts } from './locale'
export { PAGE_WORDS } from './page-words'
export { loadWords, stringTables } from './words'
