// What an earlier run has left unsaved, in documents of every kind: the user is asked about all of it at once when the program starts.

import { basename } from 'node:path'
import { extensionOf } from '../../../files'
import { DOCUMENT_KINDS } from '../../../shell/channels'
import type { EditorShell, TabPlace } from '../../../shell'
import { askToRestore } from './ask-to-restore'
import { recoveryCopiesOf } from './copies-of-kind'
import type { RecoveryCopies } from './recovery-copies'

export interface LeftWork {
  /** What the user calls the document. */
  name: string
  /** The user may open it by himself. */
  file?: { path: string; copies: RecoveryCopies }
  restore: (place: TabPlace) => Promise<unknown>
  discard: () => Promise<void>
}

/** Who closes the question is asked again: when he opens the file, or at the next start. */
export async function offerLeftWork(shell: EditorShell, found: readonly LeftWork[]): Promise<void> {
  // What he has opened since the start asks by itself.
  const left = found.filter(({ file }) => !file || !(shell.documents.isOpen(file.path) || file.copies.ownerOf(file.path) !== undefined))
  if (left.length === 0) return
  const names = new Set(left.map(({ name }) => name))
  let tellAnswer!: (isWanted: boolean) => void
  const isWanted = new Promise<boolean>(resolve => (tellAnswer = resolve))
  for (const { file } of left) file?.copies.askedWithOthers(file.path, isWanted)
  const restore = async (): Promise<void> => {
    tellAnswer(true)
    for (const [index, work] of left.entries()) await work.restore({ isBehind: index > 0 })
  }
  try {
    const answer = await askToRestore(shell.runtime.dialogs, undefined, { document: [...names].join('\n'), restore })
    if (answer === 'discard') for (const work of left) await work.discard()
  } finally {
    tellAnswer(false)
  }
}

/** Of the files that the program remembers. One that somebody has changed since is asked about when it is opened. */
export async function workLeftInFiles(shell: EditorShell): Promise<LeftWork[]> {
  const left = (await shell.recentFiles()).map(async (path): Promise<LeftWork[]> => {
    const kind = DOCUMENT_KINDS.get(extensionOf(path))
    const copies = kind && recoveryCopiesOf(shell, kind)
    if (!copies || !(await copies.isNewerThan(path))) return []
    return [
      {
        name: basename(path),
        file: { path, copies },
        restore: place => shell.documents.open(path, place),
        discard: () => copies.clearRecoveryCopy(path),
      },
    ]
  })
  return (await Promise.all(left)).flat()
}
