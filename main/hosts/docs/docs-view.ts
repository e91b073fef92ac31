// What the host keeps for each page of the editor, from the opening of its tab to the end.

import { basename } from 'node:path'
import type { ReadonlyBytes } from '../../../common'
import type { View } from '../../../runtime/types'
import type { DocumentStart } from '../../shell'
import type { DraftStart, OpenFile } from '../shared'
import type { AiDocContent, MenuState } from './channels'

export type DocsStage =
  /** The page loads, or asks for a password: nothing can be lost. */
  | 'empty'
  | 'open'
  /**
   * The tab is closed, its work saved or given up: nothing is written for it any more. A page that ended otherwise may have sent its last
   * work just before.
   */
  | 'closed'

export interface DocsView {
  readonly page: View
  /** The file of the document that the page shows. */
  file: OpenFile
  /** The files of all that it has shown. */
  readonly files: Set<OpenFile>
  /** Missing until the first save. */
  readonly path: string | undefined
  /** What the user calls the file that the page began with, when that is not its name on disk. */
  readonly kept?: { path: string; name: string }
  stage: DocsStage
  /** What a document without a file begins with. */
  readonly content?: AiDocContent
  /** A document without a file may begin as a copy of this one, under this name. */
  readonly model?: { path: string; title: string }
  /** The two versions between which the page shows what has changed. */
  readonly versions?: ComparedVersions
  /** What the page began with, by which a save tells what was malformed before. */
  opened?: ReadonlyBytes
  /** Documents that the user has chosen for this page. */
  readonly picked: Set<string>
  /** PDFs whose places the user has chosen in earlier exports. */
  readonly exports: Set<string>
  menuState: MenuState
}

/** A file, or what a page has given of its document. */
export interface Version {
  name: string
  path?: string | undefined
  /** What a page shows, in place of what its file holds. */
  bytes?: ReadonlyBytes
}

export interface ComparedVersions {
  old: Version
  now: Version
}

/** What tabs of new documents are opened with. */
export interface NewDocument extends DraftStart {
  content?: AiDocContent
  versions?: ComparedVersions
}

export function createDocsView(page: View, file: OpenFile, { path, title = '', source, content: document }: DocumentStart): DocsView {
  const { content, versions } = (document ?? {}) as NewDocument
  return {
    page,
    file,
    files: new Set([file]),
    get path() {
      return this.file.path
    },
    ...(path !== undefined && title && { kept: { path, name: title } }),
    stage: 'empty',
    content,
    ...(source !== undefined && { model: { path: source, title } }),
    ...(versions && { versions }),
    picked: new Set(),
    exports: new Set(),
    menuState: { commands: [], aiSidebar: true, darkCanvas: false },
  }
}

/** As the user knows it. */
export function nameOfFile({ kept }: DocsView, path: string): string {
  return kept?.path === path ? kept.name : basename(path)
}

/** May be true after any waiting. */
export function isClosed(view: DocsView): boolean {
  return view.stage === 'closed'
}

/** Nothing when the page has shown no such document. Paths are compared as they are written. */
export function fileAt({ files }: DocsView, path: string | null): OpenFile | undefined {
  return [...files].find(file => file.path === (path ?? undefined))
}

/** Nothing when the page may not write there. */
export function writableFile(view: DocsView, path: string | null): OpenFile | undefined {
  return isClosed(view) || (path !== null && view.stage === 'empty') ? undefined : fileAt(view, path)
}
