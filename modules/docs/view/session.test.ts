import { expect, test } from 'vitest'
import type { DocsApi } from '../../../bridge'
import type { DocsEditor } from '../editing/editor'
import type { Engine } from '../engine/engine'
import { DocsSession } from './session'

type Save = DocsApi['save']

/** A session that has opened "/a.docx", and what makes the program rename the file. */
async function openSession(save: Save) {
  let renamed: Parameters<DocsApi['onRenamed']>[0] = () => undefined
  // Methods not set below answer with a function that does nothing, which the session can keep and
  // call as an ending.
  const api = new Proxy({} as Partial<DocsApi>, {
    get: (parts, name) => parts[name as keyof DocsApi] ?? (() => () => undefined),
  })
  api.onRenamed = handler => {
    renamed = handler
    return () => undefined
  }
  api.pendingOpen = async () => ({ path: '/a.docx', name: 'a.docx', data: new Uint8Array(), hash: '', encrypted: false })
  api.save = save
  const errors: string[] = []
  const session = new DocsSession({
    api: api as DocsApi,
    untitled: () => '',
    showError: message => errors.push(message),
    engine: { open: async () => ({}) } as unknown as Engine,
  })
  const end = session.start()
  // Starting does not wait for the file, so the editor is set only once the path shows that it is
  // open.
  await expect.poll(() => session.state.path).toBe('/a.docx')
  const editor = { bytes: async () => ({ bytes: new Uint8Array(), doc: {} }), markSaved: () => undefined, subscribe: () => () => undefined }
  session.setEditor(editor as unknown as DocsEditor)
  return { session, end, errors, rename: () => renamed({ oldPath: '/a.docx', newPath: '/b.docx' }) }
}

test('a document that is renamed while it is saved goes on under its new name', async () => {
  for (const isRefused of [true, false]) {
    const paths: string[] = []
    const save: Save = async path => {
      paths.push(path)
      if (paths.length > 1) return { ok: true, passwordIntentPending: false }
      // Runs only after the session has been returned, so the constant below is already set.
      opened.rename()
      return isRefused ? { ok: false, error: 'not its name' } : { ok: true, passwordIntentPending: false }
    }
    const opened = await openSession(save)
    expect([await opened.session.save(), await opened.session.save()]).toEqual([true, true])
    // Refused, the first save tries a, finds the path changed and repeats with b; the second save
    // adds another b. Accepted, the first stops after a.
    expect(paths).toEqual(isRefused ? ['/a.docx', '/b.docx', '/b.docx'] : ['/a.docx', '/b.docx'])
    expect([opened.session.state.path, opened.errors]).toEqual(['/b.docx', []])
    opened.end()
  }
})
