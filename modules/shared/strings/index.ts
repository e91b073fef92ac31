// What the pages of several editors say. The words that menus have too come from `common/texts`.

import { joinTables } from '../../../common'
import { EDIT_LABELS, type EditWord } from '../../../common/texts'
import { stringTables } from '../../../page/strings'
import type { EditorStrings } from './en'

export type EditorKey = EditWord | keyof EditorStrings

const OWN_STRINGS = stringTables<keyof EditorStrings>(import.meta.glob('./{??,??-??}.ts', { eager: true, import: 'WORDS' }))

export const EDITOR_STRINGS = joinTables(EDIT_LABELS, OWN_STRINGS)
