/*
 * Runs real locks against each other over sockets in a temporary folder that is made anew for each
 * test. Child processes that kill themselves or exit halfway leave behind what a crash would.
 * Locks from `newLock` share one `received`, so a test sees what was handed over, but not to which
 * lock.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { existsSync, mkdirSync, mkdtempSync, readdirSync, rmSync, utimesSync } from 'node:fs'
import { createConnection } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { createLock, type Lock } from './lock'

let folder: string
let locks: Lock[]
let received: unknown[]

const newLock = (place = folder): Lock => {
  const lock = createLock(place)
  lock.received.listen(data => void received.push(data))
  locks.push(lock)
  return lock
}

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'lock-test-'))
  locks = []
  received = []
})

// Releasing comes first: outside Windows it works out the socket path again, which would bring a
// removed folder back.
afterEach(() => {
  for (const lock of locks) lock.release()
  rmSync(folder, { recursive: true, force: true })
})

test('the first start holds the lock of its folder, later ones hand it their data', async () => {
  // The second folder is too deep for a socket.
  for (const place of [folder, join(folder, 'a'.repeat(120))]) {
    // The listeners look `received` up when data comes, so the new array counts for the second
    // round too.
    received = []
    const first = newLock(place)
    expect(await first.take('first')).toBe(true)
    expect(await newLock(place).take({ path: '/cases/ж.docx' })).toBe(false)
    expect(received).toEqual([{ path: '/cases/ж.docx' }])
    first.release()
    expect(await newLock(place).take('third')).toBe(true)
  }
})

test('what comes after the claim of a starting program is heard when that listens', async () => {
  // Not `newLock`, which would listen at once and hide whether data waits for a late listener.
  const early = createLock(folder)
  locks.push(early)
  expect(await early.claim()).toBe(true)
  const second = newLock().take('second')
  expect(await newLock().claim()).toBe(false)
  expect(await early.take('')).toBe(true)
  // Still in time: `take` serves the waiting sockets in a `setImmediate`, which runs after this
  // continuation.
  early.received.listen(data => void received.push(data))
  expect(await second).toBe(false)
  expect(received).toEqual(['second'])
})

async function crashWithLock(): Promise<string> {
  const path = join(folder, 'lock')
  // SIGKILL leaves the child no chance to remove its socket, so the file stays with nobody behind
  // it.
  const script = `require('node:net').createServer().listen(${JSON.stringify(path)}, () => process.kill(process.pid, 'SIGKILL'))`
  await new Promise(resolve => spawn(process.execPath, ['-e', script]).once('exit', resolve))
  expect(existsSync(path)).toBe(true)
  return path
}

test('of many starts after a crash exactly one gets the lock', async () => {
  await crashWithLock()
  const starts = Array.from({ length: 8 }, () => newLock())
  // The browser of the first need not wait until the whole program is loaded.
  expect((await Promise.all(starts.map(lock => lock.claim()))).filter(Boolean)).toHaveLength(1)
  // The winner's second `claim` finds its own server and is true again; the other 7 of 8 hand over
  // their index.
  const results = await Promise.all(starts.map((lock, index) => lock.take(index)))
  expect(results.filter(Boolean)).toHaveLength(1)
  expect(received).toHaveLength(7)
})

test('where the rest of a crash cannot be replaced, as in a folder that is read-only, the start fails for that reason', async () => {
  const path = join(folder, 'lock')
  mkdirSync(path)
  await expect(newLock().take('')).rejects.toMatchObject({ syscall: 'rename', dest: path })
  // The failed rename has cleared away both the `.turn` folder and the socket under its
  // provisional name.
  expect(readdirSync(folder)).toEqual(['lock'])
})

test('a start that has died while it took the lock holds up the next one for a moment only', async () => {
  const turn = `${await crashWithLock()}.turn`
  mkdirSync(turn)
  // An age far above the 2000 ms allowed: the first attempt removes the folder and fails, the
  // second, 150 ms later, gets the lock.
  utimesSync(turn, 0, 0)
  expect(await newLock().take('')).toBe(true)
  expect(readdirSync(folder)).toEqual(['lock'])
})

test('a start that meets an ending program waits for its end', async () => {
  const ending = newLock()
  await ending.take('')
  ending.refuse()
  const next = newLock().take('next')
  // Refused at first, the next start pauses 150 ms, so a release after 50 ms is there for its
  // second attempt.
  setTimeout(() => ending.release(), 50)
  expect(await next).toBe(true)
  expect(received).toEqual([])
})

test('a start that dies while it speaks does no harm', async () => {
  const lock = newLock()
  await lock.take('')
  // Without the closing line break the piece is never parsed, and each socket gathers its own
  // text, so it cannot spoil the next message.
  const script = `require('node:net').createConnection(${JSON.stringify(join(folder, 'lock'))}).write('{"data":', () => process.exit())`
  await new Promise(resolve => spawn(process.execPath, ['-e', script]).once('exit', resolve))
  expect(await newLock().take('whole')).toBe(false)
  expect(received).toEqual(['whole'])
})

test('a start is answered while its own side is open, and heard when it has gone without waiting', async () => {
  const lock = newLock()
  await lock.claim()
  const hasty = createConnection(join(folder, 'lock'))
  await new Promise(resolve => hasty.write('{"data":"hasty"}\n', resolve))
  hasty.destroy()
  await once(hasty, 'close')
  // Only now is the first socket read: its line has waited in the buffer since `claim`, though the
  // sender is gone.
  await lock.take('')
  const patient = createConnection(join(folder, 'lock'))
  patient.write('{"data":"patient"}\n')
  expect(String((await once(patient, 'data'))[0])).toBe('taken')
  expect(received).toEqual(['hasty', 'patient'])
})
