// Tables of the service's texts, which are written in the brand's languages only.

import { LANGS, brandLangOf, type BrandLang, type StringTables } from '../../common'

/** Every other language shows the English texts. */
export function inServiceLanguages<Key extends string>(tables: Record<BrandLang, Record<Key, string>>): StringTables<Key> {
  return Object.fromEntries(LANGS.map(lang => [lang, tables[brandLangOf(lang)]])) as StringTables<Key>
}
