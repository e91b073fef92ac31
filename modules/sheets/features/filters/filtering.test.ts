import { expect, test } from 'vitest'
import { matcherOf } from './filtering'

test('conditions find texts with any signs in them, and no pattern of a file holds the page up', () => {
  const cases: [pattern: string, text: string, isShown: boolean][] = [
    ['Silva-Costa', 'silva-costa', true],
    ['*(a.b)*', 'x (a.b) [c]', true],
    ['*(a.b)*', 'x (aab)', false],
    ['L?t*-12', 'Lot 7-12-12', true],
    ['L?t', 'Lt', false],
    ['*ab', 'aab', true],
    ['*', '', true],
    ['?', '😀', true],
    [`${'*a'.repeat(120)}b`, 'a'.repeat(255), false],
  ]
  const shown = cases.map(([val, text]) => matcherOf({ colId: 0, customs: { filters: [{ val }] } })(text, text))
  expect(shown).toEqual(cases.map(([, , isShown]) => isShown))
})
