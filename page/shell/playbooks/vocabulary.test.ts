/*
 * Checks the choices offered for a playbook's contract type and side: a code outside the table
 * goes to the end, an inherited name such as "constructor" counts as unknown, and an unfitting
 * side gives way to the type's first.
 */
import { expect, test } from 'vitest'
import { contractTypesFor, sideAfterSwitch, sidesFor } from './vocabulary'

test('what a playbook has stays among the choices, and a side only while the type of contract knows it', () => {
  for (const [type, current, sides] of [
    ['other', 'buyer', ['own', 'buyer']],
    ['constructor', '', ['own']],
    ['supply', 'supplier', ['buyer', 'supplier']],
  ] as const)
    expect(sidesFor(type, current)).toEqual(sides)
  expect(contractTypesFor('franchise').slice(-2)).toEqual(['other', 'franchise'])
  expect([sideAfterSwitch('services', 'supplier'), sideAfterSwitch('construction', 'customer')]).toEqual(['customer', 'customer'])
})
