// What the host keeps for each page of the editor, from the opening of its tab to the end.

import type { View } from '../../../runtime/types'
import type { DocumentStart } from '../../shell'
import { PageQuestion, newDraftName, type DiskState } from '../shared'
import { DOCS, type AiDocContent, type CloseState, type MenuState } from './channels'
import { DocPasswords } from './passwords'

/** `unresponsive`: the page has not told in time, so the worst is assumed. */
export type CloseAnswer = CloseState & { unresponsive?: true }

/** Stays the same record when the file gets another name, so that a save that is under way still finds it. */
export interface WritableFile {
  /** As the page last read or wrote it. */
  diskState?: DiskState
}

export interface DocsView {
  readonly page: View
  /** The file that the page shows; missing until the first save. */
  path?: string
  /** False until the page has got one: while it loads, or asks for a password, nothing can be lost. */
  hasDocument: boolean
  /** What a document without a file begins with. */
  readonly content?: AiDocContent
  /** Names the document among the recovery copies until it has a file. */
  readonly draftName: string
  /** The files that the page may write, because it has opened or saved them. */
  readonly docWritablePaths: Map<string, WritableFile>
  readonly pdfWritablePaths: Set<string>
  readonly passwords: DocPasswords
  menuState: MenuState
  readonly closeState: PageQuestion<CloseAnswer>
  readonly closeSave: PageQuestion<boolean>
  /**
   * Its tab is closed, its work saved or given up: nothing is written for it any more. A page that ended otherwise may have sent its
   * last work just before.
   */
  isGone: boolean
  /** It was closed without an answer from its page: what it has kept is offered when the document opens next. */
  isLost: boolean
}

const CLOSE_STATE_TIMEOUT_MS = 2_000
const CLOSE_SAVE_TIMEOUT_MS = 120_000

/** What tabs of new documents are opened with. */
export interface NewDocument {
  content?: AiDocContent
  /** Of one that an earlier session has left unsaved. */
  draftName?: string
}

export function createDocsView(page: View, { path, content: document }: DocumentStart): DocsView {
  const { content, draftName = newDraftName() } = (document ?? {}) as NewDocument
  const clean: CloseState = { dirty: false, autoSave: false, filePath: null }
  return {
    page,
    path,
    hasDocument: false,
    content,
    draftName,
    docWritablePaths: new Map(),
    pdfWritablePaths: new Set(),
    passwords: new DocPasswords(),
    menuState: { commands: [], aiSidebar: true, darkCanvas: false },
    closeState: new PageQuestion<CloseAnswer>(page, {
      channel: DOCS.events.askCloseState,
      timeoutMs: CLOSE_STATE_TIMEOUT_MS,
      whenLate: { ...clean, dirty: true, unresponsive: true },
      whenGone: clean,
    }),
    closeSave: new PageQuestion(page, {
      channel: DOCS.events.askCloseSave,
      timeoutMs: CLOSE_SAVE_TIMEOUT_MS,
      whenLate: false,
      whenGone: false,
    }),
    isGone: false,
    isLost: false,
  }
}

/** Paths are compared as they are written. */
export function canDocWrite(view: DocsView, path: string): boolean {
  return !view.isGone && view.docWritablePaths.has(path)
}
