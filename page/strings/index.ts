export { LocaleContext, LocaleProvider, useStrings, type Locale, type Texts } from './locale'
export { perLocale } from './per-locale'
export { loadWords, stringTables } from './words'
