// Formulas that begin with a sign instead of "=", as people write them who have one hand on the number pad.

import { argumentsOf } from '../formula/functions'
import { englishWriting } from '../formula/local-writing'
import { namedCells } from '../formula/references'
import { faultOf, finished, formulaTokens } from '../formula/tokens'
import { readTyped, type TypingRules } from './typed-value'

const TELEPHONE = /^\+(?:\d{1,3}-){2,}\d+$/

/** "+A1*2" as "=+A1*2"; all that is no formula by itself, such as a dash before some words, as it is. */
export function withEqualsSign(text: string, rules: TypingRules): string {
  if (!/^[-+]./s.test(text) || TELEPHONE.test(text) || readTyped(text, rules).value !== text) return text
  const formula = finished(englishWriting(`=${text}`, rules.separators.decimal))
  const cells = namedCells(formula)
  const isKnown = formulaTokens(formula).every(({ kind, from, to }) =>
    kind === 'word' ? cells.some(cell => from >= cell.from && to <= cell.to) : kind !== 'function' || argumentsOf(formula.slice(from, to)),
  )
  return isKnown && !faultOf(formula) ? `=${text}` : text
}
