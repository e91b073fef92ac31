// What the parts of the host share.

import { resolve } from 'node:path'
import type { Page } from '../../../runtime/types'
import type { FontStore } from '../../fonts'
import type { OpenFiles, PageRecords } from '../shared'
import type { EditorShell } from '../../shell'
import type { DeckStart, DeckThread } from '../../slides/deck'
import type { ShowMessage } from './channels'
import type { DeckSession } from './sessions/deck-session'
import type { DeckThreads } from './sessions/deck-threads'
import type { StyleTemplates } from './style-templates'

/** What other parts of the program give. */
export interface SlidesHostParts {
  /** Where decks find the fonts that they are measured with. */
  readonly fonts: DeckStart['fonts']
  readonly fontStore: FontStore
}

export interface SlidesContext extends SlidesHostParts {
  readonly shell: EditorShell
  readonly templates: StyleTemplates
  readonly files: OpenFiles
  readonly views: PageRecords<SlidesView>
  readonly sessions: Set<DeckSession>
  /** By path: two pages that open a file at the same time get one deck. */
  readonly opening: Map<string, Promise<DeckSession | undefined>>
  readonly threads: DeckThreads
}

/** What is kept for each page of the editor. */
export interface SlidesView {
  readonly page: Page
  /** The file whose deck it opens. Afterwards the session tells. */
  startPath?: string | undefined
  /** The name of a deck without a file that an earlier session has left. */
  readonly draftName?: string | undefined
  session?: DeckSession
  /** Until it has a deck. */
  thread?: DeckThread
  /** The user wants it to save without being asked, as the page told last. */
  savesItself?: boolean
  /** While the page presents to one: the audience's page, and what it was told last. */
  audience?: { page: Page; last?: ShowMessage }
  /** The page is an audience's. */
  presenter?: SlidesView
  /** The page has been told that it may close, so it keeps no unsaved work. */
  mayGo?: boolean
}

/** However the path is written. */
export function findSession({ sessions }: SlidesContext, path: string): DeckSession | undefined {
  return [...sessions].find(session => session.path !== undefined && resolve(session.path) === resolve(path))
}

export function sessionOf({ session }: SlidesView): DeckSession {
  if (!session) throw new Error('this page shows no deck')
  return session
}
