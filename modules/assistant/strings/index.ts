// The words of the assistant's panel.

import { stringTables } from '../../../page/strings'
import type { AssistantStrings } from './en'

export type { AssistantStrings }

export const ASSISTANT_STRINGS = stringTables<keyof AssistantStrings>(import.meta.glob('./{??,??-??}.ts', { eager: true, import: 'WORDS' }))
