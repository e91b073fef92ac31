// Answers the dialog about the program.

import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { activeBrand } from '../../../common'
import { ANY_PAGE, answerPages } from '../../../runtime/channel-table'
import type { Runtime } from '../../../runtime/types'
import { openOutside } from '../external-links'
import { FEATURED_GROUPS, KESTRO_NOTICES, PLATFORM_PACKAGE, type NoticesSummary } from './channels'
import { summarizeNotices } from './notices'

const FEATURED_PACKAGES = [PLATFORM_PACKAGE, ...FEATURED_GROUPS.flatMap(({ components }) => Object.keys(components))]

export function answerNoticesRequests(runtime: Runtime): void {
  const { channels, desktop } = runtime
  let summary: Promise<NoticesSummary | null> | undefined
  answerPages(channels, KESTRO_NOTICES, ANY_PAGE, {
    summary: () => (summary ??= readSummary(noticesPath(runtime))),
    openFullList: () =>
      desktop.openPath(noticesPath(runtime)).then(
        () => true,
        () => false,
      ),
    openTerms: () => openTerms(desktop),
  })
}

export function openTerms(desktop: Runtime['desktop']): void {
  const { legal } = activeBrand()
  if (legal) openOutside(desktop, legal.termsUrl)
}

/** Where no page can show them. */
export function openNotices(runtime: Runtime): void {
  runtime.desktop.openPath(noticesPath(runtime)).catch(error => console.warn('[shell] the notices cannot be opened:', error))
}

function noticesPath({ program }: Runtime): string {
  return join(program.folders.resources, 'THIRD-PARTY-NOTICES.txt')
}

async function readSummary(path: string): Promise<NoticesSummary | null> {
  try {
    return summarizeNotices(await readFile(path, 'utf8'), FEATURED_PACKAGES)
  } catch (error) {
    console.warn('[shell] the notices cannot be read:', error)
    return null
  }
}
