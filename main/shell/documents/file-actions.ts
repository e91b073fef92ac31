// What the home screen does with files on disk: rename, duplicate, move to the trash.

import { access, constants, lstat, rename, rm } from 'node:fs/promises'
import { basename, dirname, extname, join } from 'node:path'
import { ToldError, errorCode, getUiLang } from '../../../common'
import { copyToFreeName, createFirstFree, pathExists } from '../../files'
import type { RenameResult } from '../channels'
import type { Shell } from '../shell'
import { writeFailureText } from '../failure-text'
import { runtimeTexts, tm } from '../texts'

/** The new name is used as it is, extension included. */
export async function renameFile(shell: Shell, path: string, rawName: string): Promise<RenameResult> {
  const name = rawName.trim()
  if (name === '' || name === '.' || name === '..') return { ok: false, error: tm('errBadName') }
  if (/[\\/:]/.test(name)) return { ok: false, error: runtimeTexts(getUiLang()).signsInName }
  if (!(await pathExists(path))) return { ok: false, error: tm('errMissing') }
  const target = join(dirname(path), name)
  if (target === path) return { ok: true, path }
  if (await isOther(path, target)) return { ok: false, error: tm('errExists') }
  try {
    shell.documents.fileWillBeRenamed(path, target)
    await rename(path, target)
  } catch (error) {
    const isTooLong = errorCode(error) === 'ENAMETOOLONG'
    return { ok: false, error: isTooLong ? tm('errNameTooLong') : writeFailureText(error) }
  }
  shell.documents.fileRenamed(path, target)
  return { ok: true, path: target }
}

/** Where capital letters do not count, the new name of a file that only gets some leads to the file itself. */
async function isOther(path: string, target: string): Promise<boolean> {
  const [own, found] = await Promise.all([path, target].map(file => lstat(file, { bigint: true }).catch(() => undefined)))
  const isOwn = found?.ino === own?.ino && found?.dev === own?.dev && target.toLowerCase() === path.toLowerCase()
  return found !== undefined && !isOwn
}

/** "Brief.docx" becomes "Brief copy.docx", "Brief copy 2.docx" and so on; the copy comes first in the recent list. */
export async function duplicateFile(shell: Shell, path: string): Promise<void> {
  if (!(await pathExists(path))) return
  const extension = extname(path)
  const base = `${basename(path, extension)} ${tm('copySuffix')}`
  const copy = await createFirstFree(async number => {
    const candidate = join(dirname(path), `${base}${number > 0 ? ` ${number + 1}` : ''}${extension}`)
    await copyToFreeName(path, candidate)
    return candidate
  })
  if (!copy) return
  shell.documents.fileCreated(copy)
  shell.recent.recordRecentFile(copy)
}

/**
 * A full disk has no room for the trash, and a stick or a share may have none: what could not be moved is deleted if the user wants it.
 * Whatever remains stays in the list.
 */
export async function deleteFiles(shell: Shell, paths: readonly string[]): Promise<void> {
  const remaining = await removeEach(paths, path => shell.runtime.desktop.trash(path))
  shell.recent.removeRecentFiles(paths.filter(path => !remaining.includes(path)))
  if (remaining.length === 0) return

  const message = tm('errNotTrashed', { names: remaining.map(path => basename(path)).join(', ') })
  const folders = await Promise.all(remaining.map(path => isWritable(dirname(path))))
  if (folders.includes(false)) throw new ToldError(message)
  const answer = await shell.runtime.dialogs.message(shell.window, {
    type: 'warning',
    message,
    detail: tm('notTrashedDetail'),
    buttons: [tm('btnDeleteForGood'), tm('cancel')],
    defaultButton: 1,
    cancelButton: 1,
  })
  if (answer !== 0) return
  const kept = await removeEach(remaining, path => rm(path))
  shell.recent.removeRecentFiles(remaining.filter(path => !kept.includes(path)))
  if (kept.length > 0) throw new ToldError(tm('errNotTrashed', { names: kept.map(path => basename(path)).join(', ') }))
}

/** Answers those that are still there. */
async function removeEach(paths: readonly string[], remove: (path: string) => Promise<void>): Promise<string[]> {
  const remaining: string[] = []
  for (const path of paths) {
    try {
      await remove(path)
    } catch (error) {
      if (!(await pathExists(path))) continue
      console.warn('[shell] not deleted:', path, error)
      remaining.push(path)
    }
  }
  return remaining
}

function isWritable(folder: string): Promise<boolean> {
  return access(folder, constants.W_OK).then(
    () => true,
    () => false,
  )
}
