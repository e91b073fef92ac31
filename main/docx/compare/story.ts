// What the comparison of one text must know: the body, a header, or the notes, each in the part of its version.

import type { RevisionInfo } from '../model'
import type { Vocabulary } from './word-sets'

export interface Story {
  /** Who changed everything, and when. */
  readonly change: RevisionInfo
  /**
   * A paragraph ends that both versions have: what comes next is dated otherwise. Some programs take changes of one minute for a single one,
   * also over the end of a paragraph, which then goes with them.
   */
  endLine(): void
  vocabulary: Vocabulary
  /** Bookmarks of the old version to which fields refer, and whether the new one has them, too. */
  targets: ReadonlyMap<string, 'both' | 'old'>
  /** Equal for elements that are the same, whatever ids a version has for what lies outside of its text. */
  identity(xml: string, isOld: boolean): string
  /** Whether two `w:pPr` make paragraphs look alike. */
  isSameLine(now: string, old: string): boolean
  /** The same of two `w:rPr`, each in a paragraph with such a `w:pPr`. */
  isSameText(now: string, old: string, lines: { now: string; old: string }): boolean
  /** An element of the old version as it may stand in the new one. */
  adopted(xml: string): string
  /** The two stand in the same place: what belongs to them is compared, too. */
  met(old: string, now: string): void
  /** The properties of a section that both versions have. */
  section(now: string, old: string): string
  /** For what must have a number that nothing else has. */
  newNumber(): number
  /** So much of the new text is done. */
  done(length: number): void
}
