import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { RecoveryCopies, offerCopy } from '.'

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
      fileTimeMs: Date.now(),
      read: async copy => copy,
      ask: async isFileNewer => {
        asked.push(isFileNewer)
        return 'restore'
      },
    })
    expect([asked, offered && [...offered]]).toEqual([[false], [...work]])
  } finally {
    rmSync(folder, { recursive: true, force: true })
  }
})
