import fs, {
  chmodSync,
  existsSync,
  lstatSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  readdirSync,
  rmSync,
  statSync,
  symlinkSync,
  truncateSync,
  utimesSync,
  writeFileSync,
} from 'node:fs'
import promises from 'node:fs/promises'
import { syncBuiltinESMExports } from 'node:module'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { threadId } from 'node:worker_threads'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import {
  SecretFile,
  kestroSafeFileName,
  makeUserFolder,
  nameUntitled,
  readAppSettings,
  readPlainFile,
  readWholeFile,
  removeInterruptedWrites,
  writeAppSettings,
  withNewFile,
  writeFileAtomic,
  writeNewFile,
} from '.'

let folder: string
beforeEach(() => void (folder = mkdtempSync(join(tmpdir(), 'dovetrail-test-'))))
afterEach(() => rmSync(folder, { recursive: true, force: true }))

test('titles become names that every file system takes', () => {
  for (const [title, name] of [
    ['.docx', 'document.docx'],
    ['', 'document.docx'],
    [undefined, 'document.docx'],
    ['a/b: "c"?.docx ', 'a b c.docx'],
    ['../../etc/passwd', 'etc passwd'],
    ['CON.txt', 'CON_.txt'],
    ['lpt1', 'lpt1_'],
    ['aux.v2.docx', 'aux_.v2.docx'],
    ['Conto.docx', 'Conto.docx'],
    [' .. a ... b . ', 'a b'],
    [`${'x'.repeat(119)}. y.pdf`, `${'x'.repeat(119)}.pdf`],
    ['v1.2 final', 'v1.2 final'],
    ['Invoice \u202efdp.exe.md', 'Invoice fdp.exe.md'],
    [`${'я'.repeat(130)}.docx`, `${'я'.repeat(100)}.docx`],
  ] as const)
    expect(kestroSafeFileName(title), String(title)).toBe(name)
})

test('a taken name gets a number before its extension, and nothing stands there before the file is whole', async () => {
  for (const name of ['Report.docx', 'Report-2.docx', 'Notes']) writeFileSync(join(folder, name), '')
  expect(await writeNewFile(folder, 'Report.docx', '')).toBe(join(folder, 'Report-3.docx'))
  const notes = await Promise.all(['a', 'b'].map(text => writeNewFile(folder, 'Notes', text)))
  expect(notes.toSorted()).toEqual([join(folder, 'Notes-2'), join(folder, 'Notes-3')])
  expect(notes.map(path => readFileSync(path, 'utf8'))).toEqual(['a', 'b'])

  const seen: string[][] = []
  const claim = await withNewFile(folder, 'Claim.pdf', async path => {
    seen.push(readdirSync(folder).filter(name => name.startsWith('Claim')))
    // Another program is faster.
    if (seen.length === 1) writeFileSync(path, 'theirs')
    await writeFileAtomic(path, 'ours')
    return path
  })
  expect(seen).toEqual([[], ['Claim.pdf']])
  expect([join(folder, 'Claim.pdf'), claim].map(path => readFileSync(path, 'utf8'))).toEqual(['theirs', 'ours'])

  // A failure for another reason is none of the name.
  const failing = withNewFile(folder, 'Bill.pdf', async () => {
    mkdirSync(folder)
  })
  await expect(failing).rejects.toThrow('EEXIST')
  expect(readdirSync(folder).filter(name => /Bill|tmp/.test(name))).toEqual([])
})

test('on a disk without hard links a new file is written all the same, and takes the place of none', async () => {
  const { link } = promises
  try {
    // Linux on a memory stick, a share on the network, and Windows on a memory stick.
    for (const code of ['EPERM', 'ENOTSUP', 'EISDIR']) {
      promises.link = () => Promise.reject(Object.assign(new Error(code), { code }))
      syncBuiltinESMExports()
      const paths = [await writeNewFile(folder, `${code}.docx`, 'one'), await writeNewFile(folder, `${code}.docx`, 'two')]
      expect(paths.map(path => readFileSync(path, 'utf8'))).toEqual(['one', 'two'])
    }
    expect(readdirSync(folder)).toHaveLength(6)
  } finally {
    promises.link = link
    syncBuiltinESMExports()
  }
})

test('a blank file is named after its first words, and never takes the place of another', async () => {
  const untitled = join(folder, 'Untitled.xlsx')
  for (const [words, name] of [
    ['Sales: North / 2026.', 'Sales North 2026.xlsx'],
    ['Taken', 'Taken-2.xlsx'],
    ['x'.repeat(50), `${'x'.repeat(40)}.xlsx`],
    [' ./. ', undefined],
    ['Untitled', undefined],
    ['Aux', 'Aux_.xlsx'],
  ] as const) {
    writeFileSync(untitled, words)
    writeFileSync(join(folder, 'Taken.xlsx'), 'other')
    const path = await nameUntitled(untitled, words)
    expect(path, words).toBe(name && join(folder, name))
    expect([readFileSync(path ?? untitled, 'utf8'), existsSync(untitled)]).toEqual([words, path === undefined])
  }
  expect(readFileSync(join(folder, 'Taken.xlsx'), 'utf8')).toBe('other')
})

test('a write replaces the file whole, and a refused one leaves it and nothing beside it', async () => {
  const target = join(folder, `${'long '.repeat(49)}.docx`)
  await writeFileAtomic(target, 'one')
  await writeFileAtomic(target, new Uint8Array([50]))
  expect(readFileSync(target, 'utf8')).toBe('2')
  mkdirSync(join(folder, 'taken', 'inside'), { recursive: true })
  await expect(writeFileAtomic(join(folder, 'taken'), 'x')).rejects.toThrow()
  expect(readdirSync(folder)).toHaveLength(2)
})

test('what a killed program has left beside a file goes, and nothing else', async () => {
  const target = join(folder, 'a.docx')
  const names = ['.a.docx.00ff00ff00ff.tmp', '.a.docx.0123456789ab.tmp', '.a.docx.notes.tmp', '.b.docx.0123456789ab.tmp']
  for (const name of names) writeFileSync(join(folder, name), '')
  for (const name of names.slice(1)) utimesSync(join(folder, name), 1, 1)
  await removeInterruptedWrites(target)
  expect(readdirSync(folder).toSorted()).toEqual(names.toSpliced(1, 1))
})

test('what a killed program has left of its settings is used up by the next write', () => {
  writeFileSync(join(folder, `.settings.json.${threadId.toString(16).padStart(12, '0')}.tmp`), '{ "theme": "dark", "langu')
  writeAppSettings(join(folder, 'settings.json'), { a: 1 })
  expect(readdirSync(folder)).toEqual(['settings.json'])
  expect(readAppSettings(join(folder, 'settings.json'))).toEqual({ a: 1 })
})

test('settings are kept also while a scanner reads the old ones, which Windows does not let go then', () => {
  const path = join(folder, 'settings.json')
  writeAppSettings(path, { a: 1 })
  const { renameSync } = fs
  let refusals = 2
  fs.renameSync = (from, to) => {
    if (refusals-- > 0) throw Object.assign(new Error('EPERM'), { code: 'EPERM' })
    renameSync(from, to)
  }
  syncBuiltinESMExports()
  try {
    writeAppSettings(path, { a: 2 })
  } finally {
    fs.renameSync = renameSync
    syncBuiltinESMExports()
  }
  expect(readAppSettings(path)).toEqual({ a: 2 })
})

test('a link stays a link, and rights stay as narrow as they were', async () => {
  writeFileSync(join(folder, 'real.docx'), 'old', { mode: 0o600 })
  symlinkSync(join(folder, 'real.docx'), join(folder, 'link.docx'))
  await writeFileAtomic(join(folder, 'link.docx'), 'new')
  expect(lstatSync(join(folder, 'link.docx')).isSymbolicLink()).toBe(true)
  expect(readFileSync(join(folder, 'real.docx'), 'utf8')).toBe('new')
  expect(statSync(join(folder, 'real.docx')).mode & 0o777).toBe(0o600)
})

test('a file whose link has lost its target is written where it was, or not at all', async () => {
  const [drive, link] = [join(folder, 'drive'), join(folder, 'link.docx')]
  mkdirSync(drive)
  symlinkSync(join('drive', 'a.docx'), link)
  await writeFileAtomic(link, 'new')
  expect(readFileSync(join(drive, 'a.docx'), 'utf8')).toBe('new')
  rmSync(drive, { recursive: true })
  await expect(writeFileAtomic(link, 'newer')).rejects.toThrow('ENOENT')
  expect(readdirSync(folder)).toEqual(['link.docx'])
})

test.skipIf(process.getuid?.() === 0)(
  'a file in a folder that takes no new files is written in place, with a copy kept meanwhile',
  async () => {
    const locked = join(folder, 'locked')
    mkdirSync(locked)
    writeFileSync(join(locked, 'a.txt'), 'old')
    chmodSync(locked, 0o500)
    await expect(writeFileAtomic(join(locked, 'a.txt'), 'new')).rejects.toThrow()
    const steps: string[] = []
    const step = (name: string) => async (): Promise<void> => void steps.push(`${name}: ${readFileSync(join(locked, 'a.txt'), 'utf8')}`)
    await writeFileAtomic(join(locked, 'a.txt'), 'new', { beforeReplace: step('asked'), keepSafe: step('kept') })
    chmodSync(locked, 0o700)
    expect(steps).toEqual(['asked: old', 'kept: old'])
    expect(readFileSync(join(locked, 'a.txt'), 'utf8')).toBe('new')
  },
)

test('what the caller refuses is not written in place, either, whatever kept him from it', async () => {
  const path = join(folder, 'a.txt')
  writeFileSync(path, 'old')
  const refused = Object.assign(new Error('the list beside it cannot be written'), { code: 'EACCES' })
  const options = { beforeReplace: () => Promise.reject(refused), keepSafe: async () => undefined }
  await expect(writeFileAtomic(path, 'new', options)).rejects.toBe(refused)
  expect(readFileSync(path, 'utf8')).toBe('old')
})

test.skipIf(process.getuid?.() === 0)('what cannot be written at all fails for that reason, and leaves no copy', async () => {
  const [signed, locked] = [join(folder, 'signed.docx'), join(folder, 'locked')]
  writeFileSync(signed, 'old', { mode: 0o400 })
  mkdirSync(locked, { mode: 0o500 })
  const keepSafe = vi.fn(async () => undefined)
  for (const path of [signed, join(locked, 'new.docx')]) {
    await expect(writeFileAtomic(path, 'new', { keepSafe })).rejects.toMatchObject({ code: 'EACCES' })
  }
  expect(keepSafe).not.toHaveBeenCalled()
  expect(readFileSync(signed, 'utf8')).toBe('old')
})

test('a file that is longer than memory can hold is refused, and does not end the program', async () => {
  const path = join(folder, 'long.pptx')
  writeFileSync(path, '')
  truncateSync(path, 2 ** 31)
  for (const read of [readWholeFile, readPlainFile]) await expect(read(path)).rejects.toMatchObject({ code: 'ERR_FS_FILE_TOO_LARGE' })
})

test('settings are merged in place, and a damaged file is kept', () => {
  const path = join(folder, 'app-settings.json')
  writeAppSettings(path, { language: 'pt', theme: 'dark' })
  writeAppSettings(path, { language: 'en', seen: true })
  expect(readFileSync(path, 'utf8')).toBe('{\n  "language": "en",\n  "theme": "dark",\n  "seen": true\n}')
  writeFileSync(path, '{"language": "en", ')
  expect(readAppSettings(path)).toEqual({})
  writeAppSettings(path, { theme: 'light' })
  expect(readAppSettings(path)).toEqual({ theme: 'light' })
  expect(readFileSync(`${path}.damaged`, 'utf8')).toBe('{"language": "en", ')
  writeFileSync(path, '[1]')
  expect(readAppSettings(path)).toEqual({})
})

test('a secret that was removed while the system still asked the user stays away, and only its owner can read the file', async () => {
  const path = join(folder, 'secret.bin')
  let isAllowed = (): void => undefined
  const asked = new Promise<void>(resolve => (isAllowed = resolve))
  const keeper = {
    encrypt: async (secret: string) => {
      await asked
      return Buffer.from(`sealed ${secret}`)
    },
    decrypt: async (bytes: Uint8Array) => Buffer.from(bytes).toString().slice('sealed '.length),
  }
  const file = new SecretFile(path, keeper)
  const changes = [file.write('a'), file.remove()]
  isAllowed()
  await Promise.all(changes)
  expect([await file.read(), await new SecretFile(path, keeper).read()]).toEqual([undefined, undefined])
  await file.write('b')
  expect([await new SecretFile(path, keeper).read(), statSync(path).mode & 0o777]).toEqual(['b', 0o600])
})

test('missing folders of the user are made, but none where a drive is gone or a file system refuses', async () => {
  const made = join(folder, 'a', 'b', 'c')
  await Promise.all([makeUserFolder(made), makeUserFolder(made)])
  expect(statSync(made).isDirectory()).toBe(true)

  writeFileSync(join(folder, 'note'), '')
  symlinkSync(join(folder, 'share'), join(folder, 'link'))
  for (const [path, code] of [
    [join(folder, 'note', 'x'), 'ENOTDIR'],
    // A share that has not been connected yet.
    [join(folder, 'link', 'x'), 'EEXIST'],
    ['/run/user/65533/gvfs/smb-share:server=office/New', 'ENOENT'],
    ['/media/somebody/STICK/New', 'ENOENT'],
    // It answers "no such file" for every new folder, as shares do.
    ['/proc/x/y', 'ENOENT'],
  ] as const) {
    await expect(makeUserFolder(path), path).rejects.toMatchObject({ code })
  }
  for (const path of ['/run/user/65533', '/media/somebody']) expect(existsSync(path), path).toBe(false)
})
