// Files that are no presentations, as the user is told of them.

import { basename } from 'node:path'
import { errorCode } from '../../../../common'
import { isCompoundFile } from '../../../files/compound/signature'
import { isEncryptedOfficeFile } from '../../../files/office-encryption'
import { readFailureText, tFiles } from '../../shared'
import type { SlidesContext, SlidesView } from '../context'
import { tSlides } from '../../../slides/texts'

/** Codes of the file system: the file has not even been looked into. */
const UNREAD = /^E(?:[A-Z]+|RR_FS_\w+)$/

/** False for all other files. */
export async function refusesCompound(context: SlidesContext, view: SlidesView, bytes: Uint8Array): Promise<boolean> {
  if (!isCompoundFile(bytes)) return false
  const [title, body] = isEncryptedOfficeFile(bytes)
    ? (['encryptedPptxTitle', 'encryptedPptxBody'] as const)
    : (['legacyPptTitle', 'legacyPptBody'] as const)
  await refuse(context, view, tSlides(title), tSlides(body))
  return true
}

export async function refuseDamaged(context: SlidesContext, view: SlidesView, path: string, error: unknown): Promise<void> {
  console.error('[slides] a presentation could not be opened:', error)
  const name = basename(path)
  await refuse(context, view, UNREAD.test(errorCode(error) ?? '') ? readFailureText(error, name) : tFiles('errDamaged', { name }))
}

async function refuse({ shell }: SlidesContext, { page }: SlidesView, message: string, detail?: string): Promise<void> {
  await shell.runtime.dialogs.message(page.window, { type: 'warning', message, detail })
}
