// Which local files a page may have sent to the service. It names paths, and could name any.

import type { Page } from '../../runtime/types'
import { canonicalKestroPath, isReadableKestroFile, sameKestroPath } from './paths'

export interface PathKnowledge {
  /** The file that the page's own tab shows. */
  tabFilePath: (page: Page) => string | null | undefined
  /** The shell knows the path from its lists, and this page may use those. */
  isKnownPath: (path: string, page: Page) => boolean
}

/** Files that the user has attached in a page's chat, or saved from it. They are forgotten with the page. */
const granted = new WeakMap<Page, Set<string>>()

export function grantKestroPaths(page: Page, paths: readonly string[]): void {
  const grants = granted.get(page) ?? new Set()
  for (const path of paths) grants.add(canonicalKestroPath(path) ?? path)
  granted.set(page, grants)
}

/** The file's real path, or nothing when this page may not use it. */
export function authorizedPath({ tabFilePath, isKnownPath }: PathKnowledge, page: Page, path: unknown): string | null {
  const real = isReadableKestroFile(path) ? canonicalKestroPath(path) : null
  if (!real) return null
  const mayUse =
    sameKestroPath(tabFilePath(page), real) ||
    granted.get(page)?.has(real) ||
    isKnownPath(real, page) ||
    (path !== real && isKnownPath(path as string, page))
  return mayUse ? real : null
}
