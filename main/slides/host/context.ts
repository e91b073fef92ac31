// What the parts of the host share.

import type { View } from '../../../runtime/types'
import type { SlideFonts } from '../../fonts'
import type { Turns } from '../../files'
import type { PageRecords, RecoveryCopies } from '../../hosts/shared'
import type { EditorShell } from '../../shell'
import type { DeckSession } from './sessions/deck-session'

export interface SlidesContext {
  readonly shell: EditorShell
  /** One for all decks. */
  readonly fonts: SlideFonts
  readonly recovery: RecoveryCopies
  /** Saves of one file follow each other. */
  readonly saves: Turns
  readonly views: PageRecords<SlidesView>
  readonly sessions: Set<DeckSession>
  /** By path: two pages that open a file at the same time get one deck. */
  readonly opening: Map<string, Promise<DeckSession | undefined>>
  /** Blank decks that this run has made and nobody has named yet. */
  readonly untitled: Set<string>
}

/** What is kept for each page of the editor. */
export interface SlidesView {
  readonly page: View
  /** The file that its tab was opened for. Afterwards the session tells. */
  readonly startPath?: string
  session?: DeckSession
  /** The user wants it to save without being asked, as the page told last. */
  savesItself?: boolean
  /** It has been told that it may close, so it keeps no unsaved work. */
  mayGo?: boolean
}

export function sessionOf({ session }: SlidesView): DeckSession {
  if (!session) throw new Error('this page shows no deck')
  return session
}
