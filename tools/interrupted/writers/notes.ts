import { existsSync, mkdirSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { MARKDOWN } from '../../../main/hosts/markdown/channels'
import { DOCUMENT } from '../../../main/hosts/shared/channels'
import { findLeftWork, offerLeftWork } from '../../../main/hosts/shared'
import { type Desk, documentsOf } from '../desk'
import { NEW, OLD, succeeds, type Writer } from './writer'

export const NOTE_WRITERS: readonly Writer[] = [
  {
    name: 'a note with another picture',
    async begin(desk) {
      const { save, insert } = await openNote(desk, 'case/notes.md', OLD)
      await save(`${OLD} ![](${await insert()})`)
      const text = `${NEW} ![](${await insert()})`
      return () => succeeds(save(text))
    },
    find: findNotes,
  },
  {
    name: 'a note and its pictures in another folder',
    async begin(desk) {
      const { save, insert } = await openNote(desk, 'case/notes.md', OLD)
      const text = `${NEW} ![](${await insert()})`
      await save(text)
      mkdirSync(desk.path('other'))
      desk.runtime.answers.save.push(desk.path('other/notes.md'))
      return () => succeeds(save(text, 'saveAs'))
    },
    find: findNotes,
  },
  {
    name: 'a new note',
    async begin(desk) {
      const { save, keep } = await openNote(desk)
      await keep(NEW)
      return () => succeeds(save(NEW))
    },
    find: findNotes,
  },
  {
    name: 'unsaved work in a new note',
    async begin(desk) {
      const { keep } = await openNote(desk)
      return async () => {
        await keep(NEW)
        return false
      }
    },
    find: findNotes,
  },
  {
    name: 'unsaved work in a note',
    async begin(desk) {
      const { keep } = await openNote(desk, 'case/notes.md', 'saved')
      await keep(OLD)
      return async () => {
        await keep(NEW)
        // It is tried again a little later, and nobody is told.
        return false
      }
    },
    find: findNotes,
  },
  {
    name: 'a picture that is put into a note',
    async begin(desk) {
      const { insert } = await openNote(desk, 'case/notes.md', OLD)
      return async () => (await insert()) !== null
    },
    find: async desk => ({ notes: await findNotes(desk), files: await documentsOf(desk) }),
  },
]

async function openNote(desk: Desk, name?: string, text = '') {
  const path = name === undefined ? undefined : desk.path(name)
  if (path) {
    mkdirSync(dirname(path), { recursive: true })
    writeFileSync(path, text)
  }
  const page = await desk.open('markdown', path)
  const { getDocument, save, saveImage } = MARKDOWN.requests
  await desk.runtime.ask(page, getDocument)
  let pictures = 0
  return {
    /** As the page does every few seconds. */
    keep: async (unsaved: string): Promise<void> => {
      desk.runtime.tell(page, DOCUMENT.messages.reportUnsaved, true)
      await desk.runtime.ask(page, MARKDOWN.requests.keepUnsaved, unsaved)
    },
    save: (saved: string, mode = 'save') => desk.runtime.ask(page, save, { text: saved, mode, suggestedName: 'letter' }),
    insert: () => desk.runtime.ask(page, saveImage, new Uint8Array(100).fill(++pictures), 'png') as Promise<string>,
  }
}

async function findNotes(desk: Desk): Promise<unknown> {
  const files = await documentsOf(desk)
  const names = Object.keys(files).filter(name => name.endsWith('.md'))
  const found = names.toSorted().map(async name => {
    const text = files[name]!
    const page = await desk.open('markdown', desk.path(name))
    const pictures = Array.from(text.matchAll(/\((assets\/[^)]+)\)/g), ([, source]) => join(dirname(desk.path(name)), source!))
    const { text: shown, unsavedText } = (await desk.runtime.ask(page, MARKDOWN.requests.getDocument)) as {
      text: string
      unsavedText?: string
    }
    return { name, text, shown: unsavedText ?? shown, missing: pictures.filter(path => !existsSync(path)).length }
  })
  const notes = await Promise.all(found)
  const before = new Set(desk.runtime.windows.pages())
  await offerLeftWork(desk.shell, await findLeftWork(desk.shell))
  const reopened = desk.runtime.windows.pages().filter(page => !before.has(page))
  return { notes, reopened: await Promise.all(reopened.map(page => desk.runtime.ask(page, MARKDOWN.requests.getDocument))) }
}
