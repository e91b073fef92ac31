// What functions do, in a few words, for the list in which they are chosen.

import { createI18n, getUiLang } from '../../../../common'
import { stringTables } from '../../../../page/strings'
import type { FunctionWords } from './en'

const WORDS = stringTables<keyof FunctionWords>(import.meta.glob('./{??,??-??}.ts', { eager: true, import: 'WORDS' }))

const translate = createI18n(WORDS)

/** Undefined where a function has none. */
export function wordsOfFunction(name: string): string | undefined {
  return Object.hasOwn(WORDS[getUiLang()], name) ? translate(getUiLang(), name as keyof FunctionWords) : undefined
}
