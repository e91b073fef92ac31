// Functions that make texts and look into them.

import { number, scalar, text, toText } from './kinds'
import { optional, rest, row } from './row'
import { VALUE } from '../values'

export const TEXTS = {
  CONCATENATE: row([rest(text)], ([texts]) => texts.join('')),
  LEFT: row([text, optional(number, 1)], ([whole, count]) => (count < 0 ? VALUE : whole.slice(0, count))),
  LEN: row([text], ([whole]) => whole.length),
  T: row([scalar], ([value], { writing }) => (typeof value === 'string' ? toText(value, writing) : '')),
}
