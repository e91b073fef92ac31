// What can happen to the file of an open document happens to all kinds of documents, and none of them may lose anything.

import { execFileSync } from 'node:child_process'
import { cpSync, existsSync, mkdirSync, readFileSync, readdirSync, renameSync, rmSync, utimesSync, writeFileSync } from 'node:fs'
import { basename, dirname, join } from 'node:path'
import { setImmediate as nextTurn } from 'node:timers/promises'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { findLeftWork, offerLeftWork } from '../../main/hosts/shared'
import { DOCUMENT } from '../../main/hosts/shared/channels'
import { openDesk, type Desk } from '../fakes/desk'
import type { FakePage } from '../fakes/runtime'
import { DOCUMENT_KINDS, type OpenDocument } from './document-kinds'

const [YES, NO, LATER] = [0, 1, 2]
/** Of unsaved work. */
const FOLDERS = {
  docs: 'docs-autosave',
  markdown: 'markdown-unsaved',
  sheets: 'sheets-autosave',
  slides: 'slides-autosave',
  pdf: 'pdf-autosave',
}

describe.each(DOCUMENT_KINDS)('$kind', documents => {
  let desk: Desk<FakePage>
  let path: string
  beforeEach(async () => {
    desk = await openDesk({ kind: documents.kind, createHost: shell => documents.createHost(shell), createTab: page => page })
    mkdirSync(desk.path('matter'))
    path = await file(`matter/lease.${documents.extension}`, 'saved')
    vi.spyOn(console, 'error').mockReturnValue()
  })
  afterEach(async () => {
    vi.useRealTimers()
    vi.restoreAllMocks()
    await desk.dispose()
  })

  async function file(name: string, word: string): Promise<string> {
    return desk.file(name, await documents.file(word))
  }
  const wordIn = (place: string): Promise<string> => documents.wordIn(readFileSync(place))
  const open = async (place = path): Promise<OpenDocument> => documents.open(desk.runtime, await desk.openTab(place), place)
  const isBeingWritten = (): boolean => readdirSync(dirname(path)).some(name => name.endsWith('.tmp'))

  /** Unsaved work is on disk when it resolves. */
  async function keep(document: OpenDocument, word = 'mine', number = 1): Promise<void> {
    await document.keep(word)
    expect(desk.kept(FOLDERS[documents.kind]).filter(name => !name.endsWith('.pdf'))).toHaveLength(number)
  }

  /** The next start, which asks what the user wants back. Answers the names in that question, and the pages that it opens. */
  async function startAgain(answer = YES): Promise<{ asked: string[]; pages: FakePage[] }> {
    await desk.restart()
    desk.runtime.shown.message.splice(0)
    desk.runtime.answers.message.splice(0, Infinity, answer)
    await offerLeftWork(desk.shell, await findLeftWork(desk.shell))
    const asked = desk.runtime.shown.message.flatMap(({ detail = '' }) => detail.split('\n\n')[0]!.split('\n'))
    return { asked, pages: [...desk.shell.window!.views()] as FakePage[] }
  }

  test('a file that is renamed while it is saved is there once, and its next save asks nothing', async () => {
    const document = await open()
    const saving = document.save('mine')
    while (!isBeingWritten()) await nextTurn()
    const renamed = join(dirname(path), `other.${documents.extension}`)
    renameSync(path, renamed)
    desk.shell.documents.fileRenamed(path, renamed)
    expect(await saving).toBe(true)
    expect([readdirSync(dirname(path)), await wordIn(renamed)]).toEqual([[basename(renamed)], 'mine'])
  })

  // No PDF comes without a page.
  test.skipIf(documents.kind === 'pdf')('a file without a byte, as desktops make new documents, is a blank one', async () => {
    const place = desk.file(`new.${documents.extension}`, '')
    const document = await open(place)
    expect([document.shown, readFileSync(place).length]).toEqual(['', 0])
    expect([await document.save('mine'), await wordIn(place)]).toEqual([true, 'mine'])
  })

  test('what others have written is replaced only if the user wants it', async () => {
    const document = await open()
    await file(`matter/lease.${documents.extension}`, 'theirs')
    desk.runtime.answers.message.push(NO)
    expect([await document.save('mine'), await wordIn(path)]).toEqual([false, 'theirs'])
    // Who saves and goes on writing in a new line has not agreed.
    for (const { defaultButton, cancelButton } of desk.runtime.shown.message) expect(defaultButton).toBe(cancelButton)
  })

  // Texts are looked at whenever their page gets the keyboard.
  test.skipIf(documents.kind === 'markdown')(
    'who opens a file again sees what others have written, unless his own work is unsaved',
    async () => {
      await open()
      const [page] = desk.shell.window!.views() as FakePage[]
      const reload = vi.spyOn(page!, 'reload')
      const openAgain = async (): Promise<string> => {
        reload.mockClear()
        await desk.shell.documents.open(path)
        return reload.mock.calls.length > 0 ? (await documents.open(desk.runtime, page!, path)).shown : 'as before'
      }
      expect(await openAgain()).toBe('as before')
      await file(`matter/lease.${documents.extension}`, 'theirs')
      page!.answers.set(DOCUMENT.questions.unsavedWork, () => true)
      expect(await openAgain()).toBe('as before')
      page!.answers.set(DOCUMENT.questions.unsavedWork, () => false)
      expect([await openAgain(), await openAgain()]).toEqual(['theirs', 'as before'])
    },
  )

  test('a file that was deleted is written again, and a folder that has gone is told', async () => {
    const document = await open()
    rmSync(path)
    expect([await document.save('mine'), await wordIn(path)]).toEqual([true, 'mine'])
    rmSync(dirname(path), { recursive: true })
    expect([await document.save('mine'), existsSync(dirname(path))]).toEqual([false, false])
  })

  test('on a full disk the old file stays whole, and is saved when there is room again', async ({ skip }) => {
    const disk = desk.path('disk')
    mkdirSync(disk)
    try {
      execFileSync('mount', ['-t', 'tmpfs', '-o', 'size=256k', 'tmpfs', disk], { stdio: 'ignore' })
    } catch {
      return skip('only root may make a small disk')
    }
    try {
      const place = await file(`disk/lease.${documents.extension}`, 'saved')
      const document = await open(place)
      expect(() => writeFileSync(join(disk, 'others'), Buffer.alloc(300_000))).toThrow(/ENOSPC/)
      expect([await document.save('mine'), await wordIn(place)]).toEqual([false, 'saved'])
      rmSync(join(disk, 'others'))
      expect([await document.save('mine'), await wordIn(place)]).toEqual([true, 'mine'])
      expect(readdirSync(disk)).toEqual([basename(place)])
    } finally {
      execFileSync('umount', [disk])
    }
  })

  test('a tab that is let go while its document is saved leaves a whole file and nothing else', async () => {
    const document = await open()
    const [page] = desk.shell.window!.views()
    const saving = document.save('mine')
    while (!isBeingWritten()) await nextTurn()
    desk.runtime.answers.message.push(NO)
    await desk.shell.closeTab(desk.shell.tabOfView(page!)!.id)
    const isSaved = await saving.catch(() => false)
    expect([await wordIn(path), readdirSync(dirname(path))]).toEqual([isSaved ? 'mine' : 'saved', [basename(path)]])
  })

  test('what was still on its way from the page when its tab is closed is asked about', async () => {
    const document = await open()
    const [page] = desk.shell.window!.views() as FakePage[]
    page!.answers.set(DOCUMENT.questions.unsavedWork, async () => {
      await document.keep('mine')
      return true
    })
    const CANCEL = 2
    desk.runtime.answers.message.push(CANCEL)
    await desk.shell.closeTab(desk.shell.tabOfView(page!)!.id)
    expect([desk.runtime.shown.message.length, page!.isDestroyed]).toEqual([1, false])
  })

  test('what a page that hangs had told is offered when its document opens next', async () => {
    await keep(await open())
    const [page] = desk.shell.window!.views() as FakePage[]
    page!.answers.set(DOCUMENT.questions.unsavedWork, () => new Promise(() => undefined))
    const [CLOSE_ANYWAY, CANCEL] = [0, 1]
    for (const answer of [CANCEL, CLOSE_ANYWAY]) {
      desk.runtime.answers.message.push(answer)
      vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
      const closing = desk.shell.closeTab(desk.shell.tabOfView(page!)!.id)
      for (let patience = 0; patience < 3; patience++) await vi.advanceTimersByTimeAsync(2_000)
      vi.useRealTimers()
      await closing
      expect(page!.isDestroyed).toBe(answer === CLOSE_ANYWAY)
    }
    expect((await startAgain()).asked).toEqual([basename(path)])
  })

  test('what a save was just writing when the program was killed is offered', async () => {
    const document = await open()
    await keep(document)
    const saving = document.save('mine')
    while (!isBeingWritten()) await nextTurn()
    // The disk as it is now.
    const { folders } = desk.runtime.program
    const copy = `${folders.temporary}-then`
    for (const name of ['userData', 'documents'] as const)
      cpSync(folders[name], join(copy, name), { recursive: true, preserveTimestamps: true })
    await saving
    await desk.shell.stopEditors()
    for (const name of ['userData', 'documents'] as const) {
      rmSync(folders[name], { recursive: true })
      cpSync(join(copy, name), folders[name], { recursive: true, preserveTimestamps: true })
    }
    rmSync(copy, { recursive: true })
    const { asked, pages } = await startAgain()
    expect([asked, await wordIn(path)]).toEqual([[basename(path)], 'saved'])
    expect((await documents.open(desk.runtime, pages[0]!, path)).shown).toBe('mine')
  })

  test('unsaved work is offered like any other when its file only has a later time', async () => {
    await keep(await open())
    const later = Date.now() / 1000 + 300
    utimesSync(path, later, later)
    const { asked, pages } = await startAgain()
    expect([asked, (await documents.open(desk.runtime, pages[0]!, path)).shown]).toEqual([[basename(path)], 'mine'])
    // The answer at the start is enough.
    expect(desk.runtime.shown.message).toHaveLength(1)
  })

  test('what was saved or undone is not offered, and what comes after that is', async () => {
    const document = await open()
    const [page] = desk.shell.window!.views() as FakePage[]
    await keep(document)
    // A copy may still be on its way when the last change is undone.
    const late = document.keep('undone')
    desk.runtime.tell(page!, DOCUMENT.messages.reportUnsaved, false)
    await late
    await expect.poll(() => desk.kept(FOLDERS[documents.kind])).toEqual([])
    await keep(document)
    const { asked, pages } = await startAgain()
    expect([asked, (await documents.open(desk.runtime, pages[0]!, path)).shown]).toEqual([[basename(path)], 'mine'])
  })

  test('restored work that the user does not save is not offered again', async () => {
    await keep(await open())
    const { pages } = await startAgain()
    await documents.open(desk.runtime, pages[0]!, path)
    desk.runtime.answers.message.splice(0, Infinity, NO)
    await desk.shell.closeTab(desk.shell.tabOfView(pages[0]!)!.id)
    expect([(await startAgain()).asked, await wordIn(path)]).toEqual([[], 'saved'])
  })

  test('a file opens though what was kept of its unsaved work came to harm', async () => {
    await keep(await open())
    await desk.restart()
    const folder = join(desk.runtime.program.folders.userData, FOLDERS[documents.kind])
    for (const name of readdirSync(folder)) writeFileSync(join(folder, name), readFileSync(join(folder, name)).subarray(0, 9))
    desk.runtime.answers.message.splice(0, Infinity, YES)
    expect((await open()).shown).toBe('saved')
  })

  test('restored work does not replace what others have saved meanwhile unasked', async () => {
    const document = await open()
    await file(`matter/lease.${documents.extension}`, 'theirs')
    const earlier = Date.now() / 1000 - 10
    utimesSync(path, earlier, earlier)
    await keep(document)
    const { asked, pages } = await startAgain()
    expect(asked).toEqual([basename(path)])
    const restored = await documents.open(desk.runtime, pages[0]!, path)
    expect(restored.shown).toBe('mine')
    desk.runtime.answers.message.splice(0, Infinity, NO)
    expect([await restored.save('mine'), await wordIn(path)]).toEqual([false, 'theirs'])
  })

  test('unsaved work follows a file that was renamed or moved meanwhile, or whose folder was', async () => {
    mkdirSync(desk.path('archive/2026'), { recursive: true })
    for (const [place, isFound] of [
      [`matter/claim.${documents.extension}`, true],
      [`matter (closed)/claim.${documents.extension}`, true],
      // Too far away for the question at the start: who opens it is asked.
      [`archive/2026/claim.${documents.extension}`, false],
    ] as const) {
      await keep(await open())
      const now = desk.path(place)
      if (!existsSync(dirname(now))) renameSync(dirname(path), dirname(now))
      if (!existsSync(now)) renameSync(path, now)
      const { asked, pages } = await startAgain(isFound ? YES : LATER)
      if (isFound) expect(asked).toEqual([basename(now)])
      desk.runtime.answers.message.splice(0, Infinity, YES)
      const restored = await (isFound ? documents.open(desk.runtime, pages[0]!, now) : open(now))
      expect(restored.shown, place).toBe('mine')
      expect([await restored.save('mine'), await wordIn(now)], place).toEqual([true, 'mine'])
      path = now
      writeFileSync(path, await documents.file('saved'))
      await desk.restart()
    }
  })

  test('unsaved work on a drive that is away at the start waits for it', async ({ skip }) => {
    const [drive, place] = [desk.path('drive'), desk.path('connected')]
    for (const folder of [drive, place]) mkdirSync(folder)
    const connect = (): unknown => execFileSync('mount', ['--bind', drive, place], { stdio: 'ignore' })
    try {
      execFileSync('mount', ['-t', 'tmpfs', '-o', 'size=1m', 'tmpfs', drive], { stdio: 'ignore' })
    } catch {
      return skip('only root may connect drives')
    }
    try {
      connect()
      const lease = await file(`connected/lease.${documents.extension}`, 'saved')
      await keep(await open(lease))
      await desk.restart()
      execFileSync('umount', [place])
      expect((await startAgain()).asked).toEqual([])
      // Another file that is the same.
      expect([(await open()).shown, desk.runtime.shown.message]).toEqual(['saved', []])
      connect()
      const { asked, pages } = await startAgain()
      expect([asked, (await documents.open(desk.runtime, pages[0]!, lease)).shown]).toEqual([[basename(lease)], 'mine'])
      await desk.shell.stopEditors()
      // Something may still be read from it.
      execFileSync('umount', ['--lazy', place])
    } finally {
      execFileSync('umount', [drive])
    }
  })

  test('unsaved work of a deleted file does not take the place of that of its copy', async () => {
    const copy = await file(`matter/copy.${documents.extension}`, 'saved')
    await keep(await open())
    await keep(await open(copy), 'other', 2)
    rmSync(path)
    const { asked, pages } = await startAgain()
    expect(asked.toSorted()).toEqual([basename(copy), basename(path)])
    const shown: string[] = []
    for (const page of pages) shown.push((await documents.open(desk.runtime, page)).shown)
    expect(shown.toSorted()).toEqual(['mine', 'other'])
  })

  test('unsaved work of a file that has been deleted is offered all the same', async () => {
    await keep(await open())
    rmSync(dirname(path), { recursive: true })
    const { asked, pages } = await startAgain()
    expect(asked).toEqual([basename(path)])
    expect((await documents.open(desk.runtime, pages[0]!)).shown).toBe('mine')
    expect(existsSync(path)).toBe(false)
  })
})
