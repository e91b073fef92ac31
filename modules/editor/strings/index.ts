// What the pages of several editors say. What menus or the home screen say too comes from `common/texts`.

import { joinTables } from '../../../common'
import type { SharedWord } from '../../../common/texts'
import { PAGE_WORDS, stringTables } from '../../../page/strings'
import type { EditorStrings } from './en'

export type EditorKey = SharedWord | keyof EditorStrings

const OWN_STRINGS = stringTables<keyof EditorStrings>(import.meta.glob('./{??,??-??}.ts', { eager: true, import: 'WORDS' }))

export const EDITOR_STRINGS = joinTables(PAGE_WORDS, OWN_STRINGS)
