import { afterEach, expect, test, vi } from 'vitest'
import { fromBase64, toBase64 } from '.'

afterEach(() => vi.unstubAllGlobals())

test('a page and the main process write and read the same text', () => {
  const bytes = Uint8Array.from({ length: 70_001 }, (_, index) => index * 7)
  const slice = bytes.subarray(1, 70_000)
  const written = toBase64(slice)
  vi.stubGlobal('Buffer', undefined)
  expect(toBase64(slice)).toBe(written)
  expect(fromBase64(written)).toEqual(slice)
  vi.unstubAllGlobals()
  expect(fromBase64(written)).toEqual(slice)
})
