import { expect, test } from 'vitest'
import type { ReadonlyBytes } from '.'

test('what belongs to an opened file cannot be written to, and a copy of it is one', () => {
  const file = Buffer.from([1, 2, 3, 4])
  const part: ReadonlyBytes = file.subarray(1, 3)
  // @ts-expect-error -- a Node buffer would hand out a window here, not a copy
  expect(part.slice).toBeDefined()
  // @ts-expect-error -- neither can it be handed to whoever asks for bytes to write to
  const writable: Uint8Array = part
  expect(writable).toBe(part)
  new Uint8Array(part)[0] = 9
  expect([...file]).toEqual([1, 2, 3, 4])
})
