// From the tab's file to its pages on the screen, through a password if need be; and from the marks back to the file.

import type { PdfApi } from '../../../bridge'
import { errorText, fileNameOf } from '../../../common'
import { DocumentWork } from '../../shared'
import type { ShownPdf } from '../engine/messages'
import { PdfReadError, startReader, type PdfReader } from '../engine/reader'
import { Marking } from '../marking/marking'
import { NO_CHANGES, hasChanges, saveRequestOf, type Changes } from '../marking/marks'
import { PageTexts } from '../reading/page-texts'
import { createViewState, type PdfDesk } from './desk'

/**
 * `tryPassword` leads to another `Opening`, which may be 'protected' again, so the caller can
 * simply show whatever comes back.
 */
export type Opening =
  | { state: 'open'; desk: PdfDesk }
  | { state: 'protected'; name: string; isRefused: boolean; tryPassword: (password: string) => Promise<Opening> }
  | { state: 'failed'; reason: string }

/**
 * Errors do not reach the caller as a rejection once the reader has started: they come back as the
 * state 'failed'. `show` is not used for the first opening, whose result is returned, but later,
 * when saving has changed the pages.
 */
export async function openPdf(api: PdfApi, show: (opening: Opening) => void): Promise<Opening> {
  // It starts while the file is on its way.
  const reader = startReader()
  try {
    const { path, bytes, unsaved } = await api.readFile()
    const author = await api.readUserName()
    const name = fileNameOf(path)
    // Doubles as `tryPassword`, with the bytes already read. It needs its own `catch`, because a
    // later attempt runs when the outer `try` is long over.
    const open = async (password?: string): Promise<Opening> => {
      try {
        const pdf = await reader.ask<'open'>({ do: 'open', bytes, password })
        const restored = unsaved === undefined ? undefined : (JSON.parse(unsaved) as Changes)
        return { state: 'open', desk: deskOf({ api, reader, pdf, path, author, restored, show }) }
      } catch (error) {
        // Only a missing or wrong password leads to another question; anything else ends the
        // opening.
        if (!(error instanceof PdfReadError) || error.code !== 'password-required') return failed(error)
        // The first attempt has no password, so `isRefused` is false and the user is merely asked;
        // after an attempt with one it is true.
        return { state: 'protected', name, isRefused: password !== undefined, tryPassword: open }
      }
    }
    return await open()
  } catch (error) {
    return failed(error)
  }
}

interface OpenedFile {
  api: PdfApi
  reader: PdfReader
  pdf: ShownPdf
  path: string
  author: string
  /** From a recovery copy. */
  restored: Changes | undefined
  /** The document has other pages now. */
  show: (opening: Opening) => void
}

/**
 * `pdf` and `view` are variables because saving replaces them. The functions below read them when
 * called and so work with the pages of the last saved file.
 */
function deskOf({ api, reader, pdf: first, path, author, restored, show }: OpenedFile): PdfDesk {
  let pdf = first
  const marking = new Marking()
  const texts = new PageTexts(reader)
  let view = createViewState()
  const work = new DocumentWork<Changes>({
    api,
    // The changes object itself serves as its version, so no separate counter has to be kept in
    // step.
    read: () => ({ version: marking.changes, content: marking.changes }),
    async save({ content }, { path: target, isSaveAs }) {
      const request = requestOf(target ?? path, pdf, content)
      const reply = await (isSaveAs ? api.saveAs(request) : api.save(request))
      // After a save that did not succeed nothing is read again, and the marks stay as they are.
      if (!reply.ok) return reply
      // Without changes the pages on the screen are still right, and reading the file again is
      // spared.
      if (hasChanges(content)) {
        // From here on the marks belong to the pages.
        pdf = await reader.ask<'open'>({ do: 'open', bytes: await api.readSaved() })
        texts.forget()
        // Gets what was written to the file and not the present marks, as the user may have added
        // some during the waits above.
        marking.saved(content)
        const { snapshot } = view
        const version = snapshot.version + 1
        // Looks up where the page in view has gone. With the new order 2, 0, 1, old page 0 is
        // found at 1; a page that was taken out gives -1, which becomes 0.
        if (content.pages) {
          const page = Math.max(
            0,
            content.pages.findIndex(wanted => wanted.page === snapshot.page),
          )
          // Hits, selection and way back name pages by their old numbers, so the view starts anew
          // and only zoom and panels are carried over.
          view = createViewState()
          view.change({ zoom: snapshot.zoom, left: snapshot.left, right: snapshot.right, page, goal: { page }, version })
          // A desk has fixed fields, so the new pages and the new view need a new desk to be seen.
          show({ state: 'open', desk: desk() })
        } else view.change({ version })
      }
      // Once saved, the marks are part of the file, and the state without any is the saved one.
      return { ok: true, path: reply.path, version: NO_CHANGES }
    },
    keepSafe: content => api.keepUnsaved(JSON.stringify(content)),
    isEqual: (one, other) => !hasChanges(one) && !hasChanges(other),
  })
  work.setPath(path)
  // Sets the unmarked document as the saved state. It comes before the restoring below, so that
  // marks from a recovery copy count as unsaved.
  work.opened(NO_CHANGES)
  marking.store.watch(
    state => state.changes,
    now => work.changed(now),
  )
  work.store.watch(
    ({ isUnsaved }) => isUnsaved,
    isUnsaved => api.reportUnsaved(isUnsaved),
  )
  if (restored) {
    marking.restore(restored)
    work.restored()
  }
  // A function, so that each call takes up the `pdf` and `view` of that moment.
  const desk = (): PdfDesk => ({ api, reader, pdf, name: fileNameOf(path), author, texts, view, marking, work })
  return desk()
}

/**
 * Shared by saving and printing, so both turn marks into a request in the same way.
 */
export function requestOf(path: string, { pages }: ShownPdf, changes: Changes) {
  return saveRequestOf(path, changes, pages)
}

function failed(error: unknown): Opening {
  console.error('The document could not be opened.', error)
  return { state: 'failed', reason: errorText(error) }
}
