// The sections of a document as it is now: those of the file whose end is still there, and new ones, each with what the user set for it.
// A section is named by its last block in the file; new ones count on from where no file has blocks.

import type { Node } from 'prosemirror-model'
import type { DocSection, HeaderReference, SectionEdit } from '../../../main/docx'

export type SectionEdits = Readonly<Record<number, SectionEdit>>

const FIRST_NEW_SECTION = 1_000_000_000
const PREFIX = 'header:'

export function newSectionName(edits: SectionEdits): number {
  return Math.max(FIRST_NEW_SECTION, ...Object.keys(edits).map(Number)) + 1
}

export function isNewSection(name: number): boolean {
  return name > FIRST_NEW_SECTION
}

/** Text whose section has lost its end is in the next one, which takes over the headers and footers that it does not have itself. */
export function sectionsLeft(
  sections: readonly DocSection[],
  references: readonly HeaderReference[],
  isLeft: (name: number) => boolean,
): DocSection[] {
  const left: DocSection[] = []
  let gone: DocSection | undefined
  for (const stored of sections) {
    const own = withReferences(stored, references)
    const section = gone ? { ...own, headers: { ...gone.headers, ...own.headers }, footers: { ...gone.footers, ...own.footers } } : own
    gone = isLeft(section.lastBlockIndex) ? undefined : section
    if (!gone) left.push(section)
  }
  return left
}

export function withReferences(section: DocSection, references: readonly HeaderReference[]): DocSection {
  const own = references.filter(({ lastBlockIndex }) => lastBlockIndex === section.lastBlockIndex)
  if (own.length === 0) return section
  const shown = (kind: HeaderReference['kind']): DocSection['headers'] =>
    Object.fromEntries(own.flatMap(one => (one.kind === kind ? [[one.type, one.story.slice(PREFIX.length)]] : [])))
  return { ...section, headers: { ...section.headers, ...shown('header') }, footers: { ...section.footers, ...shown('footer') } }
}

/** What the file must say of headers and footers, so that the sections left show theirs. */
export function referencesLeft(
  sections: readonly DocSection[],
  references: readonly HeaderReference[],
  isLeft: (name: number) => boolean,
): HeaderReference[] {
  const stored = new Map(sections.map(section => [section.lastBlockIndex, section]))
  const changed = sectionsLeft(sections, references, isLeft).flatMap(section =>
    (['header', 'footer'] as const).flatMap(kind => {
      const old = stored.get(section.lastBlockIndex)![`${kind}s`]
      const now = Object.entries(section[`${kind}s`]) as [HeaderReference['type'], string][]
      return now.flatMap(([type, id]): HeaderReference[] =>
        old[type] === id
          ? []
          : [{ kind, type, lastBlockIndex: section.lastBlockIndex, story: `${PREFIX}${id}` as HeaderReference['story'] }],
      )
    }),
  )
  return [...changed, ...references.filter(({ lastBlockIndex }) => isNewSection(lastBlockIndex))]
}

export function withEdit(section: DocSection, edit: SectionEdit | undefined): DocSection {
  if (!edit) return section
  const { settings = section.settings, startType = section.startType, titlePg = section.titlePg, pageNumbers } = edit
  return {
    ...section,
    settings,
    startType,
    titlePg,
    ...(pageNumbers && { pageNumberStart: pageNumbers.start, pageNumberFormat: pageNumbers.fmt }),
  }
}

/**
 * The ends of all sections but the last: the index after its last block, and that one's end. `stored` are the names of the file's sections.
 */
export function endsOfSections(doc: Node, stored: readonly number[]): { name: number; end: number; at: number }[] {
  const names = new Map(stored.slice(0, -1).map(name => [String(name), name]))
  const ends: { name: number; end: number; at: number }[] = []
  doc.forEach((block, at, index) => {
    const name = block.isTextblock ? (block.attrs.sectionEnd as number | null) : names.get(block.attrs.source)
    if (typeof name === 'number') ends.push({ name, end: index + 1, at: at + block.nodeSize })
  })
  return ends
}
