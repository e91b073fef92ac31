/*
 * Runs findPattern over real strings and checks what the pattern takes from them. A sign must
 * match literally whatever regular expression syntax makes of it, while a search with letters or
 * digits is lenient about typography and composed accents.
 */
import { expect, test } from 'vitest'
import { findPattern } from './find-pattern'

test('every sign that a keyboard has means itself, alone and in a word', () => {
  // 350 signs, from U+0021 up to and including U+017E.
  const signs = Array.from({ length: 0x17f - 0x21 }, (_, at) => String.fromCharCode(0x21 + at))
  for (const text of signs.flatMap(sign => [sign, `e${sign}mail`, `(${sign}`])) {
    for (const matchCase of [true, false]) {
      for (const wholeWords of [true, false]) {
        // The line breaks at both ends must be all that remains, so a match that is too short
        // fails.
        expect(`\n${text}\n`.replace(findPattern({ text, matchCase, wholeWords }), '')).toBe('\n\n')
      }
    }
  }
})

test('words are found whatever quotation marks, dashes and blanks are in them, and a mark alone is that one', () => {
  const found = (text: string, wanted: string): string[] =>
    text.match(findPattern({ text: wanted, matchCase: false, wholeWords: false })) ?? []
  for (const [text, wanted] of [
    ['the tenant’s rent', "tenant's"],
    ['the “Lease” of', '"lease"'],
    ['in 2018–19', '2018-19'],
    ['a sum of €\u00a0950', '€ 950'],
    ['a fase pré\u2011contratual', 'pré-contratual'],
    ['coope\u00adra\u00adção', 'cooperação'],
    ['cooperação'.normalize('NFD'), 'cooperação'],
    ['cooperação', 'cooperação'.normalize('NFD')],
  ] as const) {
    expect(found(text, wanted), wanted).toHaveLength(1)
  }
  // None of these wanted texts has a letter or digit, so each mark stands for itself.
  expect([found('it’s', "'"), found('a – b', '-'), found('a\u00a0b', ' ')]).toEqual([[], [], []])
})
