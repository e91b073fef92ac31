/*
 * Pins down where labels of items end and ordinary words, numbers and abbreviations begin, for
 * single lines and for a line below others. Word lists are filtered down to the entries judged
 * wrongly and compared with an empty list, so a failing run names them.
 */
import { expect, test } from 'vitest'
import { beginsItem, beginsItemBelow, endsWithAbbreviation, isItemLabel } from '.'

test('labels of items are told from words and numbers of a text', () => {
  const labels = ['1.', '12a.', '(a)', 'iv)', 'xxviii.', '2.1', '2.1.', '(1.2)', '[4]', '§ 3', '§4a', '1.º', '2.ª', '(ab)', '•', '–']
  expect(labels.filter(label => !(beginsItem(`${label} The rent`) && isItemLabel(label)))).toEqual([])
  expect(
    ['12', 'pp.', 'Art.', 'V. Exa.', 'z. B.', 'The', '(the', '(p.', '"a"', '2031', '1,5'].filter(
      word => beginsItem(`${word} The rent`) || isItemLabel(word),
    ),
  ).toEqual([])
  // Without a blank, a capital must follow the point.
  expect([beginsItem('10.Name'), beginsItem('10.5')]).toEqual([true, false])
})

// "b. Pears" could be an initial, as "a. Apples" ends without punctuation, but 2 counts on from 1.
// The colon of "We need:" rules an initial out.
test('names and abbreviations that go on in the next line are told from items', () => {
  for (const [first, before, text, isItem] of [
    ['Dear Sir', 'as you know, Mrs.', 'A. Brown has left', false],
    ['Dear Sir', 'as you know, my client', 'A. Brown has left', false],
    ['Exmo. Senhor', 'venho comunicar a', 'V. Exa. o seguinte', false],
    ['Exmo. Senhor', 'como consta do doc. 3,', 'p. 45, dos autos', false],
    ['Sehr geehrte Frau', 'unser Mandant, d.', 'h. Herr Schmidt', false],
    ['a. Apples', 'a. Apples', 'b. Pears', true],
    ['We need:', 'We need:', 'a. apples', true],
    ['1. The rent', 'is due.', '2. The keys', true],
    ['1. The rent', 'is due', '(a) in May', true],
  ] as const)
    expect(beginsItemBelow(text, { first, before }), `${before} / ${text}`).toBe(isItem)
  const goesOn = ['o Exmo.', 'o Sr.', 'nos termos do art.', 'd.', 'see para.', 'vgl.', 'Herr J.', '(cf.', 'see No.']
  expect(goesOn.filter(text => !endsWithAbbreviation(text))).toEqual([])
  // "no." fails on its small "n", and the "S" of "U.S." on the point before it.
  expect(
    ['the end.', 'Reis & Filhos, Lda.', 'and so on, etc.', 'Brown Ltd.', 'pago.', 'he said no.', 'the U.S.'].filter(endsWithAbbreviation),
  ).toEqual([])
})
