export { useI18n } from './use-i18n'
export { SHELL_STRINGS, type ShellKey } from './shell-strings'
