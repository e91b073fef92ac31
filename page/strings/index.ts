export { LocaleContext, LocaleProvider, useStrings, type Texts } from './locale'
export { useI18n } from './use-i18n'
export { inServiceLanguages } from './service-languages'
export { SHELL_STRINGS, type ShellKey } from './shell-strings'
