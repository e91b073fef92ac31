// The words of the workbook editor's page.

import { joinTables } from '../../../common'
import { stringTables } from '../../../page/strings'
import { EDITOR_STRINGS, type EditorKey } from '../../editor'
import type { SheetsStrings } from './en'
import { FEATURE_STRINGS, type FeatureKey } from './features'

export type SheetsKey = EditorKey | keyof SheetsStrings | FeatureKey

/**
 * The pattern matches names of two signs, or of two and two with a hyphen, such as `en.ts`, so
 * `index.ts` stays out. `eager` puts the `WORDS` in place while this module loads, with no promise
 * to wait for.
 */
const OWN_STRINGS = stringTables<keyof SheetsStrings>(import.meta.glob('./{??,??-??}.ts', { eager: true, import: 'WORDS' }))

export const SHEETS_STRINGS = joinTables(EDITOR_STRINGS, OWN_STRINGS, FEATURE_STRINGS)
