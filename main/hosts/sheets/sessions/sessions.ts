// Workbooks that the helper has open for the pages, each over a private copy.

import { getUiLang } from '../../../../common'
import type { WorkbookFile } from '../../../xlsx/contract'
import { userShortDate } from '../../../xlsx/package'
import type { SheetsContext, SheetsView, WorkbookSession } from '../context'

export function systemShortDate({ shell }: SheetsContext): string {
  return userShortDate(shell.runtime.desktop.locale)
}

/** Takes the copy over, also when it fails. The record tells of the copy: `describeWorkbook` makes it one of the user's file. */
export async function openSession(
  context: SheetsContext,
  view: SheetsView,
  snapshotPath: string,
  digest: string | Promise<string>,
): Promise<{ session: WorkbookSession; file: WorkbookFile }> {
  try {
    const { region } = new Intl.Locale(context.shell.runtime.desktop.locale)
    const how = { locale: getUiLang(), shortDateFormat: systemShortDate(context), ...(region !== undefined && { region }) }
    const opening = context.helper.request('open', { path: snapshotPath, ...how })
    const [sha256, opened] = await Promise.all([digest, opening])
    const sheetNames = new Map(opened.sheets.map(({ id, name }) => [id, name]))
    const { warnings = [] } = opened
    const damages = {
      lacksTexts: warnings.includes('texts-lost'),
      lacksPictures: warnings.includes('pictures-damaged'),
      isMended: warnings.includes('mended'),
    }
    const session = { id: opened.sessionId, snapshotPath, sheetNames, ...damages }
    view.sessions.set(session.id, session)
    // The tab may have been closed meanwhile.
    if (view.page.isDestroyed) await closeSession(context, view, session.id)
    const author = await context.author()
    return { session, file: { ...opened, sha256, readOnly: false, ...(region !== undefined && { region }), ...(author && { author }) } }
  } catch (error) {
    await context.copies.remove(snapshotPath)
    throw error
  }
}

/** Also one that is not there any more. Never fails. */
export async function closeSession({ helper, copies }: SheetsContext, { sessions, transfers }: SheetsView, id: string): Promise<void> {
  transfers.discardSession(id)
  const session = sessions.get(id)
  if (!session) return
  sessions.delete(id)
  await helper.close(id).catch(() => undefined)
  await copies.remove(session.snapshotPath)
}

export async function closeAllSessions(context: SheetsContext, view: SheetsView): Promise<void> {
  await Promise.all([...view.sessions.keys()].map(id => closeSession(context, view, id)))
}
