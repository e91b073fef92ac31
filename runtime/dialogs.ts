// Questions to the user, drawn by the frame document of a window. A window that goes away answers as if they were dismissed.

import { createFolder, listFolder, listPlaces, lookUp, readDetails, startOf } from './folder-listing'
import type { FrameLink } from './frame/link'
import type { FileDialog } from './frame/file-dialog'
import type { MessageBox } from './frame/message-box'
import type { PrintDialog, PrintOrder } from './frame/print-dialog'
import { ignoreGone } from './protocol'
import { mayInterrupt, type Screen } from './screen'
import type { RuntimeTexts } from './texts'
import type { AppWindow, Dialogs, Folders } from './types'

export interface DialogOptions {
  /**
   * Called anew for each question, so a change of texts shows in the next one.
   */
  texts: () => RuntimeTexts
  folders: Folders
}

export interface OwnDialogs extends Dialogs {
  /** Nothing when the user cancels. */
  print(window: AppWindow | undefined, options: PrintDialog): Promise<PrintOrder | undefined>
  isOpen(window: AppWindow): boolean
}

export function createDialogs(screen: Screen, { texts, folders }: DialogOptions): OwnDialogs {
  // Questions under way in each frame. Two may overlap: the count goes 1, 2, 1, and at 0 the entry
  // is deleted, since isOpen only looks whether there is one.
  const open = new Map<FrameLink, number>()
  let lastPassing = 0

  // Each kind of question passes through here. The dismissed value is the answer when interrupting
  // is not allowed, when the frame answers null or undefined, or when ignoreGone lets the error
  // pass. An answer of 0, the first button, is kept because ?? replaces only null and undefined.
  const show = async <Asked, Answer>(window: AppWindow | undefined, name: string, asked: Asked, dismissed: Answer): Promise<Answer> => {
    if (!mayInterrupt()) return dismissed
    const frame = screen.frameOf(window)
    // Set before the question goes out, since a file dialog asks about the disk while it is open.
    answerAboutFiles(frame, folders)
    open.set(frame, (open.get(frame) ?? 0) + 1)
    try {
      return ((await frame.ask(name, asked, texts())) as Answer | null | undefined) ?? dismissed
    } catch (error) {
      ignoreGone(error)
      return dismissed
    } finally {
      const left = open.get(frame)! - 1
      if (left > 0) open.set(frame, left)
      else open.delete(frame)
    }
  }

  return {
    open: (window, { title, buttonLabel, startPath, filters = [], picksFolder = false, isMultiple = false }) =>
      show<FileDialog, readonly string[]>(
        window,
        'dialogs.files',
        { kind: picksFolder ? 'folder' : 'files', title, buttonLabel, startPath, filters, isMultiple },
        [],
      ),
    save: async (window, { title, startPath, filters = [] }) => {
      const asked: FileDialog = { kind: 'save', title, startPath, filters, isMultiple: false }
      // A dismissed dialog answers an empty list, so the first entry is undefined.
      return (await show<FileDialog, readonly string[]>(window, 'dialogs.files', asked, []))[0]
    },
    message: async (
      window,
      { type, title, message, detail, buttons = [texts().ok], defaultButton = 0, cancelButton = buttons.length - 1, until, leadsAway },
    ) => {
      const frame = screen.frameOf(window)
      // Numbered from 1, and only when until is given. The same number goes out with the box and
      // with messageIsOver, which ties the two together.
      const passing = until && ++lastPassing
      let isOver = false
      // Hooked up before the wait below, so that an until which resolves during that wait is
      // noticed and the message is never shown.
      void until?.then(() => {
        isOver = true
        frame.ask('dialogs.messageIsOver', passing).catch(ignoreGone)
      })
      await screen.untilRest(window)
      if (isOver) return cancelButton
      const leading = leadsAway?.button
      const asked: MessageBox = { type, title, message, detail, buttons, defaultButton, cancelButton, passing, leading }
      const answer = await show(window, 'dialogs.message', asked, cancelButton)
      // The answer is held back until lead has finished, so the caller goes on only after that.
      if (leadsAway && answer === leading) await screen.lead(window, leadsAway.run)
      return answer
    },
    print: (window, options) => show<PrintDialog, PrintOrder | undefined>(window, 'dialogs.print', options, undefined),
    isOpen: window => open.has(screen.frameOf(window)),
  }
}

function answerAboutFiles(frame: FrameLink, folders: Folders): void {
  // An undefined argument arrives as null, because the frame sends its arguments as JSON.
  frame.listen('files.start', (startPath: string | null) => startOf(startPath ?? undefined, folders.documents))
  frame.listen('files.places', () => listPlaces(folders))
  frame.listen('files.list', listFolder)
  frame.listen('files.details', readDetails)
  frame.listen('files.find', (folder: string, typed: string) => lookUp(folder, typed, folders.home))
  frame.listen('files.createFolder', createFolder)
}
