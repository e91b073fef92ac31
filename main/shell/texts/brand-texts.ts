// The brand's own words, in the languages that it has texts in; all others get the English ones.

import { brandLangOf, brandParams, format, type BrandLang, type Lang, type TextParams } from '../../../common'

/**
 * `satisfies` demands a text for each language in every entry, yet keeps the exact keys, from
 * which `BrandTextKey` is derived. Names in braces are filled in by `format`, so a translation has
 * to keep them as they are.
 */
const TABLE = {
  menuNewDoc: { en: 'Document', ru: 'Документ', pt: 'Documento' },
  menuNewSheet: { en: 'Spreadsheet', ru: 'Таблица', pt: 'Folha de cálculo' },
  menuNewSlide: { en: 'Presentation', ru: 'Презентация', pt: 'Apresentação' },
  menuNewMarkdown: { en: 'Markdown', ru: 'Markdown', pt: 'Markdown' },
  menuNewPdf: { en: 'PDF', ru: 'PDF', pt: 'PDF' },
  ktMenuTerms: { en: 'Terms and Conditions of Use', ru: 'Пользовательское соглашение', pt: 'Termos e Condições de Utilização' },
  ktMenuCheckUpdates: { en: 'Check for Updates…', ru: 'Проверить наличие обновлений…', pt: 'Procurar atualizações…' },
  ktUpdLatest: {
    en: 'You are using the latest version of {brand}',
    ru: 'Вы используете самую последнюю версию {brand}',
    pt: 'Está a utilizar a versão mais recente do {brand}',
  },
  ktUpdVersion: { en: 'Version {version}', ru: 'Версия {version}', pt: 'Versão {version}' },
  ktUpdCheckFailed: {
    en: 'Could not check for updates',
    ru: 'Не удалось проверить наличие обновлений',
    pt: 'Não foi possível procurar atualizações',
  },
  ktUpdCheckFailedDetail: {
    en: 'Check your internet connection and try again.',
    ru: 'Проверьте подключение к интернету и повторите попытку.',
    pt: 'Verifique a ligação à internet e tente novamente.',
  },
  ktUpdUnavailable: {
    en: 'This copy of {brand} does not update itself',
    ru: 'Эта копия {brand} не обновляется автоматически',
    pt: 'Esta cópia do {brand} não se atualiza automaticamente',
  },
  ktUpdUnavailableDetail: {
    en: 'Install the office from the download page to receive updates.',
    ru: 'Установите офис со страницы загрузки, чтобы получать обновления.',
    pt: 'Instale o programa a partir da página de transferências para receber atualizações.',
  },
} satisfies Record<string, Record<BrandLang, string>>

export type BrandTextKey = keyof typeof TABLE

/**
 * Narrows a plain string, so that a caller with a key of unknown origin can pass it to
 * `kestroMenuText` once this has returned true.
 */
export function isBrandTextKey(key: string): key is BrandTextKey {
  // Counts own keys only: `toString`, which every object inherits, gives false, whereas `in` would
  // let it through.
  return Object.hasOwn(TABLE, key)
}

export function kestroMenuText(lang: Lang, key: BrandTextKey, params?: TextParams): string {
  // `brandLangOf` reduces the language to one that the table has. The caller's values are spread
  // last and so win over the brand's under the same name; without `params` the brand's stand
  // alone.
  return format(TABLE[key][brandLangOf(lang)], { ...brandParams(lang), ...params })
}
