// What the host of every editor tells and asks its pages about their document.

import { channelTable, form } from '../../../runtime/channel-table'

export interface TaskProgress {
  done: number
  total: number
  /** Where the page does not know what it is, because it was begun elsewhere. */
  title?: string
}

export const DOCUMENT = channelTable('document', {
  requests: {
    /** Asked before pages are made for a printer. False, after a message, when there is none. */
    mayPrint: form<() => boolean>(),
    /** In the system's file manager: what `filesMade` told last. */
    showMade: form<() => void>(),
  },
  messages: {
    /** The user does not want to wait any longer. */
    stopTask: form<() => void>(),
    /**
     * Told whenever it changes: whether the document has what its file does not have. When it has not, what was kept for the case of a crash
     * goes: the user has saved it, or undone it.
     */
    reportUnsaved: form<(isUnsaved: boolean) => void>(),
    /** The page could not be drawn any more. Loaded anew, it is offered what is kept of its unsaved work. */
    loadAgain: form<() => void>(),
  },
  events: {
    /** How far the work is for which the page waits. A total of 0: nobody knows. Null: it has ended, or the user is asked something. */
    taskProgress: form<TaskProgress | null>(),
    /** Paths of new files that the user asked for. */
    filesMade: form<string[]>(),
    printed: form<undefined>(),
    renamed: form<{ oldPath: string; newPath: string }>(),
    /** The user gives the unsaved changes up, and nothing is kept of them. The page may stay all the same: then they are to be kept again. */
    givenUp: form<undefined>(),
  },
  questions: {
    /**
     * Answered when all that was typed is in the document, and the host knows of it. True when the document has what no file has, or what
     * is being typed cannot be taken as it is.
     */
    unsavedWork: form<() => boolean>(),
    /** Answered when no save is under way any more. True when nothing is unsaved then. */
    endOfSave: form<() => boolean>(),
    /** Save, with dialogs if need be. True when the document is saved. */
    saveToClose: form<() => boolean>(),
  },
})
