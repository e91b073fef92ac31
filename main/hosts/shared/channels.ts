// What the host of every editor tells and asks its pages about their document.

import { channelTable, form } from '../../../runtime/channel-table'

export const DOCUMENT = channelTable('document', {
  events: {
    renamed: form<{ oldPath: string; newPath: string }>(),
    /** The user gives the unsaved changes up, though the tab may stay: keep nothing until the document changes again. */
    givenUp: form<undefined>(),
  },
  questions: {
    /** Answered when no save is under way any more. True when nothing is unsaved then. */
    endOfSave: form<() => boolean>(),
    /** Save, with dialogs if need be. True when the document is saved. */
    saveToClose: form<() => boolean>(),
  },
})
