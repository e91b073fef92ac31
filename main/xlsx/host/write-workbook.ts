// Saves a workbook: the changes are planned over a private copy, the helper writes a whole new package beside the target, and that
// takes the target's place once it proved to differ in nothing but what was planned. Until then the user's file is untouched.

import { randomUUID } from 'node:crypto'
import { chmod, mkdtemp, open, realpath, rm, stat, writeFile, type FileHandle } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { errorCode } from '../../../common'
import { renamePatiently } from '../../files'
import type { EntryContent } from '../contract'
import type { PackagePlan, PartContent } from '../../office-graphics/package'
import { WORKBOOK_FEATURES } from '../features'
import { planCellEditsToXlsx, type WorkbookChanges } from '../package'
import { createSidecarEntrySource } from './entry-source'
import { assertManifestPreserved, manifestsEqual } from './manifest'
import type { XlsxSidecarClient } from './sidecar-client'

export interface WorkbookSaveOrder {
  /** The session's private copy of the workbook, never the user's own file. */
  sourcePath: string
  targetPath: string
  changes: WorkbookChanges
}

export type WorkbookSaveOutcome = Pick<PackagePlan, 'touchedEntries' | 'removedEntries' | 'addedEntries'>

/** Some file systems cannot flush, and some files may not be opened for it. */
const TOLERATED_FLUSH_CODES = ['EPERM', 'EACCES', 'EBUSY', 'EINVAL', 'ENOSYS']
/** In characters. A part of hundreds of megabytes is never held as bytes as well. */
const TEXT_PIECE_LENGTH = 1_048_576

export async function writeWorkbook(client: XlsxSidecarClient, order: WorkbookSaveOrder): Promise<WorkbookSaveOutcome> {
  const { sourcePath, changes } = order
  // A link stays a link: the file that it points to is replaced.
  const targetPath = await realpath(order.targetPath).catch(() => order.targetPath)
  const workDir = await mkdtemp(join(tmpdir(), 'ai-kelvo-save-'))
  const temporaryPath = join(dirname(targetPath), `.${randomUUID()}.tmp.xlsx`)
  try {
    const { entries } = await client.request('archive_manifest', { path: sourcePath })
    const plan = await planCellEditsToXlsx(createSidecarEntrySource(client, sourcePath, entries, workDir), changes, WORKBOOK_FEATURES)
    const replacements = await writePlanContents(workDir, 'replace', plan.replaced)
    const additions = await writePlanContents(workDir, 'add', plan.added)
    const { beforeEntries, afterEntries } = await client.request('save_archive', {
      sourcePath,
      targetPath: temporaryPath,
      replacements,
      removals: plan.removedEntries,
      additions,
    })
    if (!manifestsEqual(entries, beforeEntries)) throw new Error('The workbook changed on disk while saving — aborted.')
    assertManifestPreserved(plan, beforeEntries, afterEntries)
    await promoteFileAtomically(temporaryPath, targetPath)
    const { touchedEntries, removedEntries, addedEntries } = plan
    return { touchedEntries, removedEntries, addedEntries }
  } catch (error) {
    await rm(temporaryPath, { force: true })
    throw error
  } finally {
    await rm(workDir, { recursive: true, force: true })
  }
}

/** Files are named by number: an entry may be called anything. */
async function writePlanContents(workDir: string, prefix: string, contents: ReadonlyMap<string, PartContent>): Promise<EntryContent[]> {
  const written: EntryContent[] = []
  for (const [name, content] of contents) {
    const contentPath = join(workDir, `${prefix}-${written.length}.bin`)
    if (typeof content === 'string') await writeUtf8StringChunked(contentPath, content)
    else await writeFile(contentPath, content, { flag: 'wx' })
    written.push({ name, contentPath })
  }
  return written
}

export async function writeUtf8StringChunked(path: string, text: string): Promise<void> {
  const file = await open(path, 'wx')
  try {
    for (let from = 0, to = 0; from < text.length; from = to) {
      to = Math.min(from + TEXT_PIECE_LENGTH, text.length)
      // Half of a surrogate pair has no bytes of its own.
      if (to < text.length && /[\uD800-\uDBFF]/.test(text[to - 1]!)) to--
      await file.appendFile(text.slice(from, to))
    }
  } finally {
    await file.close()
  }
}

/** The new file is on the disk before it takes the old one's name, and has the old one's rights. */
async function promoteFileAtomically(temporaryPath: string, targetPath: string): Promise<void> {
  const old = await stat(targetPath).catch(() => undefined)
  await syncFileBestEffort(temporaryPath)
  if (old) await chmod(temporaryPath, old.mode & 0o777)
  await renamePatiently(temporaryPath, targetPath)
}

async function syncFileBestEffort(path: string): Promise<void> {
  let file: FileHandle | undefined
  try {
    file = await open(path, 'r+')
    await file.sync()
  } catch (error) {
    if (!TOLERATED_FLUSH_CODES.includes(errorCode(error) ?? '')) throw error
  } finally {
    await file?.close()
  }
}
