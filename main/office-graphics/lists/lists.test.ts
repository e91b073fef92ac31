/*
 * Runs lists of items through the marker functions and single values through the number formats.
 * Short texts such as "1.0 1.1" are turned into items, and partial levels into full definitions,
 * before they reach `computeListMarkers`. Counters live within one call, so each row starts afresh
 * and the order of items inside a row matters.
 */
import { expect, test } from 'vitest'
import { computeListMarkerInfos, computeListMarkers, customEnumItems, formatNumber, type NumberingDef, type NumberingLevel } from '.'

type Level = Partial<NumberingLevel>
/**
 * Levels left partial get decimal numbers, no text and a start of 1. The shared default
 * `abstractNumId` makes two definitions in one row count together.
 */
const definition = (levels: Record<number, Level>, startOverrides: Record<number, number> = {}, abstractNumId = 'a'): NumberingDef => ({
  abstractNumId,
  levels: new Map(Object.entries(levels).map(([at, level]) => [Number(at), { numFmt: 'decimal', lvlText: '', start: 1, ...level }])),
  startOverrides: new Map(Object.entries(startOverrides).map(([at, start]) => [Number(at), start])),
})
/** Items as "instance.level". */
const items = (text: string) => text.split(' ').map(item => ({ numId: item.split('.')[0]!, ilvl: Number(item.split('.')[1]) }))
/**
 * Definitions are keyed by position from "1", so "2.0" is an item of the second one, or of an
 * undefined list when only one is passed.
 */
const markers = (text: string, ...definitions: NumberingDef[]) =>
  computeListMarkers(items(text), new Map(definitions.map((one, index) => [String(index + 1), one])))

// Starting with "1.2" fills the levels above with their starts and gives 1.1.1; the next "1.0"
// then counts on from that implied 1 to 2. Level -1 is treated as 0, and `%0` names no level and
// shows 1. In `%12` only the 1 is a level, the 2 is plain text. An empty text gives no marker
// unless the format is "none". The level of four billion must be refused before the loop over the
// levels above it.
test('numbers count on, restart below a shallower item, and are shared by the instances of one list', () => {
  const outline = { 0: { lvlText: '%1.' }, 1: { lvlText: '%1.%2' }, 2: { lvlText: '%1.%2.%3' } }
  const plain = { 0: { lvlText: '%1' } }
  for (const [text, definitions, expected] of [
    ['1.0 1.0 1.0', [definition(outline)], ['1.', '2.', '3.']],
    ['1.0 1.1 1.1 1.0 1.1', [definition(outline)], ['1.', '1.1', '1.2', '2.', '2.1']],
    ['1.2 1.0', [definition(outline)], ['1.1.1', '2.']],
    ['1.-1 1.0', [definition({ 0: { lvlText: '%1%0', start: 0 } })], ['01', '11']],
    ['1.0 1.0 1.1', [definition({ 0: { lvlText: '%1', numFmt: 'upperRoman' }, 1: { lvlText: '%12' } })], ['I', 'II', 'II2']],
    [
      '1.0 1.0 1.1 1.0 1.1',
      [definition({ 0: { lvlText: 'Article %1', numFmt: 'upperRoman' }, 1: { lvlText: '%1.%2', isLegal: true } })],
      ['Article I', 'Article II', '2.1', 'Article III', '3.1'],
    ],
    [
      '1.0 1.1',
      [definition({ 0: { lvlText: 'Article %1', numFmt: 'upperRoman' }, 1: { lvlText: '%1.%2', numFmt: 'decimalZero', isLegal: true } })],
      ['Article I', '1.01'],
    ],
    // Clauses that are numbered through the whole contract, and those that only a part restarts.
    ['1.0 1.1 1.0 1.1', [definition({ 0: { lvlText: '%1' }, 1: { lvlText: '%2', restartsBelow: 0 } })], ['1', '1', '2', '2']],
    [
      '1.0 1.1 1.2 1.1 1.2 1.0 1.2',
      [definition({ ...outline, 2: { lvlText: '%3', restartsBelow: 1 } })],
      ['1.', '1.1', '1', '1.2', '2', '2.', '1'],
    ],
    ['1.0 1.0 2.0 1.0', [definition(plain), definition(plain)], ['1', '2', '3', '4']],
    ['1.0 1.0 2.0 1.0', [definition(plain), definition(plain, { 0: 1 })], ['1', '2', '1', '2']],
    // An override counts once: after the restart the level begins at its own start.
    ['1.1 1.1 1.0 1.1', [definition({ 0: { lvlText: '%1' }, 1: { lvlText: '%2' } }, { 1: 5 })], ['5', '6', '2', '1']],
    ['1.0 2.0 1.3 1.0', [definition({ 0: { lvlText: '%1' }, 3: {} })], ['1', undefined, undefined, '2']],
    ['1.0', [definition({ 0: { lvlText: '%1', numFmt: 'none' } })], ['']],
    ['1.0', [definition({ 0: { lvlText: '%1'.repeat(127), start: 7 } })], ['777777777']],
    ['1.4000000000', [definition({ 4_000_000_000: { lvlText: '%1' } })], [undefined]],
  ] as const)
    expect(markers(text, ...definitions), text).toEqual(expected)
  // An item without `numId` belongs to no list, yet keeps its place in the result.
  expect(computeListMarkers([{ ilvl: 0 }], new Map())).toEqual([undefined])
})

test('bullets are shown as text, those of symbol fonts also as their glyph', () => {
  // When a glyph has no readable counterpart, the default bullet follows the depth: level 4 takes
  // index 4 % 3 = 1, the hollow one. The symbol font's own character is kept beside it, and the
  // font name is trimmed.
  for (const [level, ilvl, expected] of [
    [{ lvlText: '\uF0B7', font: ' Symbol ' }, 0, { text: '•', symbolChar: '\uF0B7', symbolFont: 'Symbol' }],
    [{ lvlText: '\uF0B7' }, 0, { text: '•' }],
    [{ lvlText: 'o', font: 'Courier New' }, 1, { text: '◦' }],
    [{ lvlText: '-' }, 0, { text: '-' }],
    [{ lvlText: '' }, 4, { text: '◦' }],
    [{ lvlText: '\uF0C3', font: 'Wingdings' }, 2, { text: '▪', symbolChar: '\uF0C3', symbolFont: 'Wingdings' }],
    [{ lvlText: 'a', font: 'Wingdings 3' }, 0, { text: '•', symbolChar: '\uF061', symbolFont: 'Wingdings 3' }],
  ] as const) {
    const definitions = new Map([['1', definition({ [ilvl]: { numFmt: 'bullet', ...level } })]])
    expect(computeListMarkerInfos([{ numId: '1', ilvl }], definitions)).toEqual([expected])
  }
})

test('number formats', () => {
  // Values at the edges of each format: 27 is two letters because ceil(27 / 26) = 2, and Greek 18
  // steps over the final sigma. The largest values must fall back to decimal instead of repeating
  // a letter millions of times. In 2005 the two zeros give a single 零.
  for (const [numFmt, values] of [
    ['decimal', { 0: '0', 12: '12' }],
    ['unheardOf', { 3: '3' }],
    ['decimalZero', { 7: '07', 12: '12', '-1': '-1' }],
    ['upperLetter', { 0: '', 1: 'A', 26: 'Z', 27: 'AA', 28: 'BB', 52: 'ZZ', 53: 'AAA', 2147483647: '2147483647' }],
    ['lowerLetter', { 3: 'c' }],
    ['upperRoman', { 0: 'I', 1994: 'MCMXCIV', 4000: 'MMMM', 2147483647: '2147483647' }],
    ['lowerRoman', { 4: 'iv' }],
    ['lowerGreek', { 0: '0', 17: 'ρ', 18: 'σ', 24: 'ω', 25: 'αα', 2147483647: '2147483647' }],
    ['upperGreek', { 18: 'Σ' }],
    [
      'chineseCounting',
      {
        0: '0',
        7: '七',
        10: '十',
        11: '十一',
        20: '二十',
        101: '一百零一',
        110: '一百一十',
        1000: '一千',
        1010: '一千零一十',
        2005: '二千零五',
        10000: '10000',
      },
    ],
    ['decimalEnclosedCircle', { 1: '①', 20: '⑳', 21: '21' }],
    ['ordinal', { 1: '1st', 2: '2nd', 3: '3rd', 4: '4th', 11: '11th', 22: '22nd' }],
    ['numberInDash', { 7: '- 7 -' }],
    ['none', { 1: '' }],
  ] as const)
    for (const [value, text] of Object.entries(values)) expect(formatNumber(Number(value), numFmt), `${numFmt} ${value}`).toBe(text)
  const inWords = (numFmt: string, language: string, ...values: number[]): string[] =>
    values.map(value => formatNumber(value, numFmt, undefined, language))
  // Each row uses the same six values. 1000 lies past the range of words, and Finnish has no
  // writer, so both come out in decimal.
  for (const [numFmt, language, expected] of [
    ['cardinalText', 'en-GB', ['One', 'Twelve', 'Twenty', 'Forty-two', 'One hundred one', '1000']],
    ['ordinalText', 'en-US', ['First', 'Twelfth', 'Twentieth', 'Forty-second', 'One hundred first', '1000']],
    ['cardinalText', 'pt-PT', ['Um', 'Doze', 'Vinte', 'Quarenta e dois', 'Cento e um', '1000']],
    ['ordinalText', 'pt-BR', ['Primeiro', 'Décimo segundo', 'Vigésimo', 'Quadragésimo segundo', 'Centésimo primeiro', '1000']],
    ['cardinalText', 'fi-FI', ['1', '12', '20', '42', '101', '1000']],
  ] as const) {
    expect(inWords(numFmt, language, 1, 12, 20, 42, 101, 1000)).toEqual(expected)
  }
  // Values past the end wrap round: 4 of three items gives index 3 % 3 = 0, the first. 0 stands
  // before the first item and stays decimal.
  expect([0, 1, 3, 4].map(value => formatNumber(value, 'custom', 'A, B, C, ...'))).toEqual(['0', 'A', 'C', 'A'])
  expect(formatNumber(2, 'custom', 'A')).toBe('2')
  // Empty items and ellipses are dropped from the end only; an empty one in the middle spoils the
  // enumeration.
  expect(['一, 二, …, ', 'A,,B', 'A', ''].map(customEnumItems)).toEqual([['一', '二'], undefined, undefined, undefined])
})
