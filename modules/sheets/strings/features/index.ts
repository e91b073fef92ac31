// The words of panels and dialogs.

import { stringTables } from '../../../../page/strings'
import type { FeatureStrings } from './en'

export type FeatureKey = keyof FeatureStrings

export const FEATURE_STRINGS = stringTables<FeatureKey>(import.meta.glob('./{??,??-??}.ts', { eager: true, import: 'WORDS' }))
