// What the user reads while a PDF is exported.

import { createI18n, getUiLang, type TextParams } from '../../../../common'
import { wordsOf, type HostWords } from '../../../texts'

export type ExportTextKey = keyof HostWords['pdfExport']

const TEXTS = wordsOf('pdfExport')

const translate = createI18n(TEXTS)

export function tExport(key: ExportTextKey, params?: TextParams): string {
  return translate(getUiLang(), key, params)
}
