/*
 * Runs the choice of the state folder against real folders and real locks. The first test takes
 * one folder from usable to blocked and back, with a lock held in the spare meanwhile. The second
 * does the choice and the locking for a user without a name.
 */
import { existsSync, mkdirSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { nameUserOfComputer } from '../test/fakes/user-of-computer'
import { createLock } from './lock'
import { findStatePlace } from './state-place'

test('while its folder is in disorder the program runs elsewhere, and later starts find it there', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'place-test-'))
  const inTheWay = join(folder, 'lock')
  let spare: string | undefined
  try {
    expect(await findStatePlace(folder)).toBe(folder)
    // A directory where the lock file belongs makes the folder unusable, although it can still be
    // written to.
    mkdirSync(inTheWay)
    spare = await findStatePlace(folder)
    expect(spare).not.toBe(folder)
    const lock = createLock(spare)
    expect(await lock.take('')).toBe(true)
    rmSync(inTheWay, { recursive: true })
    // The own folder is usable again, but a held lock counts before that.
    expect(await findStatePlace(folder)).toBe(spare)
    lock.release()
    expect(await findStatePlace(folder)).toBe(folder)
    // Spares are removed without being waited for, hence the polling.
    await expect.poll(() => existsSync(spare!)).toBe(false)
  } finally {
    for (const made of [folder, spare]) if (made !== undefined) rmSync(made, { recursive: true, force: true })
  }
})

test('the program starts also for a user whom the system knows by a number alone, as in containers', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'place-test-'))
  nameUserOfComputer(null)
  // The folder is too deep for a socket, which lies in the temporary folder then.
  const place = join(folder, 'a'.repeat(120))
  const lock = createLock(place)
  try {
    // Awaited in order: the search makes the folder that the lock then needs.
    expect([await findStatePlace(place), await lock.take('')]).toEqual([place, true])
  } finally {
    lock.release()
    rmSync(folder, { recursive: true, force: true })
  }
})
