/*
 * Checks that `Turns` keeps the order of asking when slow turns end in another order. Slow turns
 * are promises that the test ends by hand, quick ones write their name at once, and all write into
 * `done`, whose order is the result.
 */
import { expect, test } from 'vitest'
import { Turns } from './turns'

test('whatever takes long, all has its turn in the order in which it was asked for', async () => {
  const turns = new Turns()
  const done: string[] = []
  // Answers a turn and the function that ends it. The promise's executor runs at once, so `end` is
  // already the real one when the pair is returned.
  const search = (name: string): [turn: () => Promise<void>, end: () => void] => {
    let end = (): void => undefined
    const found = new Promise<void>(resolve => (end = resolve))
    return [() => found.then(() => void done.push(name)), end]
  }
  const [[block, blockEnds], [paste, pasteEnds], [edge, edgeEnds]] = [search('block'), search('paste'), search('edge')]
  const key = (name: string) => (): void => turns.take(() => void done.push(name))

  key('before')()
  // Nothing is at work yet, so the turn ran within `take`, without a promise.
  expect(done).toEqual(['before'])
  turns.take(block)
  key('Home')()
  turns.take(paste)
  // A key whose command takes a turn of its own.
  turns.take(() => {
    // Taken from inside a running turn, this runs at once. Were it to wait in line, `down` would
    // come after `7`.
    key('down')()
    turns.take(edge)
  })
  key('7')()
  expect(done).toEqual(['before'])
  // The ends come in another order than the turns, and `block`, the only one begun, ends last.
  pasteEnds()
  edgeEnds()
  blockEnds()
  await expect.poll(() => done).toEqual(['before', 'block', 'Home', 'paste', 'down', 'edge', '7'])
  expect(turns.areTaken).toBe(false)
})
