// Every text of the shell page in one set of tables: its own, those around the service, and the brand's names of new documents.

import { BUILD_BRAND, makeTables, type Lang, type StringTables } from '../../../common'
import type { SharedWord } from '../../../common/texts'
import { PAGE_WORDS } from '../../strings'
import { BASE_STRINGS, type BaseKey, type BaseStrings } from './base'
import { REGISTRY_STRINGS, REPORT_TEXTS, type RegistryKey, type ReportKey } from './registry'
import { SERVICE_STRINGS, type ServiceKey } from './service'

export type ShellKey = SharedWord | BaseKey | ServiceKey | RegistryKey | ReportKey

type CardTitles = Pick<BaseStrings, 'newDoc' | 'newSheet' | 'newSlide' | 'newMarkdown' | 'newPdf'>

/** Plain words for the cards of new documents, where the brand shows no editor names. */
const CARD_TITLES: Partial<Record<Lang, CardTitles>> = {
  en: { newDoc: 'Document', newSheet: 'Spreadsheet', newSlide: 'Presentation', newMarkdown: 'Markdown', newPdf: 'PDF' },
  ru: { newDoc: 'Документ', newSheet: 'Таблица', newSlide: 'Презентация', newMarkdown: 'Markdown', newPdf: 'PDF' },
  pt: { newDoc: 'Documento', newSheet: 'Folha de cálculo', newSlide: 'Apresentação', newMarkdown: 'Markdown', newPdf: 'PDF' },
}

const OWN_TITLES = BUILD_BRAND.hideOstrivanFeatures ? CARD_TITLES : {}

export const SHELL_STRINGS: StringTables<ShellKey> = makeTables(lang => ({
  ...PAGE_WORDS[lang],
  ...BASE_STRINGS[lang],
  ...REPORT_TEXTS,
  ...REGISTRY_STRINGS[lang],
  ...SERVICE_STRINGS[lang],
  ...OWN_TITLES[lang],
}))
