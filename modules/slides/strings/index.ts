// The words of the presentation editor's page.

import { joinTables } from '../../../common'
import { stringTables } from '../../../page/strings'
import { EDITOR_STRINGS, type EditorKey } from '../../editor'
import type { SlidesStrings } from './en'

export type SlidesKey = EditorKey | keyof SlidesStrings

/**
 * The pattern takes names such as `en` or `pt-BR`, which leaves this file out; `eager` has the
 * tables there without a promise.
 */
const OWN_STRINGS = stringTables<keyof SlidesStrings>(import.meta.glob('./{??,??-??}.ts', { eager: true, import: 'WORDS' }))

export const SLIDES_STRINGS = joinTables(EDITOR_STRINGS, OWN_STRINGS)
