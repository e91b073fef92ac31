import { readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import { expect, test } from 'vitest'
import { characterMap, fakeFont } from '../../../test/fakes/font'
import { fontCoversText, identityCffCharset, startFontSubsetter } from '.'

test('a font covers a text when its Unicode map has every letter', () => {
  const withMap = (...subtables: Parameters<typeof characterMap>[0]) => fakeFont({ tables: { cmap: characterMap(subtables) } })
  for (const [font, text, isCovered] of [
    [withMap([3, 1, 'ab']), 'a\nb', true],
    [withMap([3, 1, 'ab']), 'abc', false],
    [withMap([3, 10, 'a😀']), '😀', true],
    // Its outline of "b" has been taken out.
    [fakeFont({ widths: { a: 500, b: 500, ' ': 200 }, tables: { loca: Buffer.from([0, 0, 0, 0, 0, 2, 0, 2, 0, 2]) } }), 'a a', true],
    [fakeFont({ widths: { a: 500, b: 500, ' ': 200 }, tables: { loca: Buffer.from([0, 0, 0, 0, 0, 2, 0, 2, 0, 2]) } }), 'ab', false],
    // Symbols have codes of their own.
    [withMap([3, 0, 'ab']), 'a', false],
    [Buffer.from('bare outlines'), 'a', false],
    [Buffer.alloc(0), '\n', true],
  ] as const) {
    expect(fontCoversText(font, text)).toBe(isCovered)
  }
})

test('a font that is no font is not cut down, and the next one still is', async () => {
  const wasm = createRequire(import.meta.url).resolve('harfbuzzjs/dist/harfbuzz-subset.wasm')
  const subset = await startFontSubsetter(readFileSync(wasm))
  const font = fakeFont({ widths: { a: 500, b: 600, c: 700 } })
  expect(() => subset(new Uint8Array(100), 'a')).toThrow('corrupt font')
  const small = subset(font, 'b')
  expect([fontCoversText(small, 'b'), fontCoversText(small, 'a')]).toEqual([true, false])
})

/** A font of `glyphs` glyphs, whose table of outlines has the given charset. */
function cidFont(glyphs: number, charset: readonly number[], charsetAt?: number): Buffer {
  const index = (...items: number[][]): number[] => [
    0,
    items.length,
    1,
    ...[0, ...items].map((_, at) => 1 + items.slice(0, at).flat().length),
    ...items.flat(),
  ]
  const empty = [0, 0]
  const number = (value: number): number[] => [29, 0, 0, value >> 8, value & 0xff]
  const top = (charsetPlace: number, outlines: number): number[] => [
    139,
    139,
    139,
    12,
    30,
    ...number(charsetPlace),
    15,
    ...number(outlines),
    17,
  ]
  const start = [1, 0, 4, 1, ...index([65]), ...index(top(0, 0)), ...empty, ...empty].length
  const place = charsetAt ?? start
  const outlines = index(...Array.from({ length: glyphs }, () => [14]))
  const table = [1, 0, 4, 1, ...index([65]), ...index(top(place, start + charset.length)), ...empty, ...empty, ...charset, ...outlines]
  return Buffer.concat([
    Buffer.from('OTTO\0\x01\0\0\0\0\0\0CFF \0\0\0\0\0\0\0\x1c', 'latin1'),
    Buffer.from([0, 0, 0, table.length]),
    Buffer.from(table),
  ])
}

test('the glyphs of a font get their own numbers as names', () => {
  const [three, old] = [
    [0, 0, 7, 0, 9],
    [0, 0, 7],
  ]
  const changed = Buffer.from(identityCffCharset(cidFont(3, three)))
  expect(changed.equals(cidFont(3, [2, 0, 1, 0, 1]))).toBe(true)
  const truetype = fakeFont()
  expect(identityCffCharset(truetype)).toBe(truetype)
  expect(() => identityCffCharset(cidFont(2, old))).toThrow('too small')
  expect(() => identityCffCharset(cidFont(3, three, 0))).toThrow('without a custom charset')
  expect(() => identityCffCharset(cidFont(3, [9, 0, 7, 0, 9]))).toThrow('unknown CFF charset format 9')
})
