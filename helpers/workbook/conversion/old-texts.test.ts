/*
 * Builds a small stream by hand, record by record, and checks that `readRuns` finds the two texts
 * with runs by their places in the list.
 */
import { expect, test } from 'vitest'
import { readRuns } from './old-texts'

const record = (type: number, ...data: number[]): Buffer => Buffer.from([type, 0, data.length, 0, ...data])
const letters = (text: string): number[] => [...Buffer.from(text, 'latin1')]

test('fonts of letters are found by their text, also behind one that goes on in another record with wider letters', () => {
  const [list, rest, end] = [0xfc, 0x3c, 0x0a]
  const runs = [2, 0, 6, 0, 5, 0, 0, 0]
  const stream = Buffer.concat([
    record(0x42, 1, 2),
    record(list, ...Array<number>(8).fill(0), 4, 0, 0, ...letters('Paid'), 6, 0, 8, 2, 0, ...letters('Due')),
    record(rest, 1, ...letters('n\0o\0w\0'), ...runs.slice(0, 4)),
    record(rest, ...runs.slice(4), 2, 0, 0xc, 1, 0, 3, 0, 0, 0, ...letters('No'), 1, 0, 7, 0, 9, 9, 9),
    record(end),
    record(list, 1, 0, 8),
  ])
  // "Paid" has no runs and is missing here, yet it still takes place 0. The list behind the end
  // record is not read.
  expect([...readRuns(stream)]).toEqual([
    [
      1,
      [
        { from: 2, font: 6 },
        { from: 5, font: 0 },
      ],
    ],
    [2, [{ from: 1, font: 7 }]],
  ])
})
