// The words of the assistant's panel.

import { joinTables } from '../../../common'
import { stringTables } from '../../../page/strings'
import { EDITOR_STRINGS, type EditorKey } from '../../editor'
import type { AssistantStrings } from './en'

/**
 * Joins the editor's tables of words with the assistant's own, so that one key type covers both.
 */
export type AssistantKey = EditorKey | keyof AssistantStrings

/**
 * The pattern takes names such as "en" or "pt-br", and so passes over this index.
 */
const OWN_STRINGS = stringTables<keyof AssistantStrings>(import.meta.glob('./{??,??-??}.ts', { eager: true, import: 'WORDS' }))

export const ASSISTANT_STRINGS = joinTables(EDITOR_STRINGS, OWN_STRINGS)
