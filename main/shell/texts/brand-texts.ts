// The brand's own words, in the languages that it has texts in; all others get the English ones.

import { brandLangOf, type BrandLang, type Lang } from '../../../common'

const TABLE = {
  menuNewDoc: { en: 'Document', ru: 'Документ', pt: 'Documento' },
  menuNewSheet: { en: 'Spreadsheet', ru: 'Таблица', pt: 'Folha de cálculo' },
  menuNewSlide: { en: 'Presentation', ru: 'Презентация', pt: 'Apresentação' },
  menuNewMarkdown: { en: 'Markdown', ru: 'Markdown', pt: 'Markdown' },
  menuNewPdf: { en: 'PDF', ru: 'PDF', pt: 'PDF' },
  ktMenuTerms: { en: 'Terms and Conditions of Use', ru: 'Пользовательское соглашение', pt: 'Termos e Condições de Utilização' },
} satisfies Record<string, Record<BrandLang, string>>

export type BrandTextKey = keyof typeof TABLE

export function isBrandTextKey(key: string): key is BrandTextKey {
  return Object.hasOwn(TABLE, key)
}

export function kestroMenuText(lang: Lang, key: BrandTextKey): string {
  return TABLE[key][brandLangOf(lang)]
}
