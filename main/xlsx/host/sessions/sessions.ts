// Workbooks that the helper has open for the pages, each over a private copy.

import { randomUUID } from 'node:crypto'
import { rm } from 'node:fs/promises'
import { join } from 'node:path'
import { getUiLang } from '../../../../common'
import { ownTemporaryFolder } from '../../../files'
import type { WorkbookFile } from '../../contract'
import { shortDatePatternForSystemLocale } from '../../package'
import type { SheetsContext, SheetsView, WorkbookSession } from '../context'

/** A free place for the copy that a session will have. */
export function snapshotPlace({ shell }: SheetsContext): string {
  return join(ownTemporaryFolder(shell.runtime.program.folders.temporary, 'dovetrail-sheets-sessions'), `${randomUUID()}.xlsx`)
}

export function systemShortDate({ shell }: SheetsContext): string {
  return shortDatePatternForSystemLocale(shell.runtime.desktop.locale)
}

/** Takes the copy over, also when it fails. The record tells of the copy: `describeWorkbook` makes it one of the user's file. */
export async function openSession(
  context: SheetsContext,
  view: SheetsView,
  snapshotPath: string,
  digest: string | Promise<string>,
): Promise<{ session: WorkbookSession; file: WorkbookFile }> {
  try {
    const opening = context.helper.request('open', { path: snapshotPath, locale: getUiLang(), shortDateFormat: systemShortDate(context) })
    const [sha256, opened] = await Promise.all([digest, opening])
    const sheetNames = new Map(opened.sheets.map(({ id, name }) => [id, name]))
    const session = { id: opened.sessionId, snapshotPath, sheetNames }
    view.sessions.set(session.id, session)
    // The tab may have been closed meanwhile.
    if (view.page.isDestroyed) await closeSession(context, view, session.id)
    return { session, file: { ...opened, sha256, readOnly: false } }
  } catch (error) {
    await rm(snapshotPath, { force: true })
    throw error
  }
}

/** Also one that is not there any more. Never fails. */
export async function closeSession({ helper }: SheetsContext, { sessions, transfers }: SheetsView, id: string): Promise<void> {
  transfers.discardSession(id)
  const session = sessions.get(id)
  if (!session) return
  sessions.delete(id)
  await helper.close(id).catch(() => undefined)
  await rm(session.snapshotPath, { force: true }).catch(error => console.warn('[sheets] a private copy could not be removed:', error))
}

export async function closeAllSessions(context: SheetsContext, view: SheetsView): Promise<void> {
  await Promise.all([...view.sessions.keys()].map(id => closeSession(context, view, id)))
}
