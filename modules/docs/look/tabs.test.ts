import { expect, test } from 'vitest'
import { wholeLength } from './tabs'

test('amounts stand above each other by their decimals, and thousands are none', () => {
  const whole = (number: string): string => number.slice(0, wholeLength(number))
  const rows = { '99,00': '99', '1.200,50': '1.200', '1,200.50': '1,200', '0,125': '0', '1.200,125': '1.200', '12.5': '12' }
  for (const [number, expected] of Object.entries(rows)) expect(whole(number)).toBe(expected)
  for (const number of ['12', '1.200', '1,200', '1.200.000', '1 200']) expect(whole(number)).toBe(number)
})
