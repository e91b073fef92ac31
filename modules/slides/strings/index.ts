// The words of the presentation editor's page in every language.

import { LANGS, joinTables, type StringTables } from '../../../common'
import { EDITOR_STRINGS, type EditorKey } from '../../shared'
import { EN, type SlidesStrings } from './en'
import { PT } from './pt'

export type SlidesKey = EditorKey | keyof SlidesStrings

const OWN_STRINGS = Object.fromEntries(LANGS.map(lang => [lang, lang === 'pt' ? { ...EN, ...PT } : EN])) as StringTables<
  keyof SlidesStrings
>

export const SLIDES_STRINGS = joinTables(EDITOR_STRINGS, OWN_STRINGS)
