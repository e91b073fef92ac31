// Files under names that nobody has yet.

import { errorCode } from '../../../common'

const CANDIDATES = 100_000

/**
 * Creates the first file that does not exist. `create` gets the numbers 0, 1, 2 … and must create its file exclusively; nothing
 * when every number is taken.
 */
export async function createFirstFree<Created>(create: (number: number) => Promise<Created>): Promise<Created | undefined> {
  for (let number = 0; number < CANDIDATES; number++) {
    try {
      return await create(number)
    } catch (error) {
      if (errorCode(error) !== 'EEXIST') throw error
    }
  }
  return undefined
}
