/*
 * Passes each list of texts through `writingIn` as a whole, then reads every text in the writing
 * that results; undefined stands for a text that cannot be read that way.
 */
import { expect, test } from 'vitest'
import { writingIn } from './others-writing'
import { readValue, valueWriting } from './read-value'

const [EN, PT] = [valueWriting('en', 'm/d/yyyy'), valueWriting('pt', 'dd/mm/yyyy')]

// 46,391 is 4 January 2027 and 46,478 is 1 April. "980,00 €" needs a decimal comma, which puts the
// day first as well, so "04/01/2027" turns into January even for an English user.
test('amounts and dates that come together are read as whoever wrote them does, and as the user does where they do not tell', () => {
  for (const [usual, texts, values] of [
    [EN, ['04/01/2027', '13/01/2027', '1,50', '1.240,50 €'], [46_391, 46_400, 1.5, 1240.5]],
    // Decimal commas tell of the days, too. A clause beside them is no number.
    [EN, ['04/01/2027', '980,00 €', '3.5'], [46_391, 980, undefined]],
    [EN, ['04/01/2027', '12,500', '3.5'], [46_478, 12_500, 3.5]],
    [PT, ['01/13/2027', '01/04/2027', '$1,240.50'], [46_400, 46_391, 1240.5]],
    [PT, ['04/01/2027', '12.500', '3.5'], [46_391, 12_500, undefined]],
    // Whoever mixes both ways means the user's.
    [EN, ['1,240.50', '1.240,50'], [1240.5, undefined]],
    [EN, ['13/01/2027', '01/13/2027'], [undefined, 46_400]],
  ] as const) {
    const writing = writingIn(texts, usual)
    expect(texts.map(text => readValue(text, writing)?.value)).toEqual(values)
  }
})
