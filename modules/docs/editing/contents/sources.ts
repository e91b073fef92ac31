// The sources of a document, what a citation says of one, and the bibliography that lists them.

import type { Node } from 'prosemirror-model'
import { NodeSelection, type Command, type EditorState } from 'prosemirror-state'
import type { ParsedDocx } from '../../../../main/docx'
import { withText } from '../insert-block'
import type { DocumentSettings, ShownDocument } from '../../records/messages'
import type { PieceFields } from '../../records/runs'

export type Source = ParsedDocx['sources'][number]

/**
 * Once the settings hold a list it wins, even an empty one, so a document whose last source was
 * deleted does not fall back to those of `shown`.
 */
export function sourcesOf(doc: Node, { sources }: Pick<ShownDocument, 'sources'>): readonly Source[] {
  return (doc.attrs.settings as DocumentSettings).sources ?? sources
}

/** `tag` names the one that it takes the place of. */
export function putSource(source: Omit<Source, 'tag'>, tag: string | undefined, shown: Pick<ShownDocument, 'sources'>): Command {
  return changeSources(shown, sources => {
    // An edited source keeps its tag even if its author or year changes, since citations name it
    // by that tag. It also keeps its place in the list, and a tag that no source has leaves the
    // list as it was.
    const next = { ...source, tag: tag ?? freeTag(source, sources) }
    return tag === undefined ? [...sources, next] : sources.map(one => (one.tag === tag ? next : one))
  })
}

export function deleteSource(tag: string, shown: Pick<ShownDocument, 'sources'>): Command {
  return changeSources(shown, sources => sources.filter(one => one.tag !== tag))
}

export function insertCitation(source: Source): Command {
  return (state, dispatch) => {
    const { schema, selection, storedMarks, tr } = state
    if (!selection.$from.parent.isTextblock) return false
    // The text is fixed on insertion: a later edit of the source leaves it as it is, because
    // changeSources touches only the settings.
    const fields: PieceFields = { text: citationText(source), instrField: `CITATION ${source.tag}` }
    // The piece takes the marks that typed text would have here; the `false` below keeps
    // replaceSelectionWith from putting others in their place.
    const piece = schema.node('piece', { fields }, undefined, storedMarks ?? selection.$from.marks())
    dispatch?.(tr.replaceSelectionWith(piece, false).scrollIntoView())
    return true
  }
}

export function insertBibliography(shown: Pick<ShownDocument, 'sources'>): Command {
  return (state, dispatch) => {
    const piece = state.schema.node('piece', { fields: bibliography(sourcesOf(state.doc, shown)) })
    dispatch?.(withText(state, state.schema.node('paragraph', null, piece)).scrollIntoView())
    return true
  }
}

export function isAtBibliography({ selection }: EditorState): boolean {
  // Only a selected node counts, not a cursor beside it. The field may be known by its instruction
  // or by its XML.
  const fields = selection instanceof NodeSelection ? (selection.node.attrs.fields as PieceFields | undefined) : undefined
  return /\bBIBLIOGRAPHY\b/.test(fields?.instrField ?? fields?.fieldXml ?? '')
}

/** The selected one, from the sources as they are now. */
export function updateBibliography(shown: Pick<ShownDocument, 'sources'>): Command {
  return (state, dispatch) => {
    const { selection, tr, doc } = state
    if (!isAtBibliography(state)) return false
    tr.setNodeAttribute(selection.from, 'fields', bibliography(sourcesOf(doc, shown)))
    dispatch?.(tr.setSelection(NodeSelection.create(tr.doc, selection.from)))
    return true
  }
}

/** "(Calder, 2020)"; a decision without an author goes by its title. */
function citationText({ author, title, year }: Source): string {
  // Only what stands before the first comma counts: "Calder, Ann" gives "Calder". Without a year
  // the brackets hold just the name.
  const name = author.split(',')[0]!.trim() || title
  return `(${[name, year].filter(Boolean).join(', ')})`
}

export function sourceText({ author, title, year, publisher, url }: Source): string {
  const who = [author, year && `(${year})`].filter(Boolean).join(' ')
  // Each part loses one closing full stop, as the join adds its own: "Report." and "Press" give
  // "Report. Press".
  return [who, title, publisher, url]
    .filter(Boolean)
    .map(part => part!.replace(/\.$/, ''))
    .join('. ')
}

function bibliography(sources: readonly Source[]): PieceFields {
  const lines = sources.map(sourceText).toSorted((a, b) => a.localeCompare(b))
  // Without sources a dash stands in, so that the field's text is not empty.
  return { text: lines.join('\n') || '–', instrField: 'BIBLIOGRAPHY' }
}

function changeSources(shown: Pick<ShownDocument, 'sources'>, change: (sources: readonly Source[]) => readonly Source[]): Command {
  return ({ doc, tr }, dispatch) => {
    // The whole list is written into the document's settings, not just the change, and from then
    // on sourcesOf reads it from there.
    const settings: DocumentSettings = { ...doc.attrs.settings, sources: change(sourcesOf(doc, shown)) }
    dispatch?.(tr.setDocAttribute('settings', settings))
    return true
  }
}

/**
 * "Calder, Ann" and "c. 2020" give Calder2020; if that is taken, Calder2020-2, then Calder2020-3.
 * A name with no letters or digits becomes Source.
 */
function freeTag({ author, title, year }: Omit<Source, 'tag'>, sources: readonly Source[]): string {
  const name = (author.split(',')[0]! || title).replaceAll(/[^\p{L}\p{N}]/gu, '').slice(0, 12) || 'Source'
  const start = `${name}${year.replaceAll(/\D/g, '')}`
  let tag = start
  for (let number = 2; sources.some(one => one.tag === tag); number++) tag = `${start}-${number}`
  return tag
}
