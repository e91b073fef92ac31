// The words of the PDF editor's page in every language.

import { LANGS, joinTables, type StringTables } from '../../../common'
import { EDITOR_STRINGS, type EditorKey } from '../../shared'
import { EN, type PdfStrings } from './en'
import { PT } from './pt'

export type PdfKey = EditorKey | keyof PdfStrings

const OWN_STRINGS = Object.fromEntries(LANGS.map(lang => [lang, lang === 'pt' ? PT : EN])) as StringTables<keyof PdfStrings>

export const PDF_STRINGS = joinTables(EDITOR_STRINGS, OWN_STRINGS)
