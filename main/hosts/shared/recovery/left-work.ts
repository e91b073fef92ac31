// What an earlier run has left unsaved, in documents of every kind: the user is asked about all of it at once when the program starts.

import { basename, parse } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import type { EditorModule } from '../../../../common'
import { extensionOf } from '../../../files'
import { UNTITLED, tm, type EditorShell, type TabPlace } from '../../../shell'
import { DOCUMENT_KINDS } from '../../../shell/channels'
import { readFileStatus } from '../saving'
import { askToRestore } from './ask-to-restore'
import { recoveryCopiesOf } from './copies-of-kind'
import { newDraftName, titleOfDraft } from './draft-names'
import { findMovedFile, isDriveAway } from './moved-file'
import type { LeftCopy, RecoveryCopies } from './recovery-copies'

/** A drive that takes longer is asked when its documents are opened. */
const PATIENCE_MS = 3_000

/** What a new tab gets that shows a document without a file. */
export interface DraftStart {
  draftName?: string
}

export interface LeftWork {
  /** What the user calls the document. */
  name: string
  /** Where it lies: the user may open it by himself. */
  file?: { path: string; copies: RecoveryCopies }
  restore: (place: TabPlace) => Promise<unknown>
  discard: () => Promise<void>
}

/** Who closes the question is asked again: when he opens the file, or at the next start. */
export async function offerLeftWork(shell: EditorShell, found: readonly LeftWork[]): Promise<void> {
  // What he has opened since the start asks by itself.
  const left = found.filter(({ file }) => !file || !shell.documents.isOpen(file.path))
  if (left.length === 0) return
  const names = left.map(({ name }) => name)
  let tellAnswer!: (isWanted: boolean) => void
  const isWanted = new Promise<boolean>(resolve => (tellAnswer = resolve))
  for (const { file } of left) file?.copies.askedWithOthers(file.path, isWanted)
  const restore = async (): Promise<void> => {
    tellAnswer(true)
    for (const [index, work] of left.entries()) await work.restore({ isBehind: index > 0 })
  }
  try {
    const answer = await askToRestore(shell.runtime.dialogs, undefined, { document: names.join('\n'), restore })
    if (answer === 'discard') for (const work of left) await work.discard()
  } finally {
    tellAnswer(false)
  }
}

/**
 * In documents of every kind: first those without a file, then those that were in use last. One that somebody else has changed since asks
 * once more when it opens.
 */
export async function findLeftWork(shell: EditorShell): Promise<LeftWork[]> {
  const kinds = Object.keys(UNTITLED) as EditorModule[]
  const drafts = kinds.map(async kind =>
    (await recoveryCopiesOf(shell, kind).leftDrafts()).map(draftName => workInDraft(shell, kind, draftName)),
  )
  // Copies of earlier versions of the program do not say to which file they belong.
  const files = new Map<string, LeftCopy | undefined>((await shell.recentFiles()).map(path => [path, undefined]))
  for (const kind of kinds) for (const copy of await recoveryCopiesOf(shell, kind).leftInFiles()) files.set(copy.path, copy)
  const left = (await Promise.all(drafts)).flat()
  // Node waits for four answers of disks at once, in the whole program: a drive that hangs is asked once.
  const hanging = new Set<number | undefined>()
  for (const [path, copy] of files) {
    const drive = copy?.versions.at(-1)?.drive
    if (copy && hanging.has(drive)) continue
    const found = await Promise.race([workInFile(shell, path, copy), wait(PATIENCE_MS, undefined, { ref: false })])
    if (found) left.push(...found)
    else hanging.add(drive)
  }
  return left
}

/** The user is asked about it when he opens this file, and not another version of it. */
export async function hasLeftWork(shell: EditorShell, path: string): Promise<boolean> {
  const kind = DOCUMENT_KINDS.get(extensionOf(path))
  return kind !== undefined && recoveryCopiesOf(shell, kind).has(path)
}

function workInDraft(shell: EditorShell, kind: EditorModule, draftName: string): LeftWork {
  const title = titleOfDraft(draftName)
  const content: DraftStart = { draftName }
  return {
    name: title ?? tm(UNTITLED[kind].title),
    restore: place => shell.documents.openTab(kind, { title, content }, place),
    discard: () => recoveryCopiesOf(shell, kind).clearRecoveryCopy(draftName),
  }
}

async function workInFile(shell: EditorShell, path: string, copy: LeftCopy | undefined): Promise<LeftWork[]> {
  const kind = DOCUMENT_KINDS.get(extensionOf(path))
  if (!kind) return []
  const copies = recoveryCopiesOf(shell, kind)
  if (!(await copies.has(path))) return []
  const name = basename(path)
  const discard = (): Promise<void> => copies.clearRecoveryCopy(path)
  if (await readFileStatus(path)) {
    if (copies.ownerOf(path) !== undefined || !(await copies.holdsMoreThan(path))) return []
    return [{ name, file: { path, copies }, restore: place => shell.documents.open(path, place), discard }]
  }
  const moved = copy && (await findMovedFile(path, copy.versions))
  // One with work of its own is another document that began as its copy.
  if (moved && !(await copies.has(moved))) {
    await copies.move(path, moved)
    return workInFile(shell, moved, copy)
  }
  if (!copy || (await isDriveAway(copy))) return []
  // With the next save it lies there again.
  if (copy.needsPage) return [{ name, file: { path, copies }, restore: place => shell.documents.openTab(kind, { path }, place), discard }]
  const restore = async (place: TabPlace): Promise<unknown> => {
    // Text files are kept as texts, which their names tell.
    const draftName = newDraftName(extensionOf(path) === 'csv' ? name : parse(path).name)
    await copies.move(path, draftName)
    return workInDraft(shell, kind, draftName).restore(place)
  }
  return [{ name, restore, discard }]
}
