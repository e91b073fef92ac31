/*
 * Checks the word changes by chosen examples and by generated texts. Changes are either shown as
 * `old>new` strings or applied to the old wording, which must then give the new one exactly. The
 * phrases are built from what `wordChanges` returns, so both steps are tested together.
 */
import { expect, test } from 'vitest'
import { numbersFrom } from '../../../test/fakes/random-numbers'
import { inPhrases, wordChanges, type WordChange } from './word-changes'

const shown = (before: string, after: string): string[] =>
  wordChanges(before, after).map(({ from, to, text }) => `${before.slice(from, to)}>${text}`)
/**
 * Goes from the last change to the first: the offsets are those of the old wording, and an earlier
 * replacement would shift the later ones.
 */
const applied = (before: string, changes: readonly WordChange[]): string =>
  changes.reduceRight((text, { from, to, text: now }) => text.slice(0, from) + now + text.slice(to), before)

test('only words that differ are changed, and neighbours that are all replaced at once', () => {
  for (const [before, after, expected] of [
    [
      'shall not dislcose any Confidential Information to third partys',
      'shall not disclose any Confidential Information to third parties',
      ['dislcose>disclose', 'partys>parties'],
    ],
    ['the the goods', 'the goods', ['the >']],
    ['The rent is due.', 'The rent is due, monthly.', ['>, monthly']],
    ['within thirty days', 'within ten weeks', ['thirty days>ten weeks']],
    ['50.000 euros, due 01/03/2026.', '60.000 euros, due 01/04/2026.', ['50.000>60.000', '01/03/2026>01/04/2026']],
    ['same', 'same', []],
  ] as const) {
    expect(shown(before, after), after).toEqual(expected)
  }
})

test('a phrase that is replaced is not broken up by small words that both happen to have', () => {
  const phrases = (before: string, after: string, mayJoin = true): string[] =>
    inPhrases(before, wordChanges(before, after), () => mayJoin).map(({ from, to, text }) => `${before.slice(from, to)}>${text}`)
  const [long, short] = ['any claim made against the Supplier by a third party or its staff', 'the negligence of the Buyer']
  // Only " the " is left between the two changes. It is swallowed because a side has at least
  // three words and all sides together exceed 5 × 3 characters.
  expect(phrases(long, short)).toEqual([`${long}>${short}`])
  expect(phrases(long, short, false).length).toBeGreaterThan(1)
  // Whoever reads that two parties change places wants to see only them.
  expect(phrases('from the Supplier to the Customer', 'from the Customer to the Supplier')).toEqual([
    'Supplier>Customer',
    'Customer>Supplier',
  ])
})

test('the changes make the new wording of the old one', () => {
  const random = numbersFrom(7)
  const text = (): string => Array.from({ length: 12 }, () => ['a', 'b', ' ', ', ', 'c\u0301'][random(5)]).join('')
  for (let run = 0; run < 300; run++) {
    const [before, after] = [text(), text()]
    expect(applied(before, wordChanges(before, after)), `${before} > ${after}`).toBe(after)
  }
})
