/*
 * Runs DocsSession against a hand-made bridge, engine and editor, and checks the paths it saves
 * under, the stage it shows and the recovery copies it writes. The helper openSession starts a
 * session, waits until the pending file has given it a path, and only then hands over the stub
 * editor. From there a test plays the user through type and the main process through rename, in
 * the middle of a save if it likes. The tests that need no editor build their session directly,
 * with just the engine method they expect to be called.
 */
import { expect, test, vi } from 'vitest'
import type { DocsApi } from '../../../bridge'
import type { DocsOpenResult } from '../../../main/hosts/docs/channels'
import type { DocsEditor } from '../editing/editor'
import type { Engine } from '../engine/engine'
import { DocsSession } from './session'

type Save = DocsApi['save']

/** What is not given listens to nothing. */
const apiWith = (given: Partial<DocsApi>): DocsApi =>
  new Proxy(given, { get: (parts, name) => parts[name as keyof DocsApi] ?? (() => () => undefined) }) as DocsApi
const WORDS = { untitled: () => '', someone: () => '', damaged: (name: string) => `${name} is damaged` }
const FILE = new Uint8Array(1)
/**
 * The session compares documents through eq, so two of these count as different even when nothing
 * sets them apart.
 */
const newDocument = () => ({ eq: () => false })

/** A session that has opened "/a.docx", what makes the program rename the file, and the user type. */
async function openSession(save: Save, writeRecovery?: DocsApi['writeRecovery']) {
  let renamed: Parameters<DocsApi['onRenamed']>[0] = () => undefined
  const api = apiWith({
    onRenamed: handler => ((renamed = handler), () => undefined),
    pendingOpen: async () => ({ path: '/a.docx', name: 'a.docx', data: FILE, hash: '', encrypted: false }),
    save,
    ...(writeRecovery && { writeRecovery }),
  })
  const session = new DocsSession({
    api,
    ...WORDS,
    engine: { open: async () => ({}) } as unknown as Engine,
  })
  const end = session.start()
  // start() does not hand back the opening as a promise, so the path is polled for.
  await expect.poll(() => session.work.state.path).toBe('/a.docx')
  let tell: () => void = () => undefined
  const editor = {
    view: { state: { doc: newDocument() } },
    read: async () => ({ version: editor.view.state.doc, content: new Uint8Array() }),
    missingFrom: async () => undefined,
    subscribe: (listener: () => void) => {
      // Kept when setEditor subscribes; until then tell does nothing.
      tell = listener
      return () => undefined
    },
  }
  session.setEditor(editor as unknown as DocsEditor)
  const type = (): void => {
    // The new document has to be in place before the listener runs, because the session reads it
    // from the view.
    editor.view.state = { doc: newDocument() }
    tell()
  }
  return { session, end, type, rename: () => renamed({ oldPath: '/a.docx', newPath: '/b.docx' }) }
}

test('a document that is renamed while it is saved goes on under its new name', async () => {
  // Refused: /a.docx fails, the same save tries again as /b.docx, and the second save makes the
  // third path. Accepted: one write under each name.
  for (const isRefused of [true, false]) {
    const paths: string[] = []
    const save: Save = async path => {
      paths.push(path)
      if (paths.length > 1) return { ok: true, passwordIntentPending: false }
      // Only the first write gets here, so the rename falls exactly between its start and its
      // reply.
      opened.rename()
      return isRefused ? { ok: false, error: 'not its name' } : { ok: true, passwordIntentPending: false }
    }
    const opened = await openSession(save)
    expect([await opened.session.work.save(), await opened.session.work.save()]).toEqual([true, true])
    expect(paths).toEqual(isRefused ? ['/a.docx', '/b.docx', '/b.docx'] : ['/a.docx', '/b.docx'])
    expect([opened.session.work.state.path, opened.session.work.state.failure]).toEqual(['/b.docx', undefined])
    opened.end()
  }
})

test('a file without a byte becomes a document that looks as new ones do', async () => {
  const look = { font: 'Garamond' }
  const session = new DocsSession({
    api: apiWith({
      pendingOpen: async () => ({ path: '/a.docx', name: 'a.docx', data: new Uint8Array(), hash: '', encrypted: false }),
      documentDefaults: async () => look,
    }),
    ...WORDS,
    engine: { blank: async (given: unknown) => given } as unknown as Engine,
  })
  const end = session.start()
  await expect.poll(() => session.store.snapshot.stage).toEqual({ kind: 'open', file: look })
  expect(session.work.state.path).toBe('/a.docx')
  end()
})

test('a document that its password opens, but that cannot be read, says so', async () => {
  const session = new DocsSession({
    api: apiWith({
      openWithPassword: async () => ({ ok: true, result: { path: '/a.docx', name: 'a.docx', data: FILE } as DocsOpenResult }),
    }),
    ...WORDS,
    engine: { open: () => Promise.reject(new Error('word/theme/theme1.xml')) } as unknown as Engine,
  })
  // openWithPassword returns at once in any other stage, and start() is not called here to reach
  // this one.
  session.store.change({ stage: { kind: 'password', path: '/a.docx', name: 'a.docx' } })
  await session.openWithPassword('secret')
  expect(session.store.snapshot.stage).toEqual({ kind: 'failed', message: 'a.docx is damaged' })
})

test('unsaved work is kept safe when the user rests: again where that failed, and after a save that was under way', async () => {
  let kept = 0
  let refuseSave: () => void = () => undefined
  const { session, end, type } = await openSession(
    () => new Promise(resolve => (refuseSave = () => resolve({ ok: false }))),
    async () => ({ ok: ++kept > 1 }),
  )
  vi.useFakeTimers()
  try {
    const after = async (ms: number): Promise<number> => (await vi.advanceTimersByTimeAsync(ms), kept)
    type()
    // Nothing after 1,999 ms, the refused copy at 2,000, one more try within the next 15 seconds,
    // and then no further copy, as the second one succeeded.
    expect([await after(1_999), await after(1), await after(15_000), await after(60_000)]).toEqual([0, 1, 2, 2])
    const saving = session.work.save()
    type()
    // While the save hangs, no copy is written, however long the user rests.
    expect(await after(60_000)).toBe(2)
    refuseSave()
    await saving
    expect(await after(2_000)).toBe(3)
  } finally {
    vi.useRealTimers()
    end()
  }
})
