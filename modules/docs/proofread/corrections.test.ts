import { expect, test } from 'vitest'
import { changesFor, partsOf, readCorrections } from './corrections'

test('the model may say more than was asked, and what is no correction changes nothing', () => {
  const right = { paragraph: 3, wrong: 'he have', right: 'he has' }
  for (const [answer, expected] of [
    [JSON.stringify([right]), [right]],
    [`Here they are:\n\`\`\`json\n${JSON.stringify([{ ...right, reason: 'grammar' }, { paragraph: 'x' }, null])}\n\`\`\``, [right]],
    ['I cannot help with that.', undefined],
    ['[{"paragraph": "3", "wrong": "he have", "right": "he has"}]', [right]],
    ['All is right: []', []],
    ['[{"paragraph": 3, "wrong": "he', []],
    [`[${JSON.stringify(right)}, {"paragraph": 4, "wrong": "he`, [right]],
  ] as const)
    expect(readCorrections(answer)).toEqual(expected)
})

test('only the words that differ are replaced, wherever the mistake stands', () => {
  const text = 'The Seller recieves the the goods at \ufffc, and the Buyer recieves the Seller\u2019s dutys.'
  for (const [wrong, right, expected] of [
    ['The Seller recieves the', 'The Seller receives the', ['recieves>receives']],
    ['recieves', 'receives', ['recieves>receives', 'recieves>receives']],
    ['the the goods', 'the goods', ['the >']],
    ['at \ufffc, and the Buyer recieves', 'at \ufffc, and the Buyer receives', ['recieves>receives']],
    ["the Seller's dutys", "the Seller's duties", ['dutys>duties']],
    ['dutys', "duty's", ['dutys>duty\u2019s']],
    ['he', 'she', []],
    ['goods at \ufffc,', 'goods at,', []],
    ['the Lessor', 'the Lessee', []],
  ] as const) {
    const changes = changesFor(text, { paragraph: 0, wrong, right })
    expect(
      changes.map(({ from, to, text: now }) => `${text.slice(from, to)}>${now}`),
      wrong,
    ).toEqual(expected)
  }
})

test('paragraphs without words are not sent, and long texts go in parts', () => {
  const long = 'a'.repeat(4000)
  expect(partsOf([long, '1.2', long, 'b']).map(part => part.map(({ number }) => number))).toEqual([[0], [2, 3]])
})
