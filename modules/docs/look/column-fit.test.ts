import { expect, test } from 'vitest'
import { fitColumns } from './column-fit'

test('columns give way to a longer word in another', () => {
  for (const [wanted, least, most, expected] of [
    [[100, 100], [80, 0], 300, [100, 100]],
    // The table grows as far as it may, then those with room to spare give alike parts of it.
    [[100, 100], [150, 0], 300, [150, 100]],
    [[100, 100], [150, 0], 0, [150, 50]],
    [[100, 100, 100], [160, 40, 70], 330, [160, 80, 90]],
    // Nobody has enough.
    [[100, 100], [150, 90], 0, [150, 90]],
  ] as const)
    expect(fitColumns(wanted, least, most).map(Math.round)).toEqual(expected)
})
