// Files that are no presentations, as the user is told of them.

import { basename } from 'node:path'
import { isEncryptedOfficeFile } from '../../../files/office-encryption'
import { tFiles } from '../../../hosts/shared'
import type { SlidesContext, SlidesView } from '../context'
import { tSlides } from '../texts'

/** What files of older programs and files with a password begin with, whatever their names say. */
const COMPOUND_FILE = Buffer.from('d0cf11e0a1b11ae1', 'hex')

/** False for all other files. */
export async function refusesCompound(context: SlidesContext, view: SlidesView, bytes: Buffer): Promise<boolean> {
  if (!bytes.subarray(0, COMPOUND_FILE.length).equals(COMPOUND_FILE)) return false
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
