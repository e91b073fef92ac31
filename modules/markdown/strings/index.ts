// The words of the Markdown editor's page.

import { joinTables } from '../../../common'
import { stringTables } from '../../../page/strings'
import { EDITOR_STRINGS, type EditorKey } from '../../editor'
import type { MarkdownStrings } from './en'

export type MarkdownTextKey = EditorKey | keyof MarkdownStrings

/**
 * Vite resolves the pattern when it builds: de.ts and zh-TW.ts match, index.ts does not. A
 * language file must export its table as WORDS to be read.
 */
const OWN_STRINGS = stringTables<keyof MarkdownStrings>(import.meta.glob('./{??,??-??}.ts', { eager: true, import: 'WORDS' }))

/**
 * Joined, so that one lookup serves both kinds of key in MarkdownTextKey.
 */
export const MARKDOWN_STRINGS = joinTables(EDITOR_STRINGS, OWN_STRINGS)
