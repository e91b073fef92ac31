// The words of the PDF editor's page.

import { joinTables } from '../../../common'
import { stringTables } from '../../../page/strings'
import { EDITOR_STRINGS, type EditorKey } from '../../editor'
import type { PdfStrings } from './en'

export type PdfKey = EditorKey | keyof PdfStrings

const OWN_STRINGS = stringTables<keyof PdfStrings>(import.meta.glob('./{??,??-??}.ts', { eager: true, import: 'WORDS' }))

export const PDF_STRINGS = joinTables(EDITOR_STRINGS, OWN_STRINGS)
