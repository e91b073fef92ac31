// What functions do, in a few words, for the list in which they are chosen.

import { getUiLang } from '../../../../common'
import { stringTables } from '../../../../page/strings'
import type { FunctionWords } from './en'

const WORDS = stringTables<keyof FunctionWords>(import.meta.glob('./{??,??-??}.ts', { eager: true, import: 'WORDS' }))

/** Undefined where a function has none. */
export function wordsOfFunction(name: string): string | undefined {
  const words: Partial<Record<string, string>> = WORDS[getUiLang()]
  return Object.hasOwn(words, name) ? words[name] : undefined
}
