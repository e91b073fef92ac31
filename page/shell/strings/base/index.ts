export { BASE_STRINGS, type BaseKey } from './base-strings'
export type { BaseStrings } from './en'
