import { expect, test } from 'vitest'
import { HeuristicMetrics, OpentypeMetrics, type ResolvedFont, type TextStyle } from '.'

const style: TextStyle = { fontFamily: 'Any', fontSizePx: 10, bold: false, italic: false }

test('without a font, texts are as wide as their characters are in most fonts', () => {
  const heuristic = new HeuristicMetrics()
  for (const [text, width] of [
    ['Wi', 11],
    ['\u6f22', 10],
    ['\uff21\uac00', 20],
    ['e\u0301', 5.2],
    ['\u{1f1f5}\u{1f1f9}', 10],
    ['\u{1f469}\u200d\u{1f469}\u200d\u{1f467}', 10],
    ['\u2764\ufe0f', 10],
    ['\u{1f600}\u2605\u25a0\u203b', 40],
    // A letter of mathematics, whose low 16 bits are those of a Hangul syllable.
    ['\u{1d400}', 5.2],
    ['', 0],
  ] as const) {
    expect(heuristic.measure(text, style), text).toBeCloseTo(width)
    expect(heuristic.measure(text, { ...style, bold: true }), text).toBeCloseTo(width * 1.04)
  }
  expect(heuristic.metrics(style)).toEqual({ ascent: 8, descent: 2, lineHeight: 12 })
})

test('with a font, its own numbers count, unless it lacks a character or fails', () => {
  const font: ResolvedFont = {
    unitsPerEm: 1000,
    ascender: 900,
    descender: -300,
    charToGlyphIndex: character => 'ab!'.indexOf(character) + 1,
    getAdvanceWidth(text, size, { kerning }) {
      if (text.includes('!')) throw new RangeError('damaged')
      return text.length * size * (kerning ? 0.9 : 1)
    },
  }
  const measured = (found: ResolvedFont | undefined) => new OpentypeMetrics(() => found)
  for (const [text, kerning, width] of [
    ['ab', undefined, 18],
    ['ab', false, 20],
    ['abW', undefined, 18.6],
    ['ab!', undefined, 13.2],
  ] as const) {
    expect(measured(font).measure(text, { ...style, kerning }), text).toBeCloseTo(width)
  }
  expect(measured(undefined).measure('W', style)).toBeCloseTo(8.2)
  expect(measured(undefined).metrics(style)).toEqual({ ascent: 8, descent: 2, lineHeight: 12 })
  for (const descender of [300, -300]) {
    expect(measured({ ...font, descender, lineGap: 100 }).metrics(style)).toEqual({
      ascent: 9,
      descent: 3,
      lineHeight: 12,
      externalLeading: 1,
    })
  }
  expect(measured({ ...font, lineGap: -100 }).metrics(style)).not.toHaveProperty('externalLeading')
})
