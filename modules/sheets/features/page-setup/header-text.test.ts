/*
 * Checks how a header text is split into sections and how its codes become styled pieces for one
 * page. The second half writes each piece as text|size, with b for bold and then the family, so
 * that a whole header fits into one string.
 */
import { expect, test } from 'vitest'
import { headerLines, readSections } from './header-text'

const WORDS = { page: 2, pages: 9, fileName: 'fees', sheetName: 'May', date: '1.5.', time: '10:00' }

test('a header is read in its sections, and its codes tell the page', () => {
  for (const [text, sections] of [
    ['', {}],
    ['Fees', { center: 'Fees' }],
    ['&LA&C&P&R&"Arial,Bold"B', { left: 'A', center: '&P', right: '&"Arial,Bold"B' }],
    ['&cR && D', { center: 'R & D' }],
    ['&CR&&D &&', { center: 'R&&D &' }],
  ] as const) {
    expect(readSections(text)).toEqual(sections)
  }
  const shown = (text: string): string =>
    headerLines(text, WORDS)
      .map(line => line.map(({ text: piece, size, isBold, family = '' }) => `${piece}|${size}${isBold ? 'b' : ''}${family}`).join(' '))
      .join('\n')
  expect(shown('&A, &P/&N')).toBe('May|10 , |10 2|10 /|10 9|10')
  // The second &B ends bold, size 12 holds on into the next line, and the closing &K00FF00 leaves
  // no text.
  expect(shown('&B&12R && D&B\n&"Arial,Regular"x&K00FF00')).toBe('R |12b &|12b  D|12b\nx|12Arial')
})
