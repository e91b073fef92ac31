// Files that are no presentations, as the user is told of them.

import { basename } from 'node:path'
import { isCompoundFile } from '../../../files/compound/signature'
import { isEncryptedOfficeFile } from '../../../files/office-encryption'
import { tFiles } from '../../../hosts/shared'
import type { SlidesContext, SlidesView } from '../context'
import { tSlides } from '../../texts'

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
  await refuse(context, view, tFiles('errDamaged', { name: basename(path) }))
}

async function refuse({ shell }: SlidesContext, { page }: SlidesView, message: string, detail?: string): Promise<void> {
  await shell.runtime.dialogs.message(page.window, { type: 'warning', message, detail })
}
