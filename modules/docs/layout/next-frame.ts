// Where text goes on when a page or a column is full: into the next column, below on the same page, or on a new one with its number.

import type { Column } from './geometry'
import type { SectionPart } from './sections'

/** A page, or one of the columns of text on it. */
export interface PageFrame {
  part: SectionPart
  /** The page's number in its section, from 0. */
  pageOfSection: number
  number: number
  /** Counts the sheets of paper, from 1. */
  sheet: number
  /** An empty page stands before it, so that its section begins on the side that it wants. */
  isAfterBlank: boolean
  /** From 0; the others on the page stand in the frames before. */
  column: number
  /** The first text on its page, which decides header and footer. */
  first: Pick<PageFrame, 'part' | 'pageOfSection' | 'number'>
  isNewPage: boolean
  /** Below the text of other sections on the page. */
  topPx: number
  /** Where the section wants its text in the middle or at the foot of the page: so much further down. */
  movedPx: number
  /** Taken at the foot of the page by the notes of these. */
  notesPx: number
  /** Set where a section goes on below, so that its columns end alike. */
  heightPx?: number
}

/** What headers tell beside the number of their page. */
export interface PageCounts {
  /** Sheets of the whole document. */
  all: number
  ofSection: number
}

export function pageCounts(frames: readonly PageFrame[], { first }: PageFrame): PageCounts {
  const isOfSection = (one: PageFrame): boolean => one.isNewPage && one.first.part.index === first.part.index
  return { all: frames.at(-1)!.sheet, ofSection: frames.filter(isOfSection).length }
}

export function columnOf({ part, column }: Pick<PageFrame, 'part' | 'column'>): Column {
  return part.columns[column]!
}

const FIRST_NUMBERS: Partial<Record<string, number>> = { oddPage: 1, evenPage: 0 }
/** Less is left empty. */
const LEAST_PX = 24

/** `start` tells how the frame begins, and how far those before it reach down. */
export function nextFrame(
  before: PageFrame | undefined,
  part: PageFrame['part'],
  start: FrameStart = { beginsPage: false, textPx: Infinity },
): PageFrame {
  const isSame = before?.part.index === part.index
  if (before && !start.beginsPage) {
    const sheet = { ...before, part, movedPx: 0, isNewPage: false, isAfterBlank: false }
    if (isSame && before.column + 1 < part.columns.length) return { ...sheet, column: before.column + 1 }
    const topPx = before.topPx + (start.usedPx ?? Infinity)
    const notesPx = before.notesPx + (start.notesPx ?? 0)
    if (!isSame && part.goesOn && topPx + LEAST_PX < start.textPx - notesPx) {
      return { ...sheet, pageOfSection: 0, column: 0, topPx, notesPx, heightPx: undefined }
    }
  }
  const page = numbered(before, part)
  const { pageOfSection, number } = page
  return { ...page, part, column: 0, isNewPage: true, topPx: 0, movedPx: 0, notesPx: 0, first: { part, pageOfSection, number } }
}

export interface FrameStart {
  /** The document asks for a new page there, and not just for a new column. */
  beginsPage: boolean
  /** How high the text of a page may be. */
  textPx: number
  /** How far the frames before reach down, when their section ends there. */
  usedPx?: number
  /** How high their notes are. */
  notesPx?: number
}

function numbered(
  before: PageFrame | undefined,
  part: PageFrame['part'],
): Pick<PageFrame, 'pageOfSection' | 'number' | 'sheet' | 'isAfterBlank'> {
  const sheet = (before?.sheet ?? 0) + 1
  if (before?.part.index === part.index) {
    return { pageOfSection: before.pageOfSection + 1, number: before.number + 1, sheet, isAfterBlank: false }
  }
  const number = part.section.pageNumberStart ?? (before?.number ?? 0) + 1
  const wanted = FIRST_NUMBERS[part.section.startType]
  if (wanted === undefined) return { pageOfSection: 0, number, sheet, isAfterBlank: false }
  const first = number % 2 === wanted ? number : number + 1
  // Odd pages lie on the right: after another odd one the left stays empty.
  const isAfterBlank = before !== undefined && before.number % 2 === wanted
  return { pageOfSection: 0, number: first, sheet: isAfterBlank ? sheet + 1 : sheet, isAfterBlank }
}
