/*
 * Checks that coding with Node's `Buffer` and without it gives the same text and bytes, for a view
 * that starts inside its buffer.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { fromBase64, toBase64 } from '.'

afterEach(() => vi.unstubAllGlobals())

test('a page and the main process write and read the same text', () => {
  const bytes = Uint8Array.from({ length: 70_001 }, (_, index) => index * 7)
  const slice = bytes.subarray(1, 70_000)
  const written = toBase64(slice)
  vi.stubGlobal('Buffer', undefined)
  const inPage = { written: toBase64(slice), read: fromBase64(written) }
  // `Buffer` has to be back before the comparisons below, which use it themselves.
  vi.unstubAllGlobals()
  expect(inPage.written).toBe(written)
  expect(Buffer.compare(inPage.read, slice)).toBe(0)
  expect(Buffer.compare(fromBase64(written), slice)).toBe(0)
})
