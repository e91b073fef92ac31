// Files that were dropped on a page open as documents. The page names them; only those count that it was really given.

import { textsOf } from '../../../common'
import type { Page } from '../../../runtime/types'
import { KNOWN_UNSUPPORTED_DOC_RE, OPENABLE_DOC_RE } from '../channels'
import type { Shell } from '../shell'
import { openFiles } from './several-files'

export async function openDroppedFiles(shell: Shell, page: Page, payload: unknown): Promise<void> {
  const { supported, unsupportedExts } = partitionDropPayload(textsOf(payload).filter(path => page.wasGiven(path)))
  await openFiles(shell, supported, unsupportedExts)
}

/** Each path once, in the order of the drop; other kinds of files are left out without a word. */
function partitionDropPayload(dropped: readonly string[]): { supported: string[]; unsupportedExts: string[] } {
  const paths = [...new Set(dropped)]
  const extensions = paths.map(path => KNOWN_UNSUPPORTED_DOC_RE.exec(path)?.[1]?.toLowerCase()).filter(found => found !== undefined)
  return {
    supported: paths.filter(path => OPENABLE_DOC_RE.test(path)),
    unsupportedExts: [...new Set(extensions)],
  }
}
