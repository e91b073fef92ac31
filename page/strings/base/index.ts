import { LANGS, type StringTables } from '../../../common'
import { EN, type BaseKey } from './en'
import { PT } from './pt'
import { RU } from './ru'

export const BASE_STRINGS: StringTables<BaseKey> = {
  ...(Object.fromEntries(LANGS.map(lang => [lang, EN])) as StringTables<BaseKey>), // REMOVE THIS LINE once every language has its file
  en: EN,
  ru: RU,
  pt: PT,
}

export type { BaseKey, BaseStrings } from './en'
