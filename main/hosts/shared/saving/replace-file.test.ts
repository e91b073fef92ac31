import { existsSync, mkdirSync, mkdtempSync, readFileSync, readdirSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { UnsoundFileError } from '../../../../common'
import { NO_FILE, replaceFile, writtenState, type KnownFile } from '.'

let folder: string
beforeEach(() => void (folder = mkdtempSync(join(tmpdir(), 'dovetrail-test-'))))
afterEach(() => rmSync(folder, { recursive: true, force: true }))

const readBack = async (): Promise<void> => undefined

async function known(path: string, text: string): Promise<KnownFile> {
  writeFileSync(path, text)
  return { diskState: await writtenState(path, Buffer.from(text)) }
}

test('a change that comes while the new bytes are made is asked about, too, and each consent is for one change', async () => {
  const path = join(folder, 'a.txt')
  const file = await known(path, 'old')
  const others = ['first change', 'second', undefined]
  const lost: string[] = []
  const save = (consents: boolean[]): Promise<boolean> =>
    replaceFile(path, file, {
      async makeBytes() {
        const change = others.shift()
        if (change) writeFileSync(path, change)
        return Buffer.from('mine')
      },
      readBack,
      async whenChanged() {
        lost.push(readFileSync(path, 'utf8'))
        return consents.shift()!
      },
    })
  expect(await save([true, false])).toBe(false)
  expect([lost, readFileSync(path, 'utf8')]).toEqual([['first change', 'second'], 'second'])
  expect(await save([true])).toBe(true)
  expect(readFileSync(path, 'utf8')).toBe('mine')
  expect(await save([])).toBe(true)
  expect(readdirSync(folder)).toEqual(['a.txt'])
})

test('a file that came where none was is not replaced unasked', async () => {
  const path = join(folder, 'a.txt')
  const replacement = { makeBytes: async () => Buffer.from('mine'), readBack, whenChanged: async () => false }
  expect(await replaceFile(path, { diskState: NO_FILE }, replacement)).toBe(true)
  expect(await replaceFile(path, { diskState: NO_FILE }, replacement)).toBe(false)
})

test('a file that went with its drive is not written into the empty folder that stays', async () => {
  const path = join(folder, 'a.txt')
  const { diskState } = await known(path, 'old')
  const replacement = { makeBytes: async () => Buffer.from('mine'), readBack, whenChanged: async () => true }
  rmSync(path)
  await expect(replaceFile(path, { diskState: { ...diskState!, drive: -1 } }, replacement)).rejects.toMatchObject({ code: 'ENOENT' })
  expect(existsSync(path)).toBe(false)
  // Where the drive is still there, the user has only deleted the file.
  expect(await replaceFile(path, { diskState }, replacement)).toBe(true)

  const inner = join(folder, 'inner')
  mkdirSync(inner)
  const file = await known(join(inner, 'b.txt'), 'old')
  rmSync(inner, { recursive: true })
  await expect(replaceFile(join(inner, 'b.txt'), file, replacement)).rejects.toMatchObject({ code: 'ENOENT' })
})

test('what cannot be read back replaces nothing, and is kept safe where somebody can open it', async () => {
  const path = join(folder, 'a.txt')
  for (const [failure, code, keepings] of [
    [new UnsoundFileError('incomplete'), 'incomplete', 1],
    [new UnsoundFileError('unreadable'), 'unreadable', 0],
    [new TypeError('the check itself broke down'), 'incomplete', 1],
  ] as const) {
    const file = await known(path, 'old')
    const keepSafe = vi.fn(async () => undefined)
    const save = replaceFile(path, file, {
      makeBytes: async () => Buffer.from('mine'),
      readBack: () => Promise.reject(failure),
      whenChanged: async () => true,
      keepSafe,
    })
    await expect(save).rejects.toMatchObject({ code })
    expect([readFileSync(path, 'utf8'), keepSafe.mock.calls.length]).toEqual(['old', keepings])
  }
})
