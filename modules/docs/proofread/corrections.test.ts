import { expect, test } from 'vitest'
import { partsOf, placeOf, readCorrections } from './corrections'

test('the model may say more than was asked, and what is no correction changes nothing', () => {
  const right = { paragraph: 3, wrong: 'he have', right: 'he has' }
  for (const [answer, expected] of [
    [JSON.stringify([right]), [right]],
    [`Here they are:\n\`\`\`json\n${JSON.stringify([{ ...right, reason: 'grammar' }, { paragraph: 'x' }, null])}\n\`\`\``, [right]],
    ['All is right.', []],
    ['[{"paragraph": 3, "wrong": "he', []],
    [`[${JSON.stringify(right)}, {"paragraph": 4, "wrong": "he`, [right]],
  ] as const)
    expect(readCorrections(answer)).toEqual(expected)
})

test('only the words that differ are replaced, and only where it is clear which are meant', () => {
  const text = 'The Seller deliver the the goods to \ufffc, and the Buyer pay.'
  const corrected = (wrong: string, right: string): string | undefined => {
    const place = placeOf(text, { paragraph: 0, wrong, right })
    return place && `${text.slice(place.from, place.to)}>${place.right}`
  }
  expect(corrected('Seller deliver the', 'Seller delivers the')).toBe('deliver>delivers')
  expect(corrected('the the goods', 'the goods')).toBe('the >')
  expect(corrected('to \ufffc, and the Buyer pay', 'to \ufffc, and the Buyer pays')).toBe('pay>pays')
  expect(corrected('the', 'a')).toBeUndefined()
  expect(corrected('goods to \ufffc,', 'goods to,')).toBeUndefined()
})

test('paragraphs without words are not sent, and long texts go in parts', () => {
  const long = 'a'.repeat(4000)
  expect(partsOf([long, '1.2', long, 'b']).map(part => part.map(({ number }) => number))).toEqual([[0], [2, 3]])
})
