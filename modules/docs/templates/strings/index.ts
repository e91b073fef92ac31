// Words about the user's templates. The service keeps them apart by account, so they are in its languages.

import { joinTables } from '../../../../common'
import { stringTables } from '../../../../page/strings'
import { EDITOR_STRINGS, type EditorKey } from '../../../editor'
import type { TemplateStrings } from './en'

export type TemplateTextKey = EditorKey | keyof TemplateStrings

const OWN_STRINGS = stringTables<keyof TemplateStrings>(import.meta.glob('./{??,??-??}.ts', { eager: true, import: 'WORDS' }))

export const TEMPLATE_STRINGS = joinTables(EDITOR_STRINGS, OWN_STRINGS)
