import { expect, test } from 'vitest'
import { findPattern } from './find-pattern'

test('every sign that a keyboard has means itself, alone and in a word', () => {
  const signs = Array.from({ length: 0x17f - 0x21 }, (_, at) => String.fromCharCode(0x21 + at))
  for (const text of signs.flatMap(sign => [sign, `e${sign}mail`, `(${sign}`])) {
    for (const matchCase of [true, false]) {
      for (const wholeWords of [true, false]) {
        expect(`\n${text}\n`.replace(findPattern({ text, matchCase, wholeWords }), '')).toBe('\n\n')
      }
    }
  }
})
