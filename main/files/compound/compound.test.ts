import { expect, test } from 'vitest'
import { errorCode } from '../../../common'
import { CompoundFile, writeCompoundFile } from '.'

const SECTOR = 512
const LARGE = Buffer.alloc(10_000, 'large')
const SMALL = Buffer.alloc(200, 'small')

const file = () => writeCompoundFile({ Large: LARGE, Small: SMALL, 'Folder/Inner': SMALL })
const sectorAt = (number: number): number => (number + 1) * SECTOR

test('streams are found at the top, whatever their size and the letters of their names', () => {
  const container = new CompoundFile(file())
  expect(container.stream('large')).toEqual(LARGE)
  expect(container.stream('SMALL')).toEqual(SMALL)
  expect([container.has('Folder'), container.has('Inner'), container.stream('Inner')]).toEqual([true, false, undefined])
})

/** Where the header tells the first sector of the links, of the directory, and of the links between small sectors. */
const [LINKS, DIRECTORY, SMALL_LINKS] = [76, 48, 60]

test('a file that would lead its reader in a circle, or that is cut off, comes to an end', () => {
  const read = (change: (part: Buffer) => void, header: number): unknown => {
    const bytes = file()
    change(bytes.subarray(sectorAt(bytes.readInt32LE(header))))
    return lengthsIn(bytes)
  }
  /** Two sectors after the other name each other. */
  const pair = (links: Buffer): void => {
    for (let at = 1; at < SECTOR / 4; at++) links.writeInt32LE(at % 2 ? at + 1 : at - 1, at * 4)
  }
  /** Each entry has itself on one side and the next on the other. */
  const tangle = (directory: Buffer): void => {
    for (let entry = 1; entry < 4; entry++) {
      directory.writeInt32LE(entry, entry * 128 + 68)
      directory.writeInt32LE((entry % 3) + 1, entry * 128 + 72)
    }
  }
  expect(read(pair, LINKS)).toBe('damaged')
  expect(read(pair, SMALL_LINKS)).toBe('damaged')
  expect(read(tangle, DIRECTORY)).toEqual([10_000, 200])
  expect(lengthsIn(file().subarray(0, 3000))).toBe('damaged')
  expect(lengthsIn(Buffer.from('no container'))).toBe('damaged')
})

/** Or the code of the failure. */
function lengthsIn(bytes: Buffer): unknown {
  try {
    const container = new CompoundFile(bytes)
    return [container.stream('Large')?.length, container.stream('Small')?.length]
  } catch (error) {
    return errorCode(error)
  }
}
