export { LocaleContext, LocaleProvider, useStrings, type Locale, type Texts } from './locale'
export { loadWords, stringTables } from './words'
