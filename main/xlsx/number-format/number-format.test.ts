/*
 * Checks the text that a value gets in a number format, largely through tables of code, value and
 * expected text that run through `check`. Colours and fillings are compared through `showValue`,
 * since a text alone lacks them. The last three tables deal with codes in people's own languages:
 * values shown by them, and codes turned into English and back.
 */
import { expect, test } from 'vitest'
import { formatAsWritten, formatInEnglish, formatValue, showValue, textInFormat, type FormatSettings } from '.'

type Row = readonly [code: string | undefined, value: string | number | boolean | null, text: string, settings?: FormatSettings]

function check(rows: readonly Row[]): void {
  // The label names value and code, because one `expect` serves all rows and a failure would not
  // tell which it was.
  for (const [code, value, text, settings] of rows) expect(formatValue(value, code, settings), `${value} as ${code}`).toBe(text)
}

// The row with 'constructor' makes sure that a cell's text is not looked up among the names that
// objects inherit.
test('numbers without a format take no more room than a cell has', () => {
  check([
    [undefined, 1 / 3, '0.333333333'],
    [undefined, true, 'TRUE'],
    ['0.00', false, 'FALSO', { truthWords: ['FALSO', 'VERDADEIRO'] }],
    [undefined, 0.1 + 0.2, '0.3'],
    [undefined, -12345.678901, '-12345.6789'],
    [undefined, 99999999999.7, '1E+11'],
    [undefined, 0.00001234567, '1.23457E-05'],
    [undefined, true, 'TRUE'],
    [undefined, null, ''],
    [undefined, 'constructor', 'constructor', { errorNames: { '#N/A': '#N/D' } }],
    [undefined, '#N/A', '#N/D', { errorNames: { '#N/A': '#N/D' } }],
    ['General" kg"', 2.5, '2.5 kg'],
  ])
})

// 1.005 is slightly less than that in binary, yet has to round as written, to 1.01. Two commas
// behind the last digit divide 12,345,678 by a thousand twice, hence 12.3. -0.04 and -0.004 lose
// their sign, as only zeros are left before any slash.
test('digits, thousands, scaling, percent and exponents; halves go away from zero as they are written', () => {
  check([
    ['0.00', 1.005, '1.01'],
    ['0', -0.5, '-1'],
    ['$.00', 12.5, '$12.50'],
    ['.00', 0.5, '.50'],
    ['0.0', -0.04, '0.0'],
    ['#,##0.00', 99999.995, '100,000.00'],
    ['0.0,,"M"', 12_345_678, '12.3M'],
    ['0.0%', 0.1234, '12.3%'],
    ['000-00-0000', 123456789, '123-45-6789'],
    ['0.00E+00', 0.00012345, '1.23E-04'],
    ['##0.0E+0', 99999.995, '100.0E+3'],
    ['# ?/?', 5.3, '5 2/7'],
    ['# ??/??', 0, '0      '],
    ['#/8', 0.5, '4/8'],
    ['0/0', -0.004, '0/1'],
  ])
})

// In "[<=10]0.0" the 11 fails the condition and finds no second section, so it comes out as
// "General". A section for negative numbers alone drops the sign: -5 becomes "minus 5", not
// "-minus 5".
test('sections are chosen by sign, by conditions, and for texts', () => {
  const accounting = '_(* #,##0.00_);_(* \\(#,##0.00\\);_(* "-"??_);_(@_)'
  check([
    [accounting, 1234.5, ' 1,234.50 '],
    [accounting, -1234.5, ' (1,234.50)'],
    [accounting, 0, ' -   '],
    [accounting, 'text', ' text '],
    ['[Red]0;[Blue]-0', -5, '-5'],
    ['0;;', -5, ''],
    ['[<1]0.00;[>=100]0;0.0', 0.5, '0.50'],
    ['[<1]0.00;[>=100]0;0.0', 100, '100'],
    ['[<1]0.00;[>=100]0;0.0', 5, '5.0'],
    ['[<0]"minus "0;0', -5, 'minus 5'],
    ['[<=10]0.0', 10, '10.0'],
    ['[<=10]0.0', 11, '11'],
    ['0.00', 'text', 'text'],
    ['"<"@">"', 'text', '<text>'],
    ['"<"@">"', 7, '<7>'],
    ['"a;b"0', 1, 'a;b1'],
  ])
})

// 45000.999999 is 0.0864 seconds before midnight: with seconds shown it rounds into 16 March, with
// days alone it stays on the 15th. Day 60 is 29 February 1900, which the calendar never had but
// spreadsheets count. "mm" before seconds means minutes, "m" after "d" a month.
test('dates of both systems, times, spans of time and other languages', () => {
  check([
    ['yyyy-mm-dd', 1, '1900-01-01'],
    ['yyyy-mm-dd', 60, '1900-02-29'],
    ['yyyy-mm-dd', 61, '1900-03-01'],
    ['yyyy-mm-dd', 0, '1904-01-01', { date1904: true }],
    ['dddd d/m/yy', 45000.999999, 'Wednesday 15/3/23'],
    ['yyyy-mm-dd hh:mm:ss', 45000.999999, '2023-03-16 00:00:00'],
    ['h:mm AM/PM', 0.5, '12:00 PM'],
    ['mm:ss.00', 0.5 + 61.234 / 86400, '01:01.23'],
    ['ss.0, d.m', 45000 + 1.2 / 86400, '01.2, 15.3'],
    ['d AM/PM', 45000.75, '15 PM'],
    ['[h]:mm', 1.5, '36:00'],
    ['[h]:mm', -0.5, '-12:00', { date1904: true }],
    ['h:mm', -0.5, '#######'],
    ['yyyy', 3_000_000, '#######'],
    ['mmmm', 45000, 'março', { locale: 'pt' }],
    ['[$-407]d. mmmm yyyy', 45000, '15. März 2023', { locale: 'pt' }],
    ['[$-411]ggge"年"', 45000, '令和5年'],
    ['[$€-407] #,##0.00', 5, '€ 5.00'],
  ])
})

// Separators are put in for marks, not for points and commas, so the point in the quoted " a.b"
// survives.
test('separators of a language, colours and fillings', () => {
  const separators = { decimal: ',', group: '.' }
  check([
    ['#,##0.00" a.b"', -1234.5, '-1.234,50 a.b', { separators }],
    [undefined, 0.25, '0,25', { separators }],
    ['mm:ss.0', 0, '00:00,0', { separators }],
  ])
  expect(showValue(-5, '0;[Red]-0')).toEqual({ text: '-5', color: '#ff0000' })
  const arrows = '[Color10]▲0%;[Color 3]▼0%;[Color57]0'
  // The numbered colours end at 56, so "[Color57]" gives none, and the bracket is not shown
  // either.
  expect([0.1, -0.1, 0].map(value => showValue(value, arrows).color)).toEqual(['#008000', '#ff0000', undefined])
  // The filling comes after the blank and the "€", two characters, so `at` is 2.
  expect(showValue(5, '_-"€"* #,##0.00_-')).toEqual({ text: ' €5.00 ', fill: { at: 2, character: ' ' } })
  // Both filling characters leave the text, but only the first is reported.
  expect(showValue('a', '@*.*-')).toEqual({ text: 'a', fill: { at: 1, character: '.' } })
})

test('no code makes trouble', () => {
  for (const code of ['', ';', '"', '\\', '[', '[$', '/', '?/', 'E+', '0E+', '.', ',', '@@', '0/0/0', '#'.repeat(50_000), '[h', '*']) {
    // Any string will do here; what counts is that neither broken codes nor numbers near the
    // limits of a double throw.
    for (const value of [0, -1.5, 1e300, 5e-324, 'text']) expect(formatValue(value, code), code.slice(0, 9)).toBeTypeOf('string')
  }
})

// 45,000.5 is noon on Wednesday, 15 March 2023. The same letter differs by language: "aaaa" asks
// for the year in Portuguese, "aaa" for the weekday in Japanese.
test('codes within formulas are read as people write them in their languages', () => {
  for (const [language, code, text] of [
    ['de', 'TT.MM.', '15.03.'],
    ['de', 'JJJJ', '2023'],
    ['fr', 'jj/mm', '15/03'],
    ['fr', 'jjjj j mmmm aaaa', 'mercredi 15 mars 2023'],
    ['pt', 'aaaa', '2023'],
    ['pt', 'd de mmmm de aaaa', '15 de março de 2023'],
    ['es', 'd \\de mmmm del aaaa', '15 de marzo del 2023'],
    ['it', 'gg/mm/aaaa', '15/03/2023'],
    ['nl', 'dd-mm-jjjj uu:mm', '15-03-2023 12:00'],
    ['pl', 'rrrr-mm-dd', '2023-03-15'],
    ['ru', 'ДД.ММ.ГГГГ', '15.03.2023'],
    ['ja', 'aaa', '水'],
    // Formulas of others.
    ['en', 'TT.MM.JJJJ', '15.03.2023'],
    ['de', 'd. mmmm yyyy', '15. März 2023'],
    ['de', '#.##0,00', '45.000,50'],
    ['en', '0.00E+00', '4.50E+04'],
  ] as const)
    expect(textInFormat(45_000.5, code, false, language), code).toBe(text)
})

test('codes for cells are kept in English, whatever language they were typed in', () => {
  for (const [language, code, english] of [
    ['pt', 'dd/mm/aaaa', 'dd/mm/yyyy'],
    ['pt', 'd de mmmm de aaaa hh:mm', 'd "de" mmmm "de" yyyy hh:mm'],
    ['pt', '#.##0,00 €;[Red]-#.##0,00 €', '#,##0.00 €;[Red]-#,##0.00 €'],
    ['de', 'TT.MM.JJJJ', 'dd.mm.yyyy'],
    // What the field showed before.
    ['pt', 'dd/mm/yyyy', 'dd/mm/yyyy'],
    ['pt', '_-* #,##0.00 "€"_-;-* #,##0.00 "€"_-;_-* "-"?? "€"_-;_-@_-', '_-* #,##0.00 "€"_-;-* #,##0.00 "€"_-;_-* "-"?? "€"_-;_-@_-'],
    ['pt', '0.00%', '0.00%'],
    ['fr', 'h:mm AM/PM', 'h:mm AM/PM'],
    ['en', '#.##0', '#.##0'],
  ] as const)
    expect(formatInEnglish(code, language), code).toBe(english)
})

test('codes of cells are shown as people write them, unless that would mean something else', () => {
  for (const [language, code, written] of [
    ['pt', 'dd/mm/yyyy', 'dd/mm/aaaa'],
    ['pt', 'd "de" mmmm "de" yyyy hh:mm', 'd "de" mmmm "de" aaaa hh:mm'],
    ['pt', '#,##0.00 "€";[Red]-#,##0.00 "€"', '#.##0,00 "€";[Red]-#.##0,00 "€"'],
    ['pt', '0.00%', '0,00%'],
    ['pt', '0.000', '0.000'],
    ['fr', '#,##0.00', '# ##0,00'],
    ['de', 'dd.mm.yyyy', 'tt.mm.jjjj'],
    ['en', 'dd/mm/yyyy', 'dd/mm/yyyy'],
  ] as const) {
    expect(formatAsWritten(code, language), code).toBe(written)
    // The way back has to give the same code. "0.000" keeps its point in Portuguese, since "0,000"
    // is also a code for grouped thousands.
    expect(formatInEnglish(written, language), written).toBe(code)
  }
})
