import { mkdtempSync, readFileSync, readdirSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { RecoveryCopies, newCopyKey, newDraftName, offerCopy } from '.'
import type { RestoreAnswer } from './ask-to-restore'

test('after a save in place, nothing of it is offered as unsaved', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'recovery-test-'))
  try {
    const copies = new RecoveryCopies(folder, 'docx')
    const save = { by: 1, askedAt: copies.now() }
    await copies.keepSafe('/lease.docx', async () => new Uint8Array([1]), save.by, save.askedAt)
    await copies.clearRecoveryCopy('/lease.docx', save)
    expect(await copies.read('/lease.docx')).toBe(undefined)
  } finally {
    rmSync(folder, { recursive: true, force: true })
  }
})

test('what was written in place when the program ended is offered, though file and copy are of the same moment', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'recovery-test-'))
  try {
    const work = new Uint8Array([1, 2, 3])
    await new RecoveryCopies(folder, 'docx').keepSafe('/lease.docx', async () => work, 1, 1)
    const asked: boolean[] = []
    const offered = await offerCopy(new RecoveryCopies(folder, 'docx'), {
      document: '/lease.docx',
      owner: 1,
      file: { mtimeMs: Date.now(), size: 0, hash: 'half of the work' },
      read: async copy => copy,
      ask: async isFileNewer => {
        asked.push(isFileNewer)
        return 'restore' as const
      },
    })
    expect([asked, offered && [...offered.work]]).toEqual([[false], [...work]])
  } finally {
    rmSync(folder, { recursive: true, force: true })
  }
})

test('work that is kept in the moment in which others write the file counts as unsaved', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'recovery-test-'))
  const path = join(folder, 'lease.md')
  try {
    const copies = new RecoveryCopies(join(folder, 'copies'), 'md')
    // Most of them are of one moment, as disks tell it.
    for (let round = 0; round < 20; round++) {
      writeFileSync(path, 'saved')
      const diskState = { mtimeMs: statSync(path).mtimeMs, size: 5, hash: '' }
      await copies.write(
        path,
        async () => new Uint8Array([1]),
        1,
        copies.now(),
        async () => ({ path, diskState }),
      )
      expect(await copies.holdsMoreThan(path)).toBe(true)
    }
  } finally {
    rmSync(folder, { recursive: true, force: true })
  }
})

test('work that goes on after the question was put off is kept too, and what was put off is offered when that is done', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'recovery-test-'))
  const document = '/lease.pptx'
  const work = (number: number) => async () => new Uint8Array([number])
  const open = async (answer: RestoreAnswer) => {
    const copies = new RecoveryCopies(folder, 'pptx')
    const read = async (copy: Uint8Array) => copy
    const file = { mtimeMs: 0, size: 0, hash: '' }
    const restored = await offerCopy(copies, { document, owner: 2, file, read, ask: async () => answer })
    return { copies, restored: restored && [...restored.work] }
  }
  try {
    await new RecoveryCopies(folder, 'pptx').write(document, work(1), 1)
    for (const later of [2, 3]) {
      const { copies } = await open('later')
      expect(await copies.write(document, async () => undefined, 2)).toBe(false)
      expect(await copies.write(document, work(later), 2)).toBe(true)
    }
    expect((await open('restore')).restored).toEqual([3])
    for (const earlier of [2, 1]) {
      await open('discard')
      expect((await open('restore')).restored).toEqual([earlier])
    }
    await open('discard')
    expect(readdirSync(folder)).toEqual([])
  } finally {
    rmSync(folder, { recursive: true, force: true })
  }
})

test('what an earlier run has left outlives a document that takes the place of its own, until the user decides', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'recovery-test-'))
  const work = (number: number) => async () => new Uint8Array([number])
  try {
    await new RecoveryCopies(folder, 'docx').write('/lease.docx', work(1), 1)
    const copies = new RecoveryCopies(folder, 'docx')
    await copies.write('/letter.docx', work(2), 5)
    const save = { by: 5, askedAt: copies.now() }
    await copies.write('/letter.docx', work(3), 5)
    for (const name of ['/letter.docx', '/lease.docx']) await copies.clearRecoveryCopy(name, save)
    await copies.takeAlong('/letter.docx', '/lease.docx', 5)
    expect([...(await copies.read('/lease.docx'))!.bytes]).toEqual([3])
    await copies.clearRecoveryCopy('/lease.docx', { by: 5, askedAt: copies.now() })
    expect([...(await new RecoveryCopies(folder, 'docx').read('/lease.docx'))!.bytes]).toEqual([1])
  } finally {
    rmSync(folder, { recursive: true, force: true })
  }
})

test('a page that loads again and again does not fill the disk with work that is put off, and the newest is kept', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'recovery-test-'))
  try {
    const copies = new RecoveryCopies(folder, 'docx')
    for (let round = 1; round <= 25; round++) {
      await copies.write('/lease.docx', async () => new Uint8Array([round]), 1)
      copies.putOff('/lease.docx')
    }
    expect(readdirSync(folder)).toHaveLength(21)
    expect([...(await copies.read('/lease.docx'))!.bytes]).toEqual([25])
  } finally {
    rmSync(folder, { recursive: true, force: true })
  }
})

test('what is typed just after a document was renamed is kept in place of what was there before', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'recovery-test-'))
  const work = (number: number) => async () => new Uint8Array([number])
  try {
    const copies = new RecoveryCopies(folder, 'docx')
    await copies.write('/lease.docx', work(1), 1)
    void copies.move('/lease.docx', '/letter.docx')
    await copies.write('/letter.docx', work(2), 1)
    await copies.end()
    expect([...(await copies.read('/letter.docx'))!.bytes]).toEqual([2])
  } finally {
    rmSync(folder, { recursive: true, force: true })
  }
})

test('documents without a file are found again, whatever kind of file they are kept as', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'recovery-test-'))
  const open = () => new RecoveryCopies(folder, 'xlsx', document => (document.endsWith('.csv') ? 'csv' : 'xlsx'))
  const drafts = [newDraftName('Rents'), newDraftName('Rents.csv'), newDraftName()]
  try {
    for (const draft of drafts) await open().write(draft, async () => new Uint8Array([1]), 1)
    expect((await open().leftDrafts()).toSorted()).toEqual(drafts.toSorted())
  } finally {
    rmSync(folder, { recursive: true, force: true })
  }
})

test('a document that gets the name of another one leaves the unsaved work of that as it is', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'recovery-test-'))
  const work = (number: number) => async () => new Uint8Array([number])
  const [lease, letter] = ['/lease.docx', '/letter.docx']
  try {
    await new RecoveryCopies(folder, 'docx').write(letter, work(1), 1)
    const copies = new RecoveryCopies(folder, 'docx')
    await copies.write(lease, work(2), 5)
    copies.putOff(lease)
    await copies.write(lease, work(3), 5)
    await copies.move(lease, letter)
    const found: number[][] = []
    for (let copy = await copies.read(letter); copy; copy = await copies.read(letter)) {
      found.push([...copy.bytes])
      await copies.clearRecoveryCopy(letter)
    }
    expect([found, await copies.has(lease)]).toEqual([[[3], [2], [1]], false])
    // What has no copy takes none away.
    await copies.write(letter, work(4), 5)
    await copies.move(lease, letter)
    expect([...(await copies.read(letter))!.bytes]).toEqual([4])
  } finally {
    rmSync(folder, { recursive: true, force: true })
  }
})

test('what an earlier run has left is there still when a later copy fails', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'recovery-test-'))
  const work = (number: number) => async () => new Uint8Array([number])
  const next = () => new RecoveryCopies(folder, 'docx')
  try {
    await next().write('/lease.docx', work(1), 1)
    const noRoom = {
      get buffer(): ArrayBuffer {
        throw new Error('ENOSPC')
      },
    }
    await expect(next().write('/lease.docx', async () => noRoom as never, 2)).rejects.toThrow('ENOSPC')
    expect([...(await next().read('/lease.docx'))!.bytes]).toEqual([1])
  } finally {
    rmSync(folder, { recursive: true, force: true })
  }
})

test('the password opens a sealed copy also when the program was killed before its list knew that the copy is a new one', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'recovery-test-'))
  const list = `${folder}-docx.json`
  try {
    const keys = [await newCopyKey('secret'), await newCopyKey('secret')]
    const copies = new RecoveryCopies(folder, 'docx')
    for (const [index, key] of keys.entries()) {
      await copies.write(
        '/lease.docx',
        async () => new Uint8Array([index]),
        1,
        copies.now(),
        async () => ({ key }),
      )
    }
    const [[name, origin]] = Object.entries(JSON.parse(readFileSync(list, 'utf8')) as object) as [[string, object]]
    writeFileSync(list, JSON.stringify({ [name]: { ...origin, locks: keys.flatMap(({ locks }) => locks) } }))
    expect([...(await new RecoveryCopies(folder, 'docx').read('/lease.docx', 'secret'))!.bytes]).toEqual([1])
  } finally {
    for (const place of [folder, list]) rmSync(place, { recursive: true, force: true })
  }
})
