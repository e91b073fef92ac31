// Footnotes and endnotes of a copy, written behind its text as word processors do: documents of ours make notes of them again, and other
// programs show them there.

import type { Fragment, Node } from 'prosemirror-model'
import { referencesIn, storyOf } from '../../model/stories'
import type { PieceFields } from '../../records/runs'

interface CopiedNote {
  text: Fragment
  number: string
}

/** By the keys of their stories, in the order of the text. */
export type CopiedNotes = ReadonlyMap<string, CopiedNote>

export function notesOf(content: Fragment, doc: Node): CopiedNotes {
  const notes = new Map<string, CopiedNote>()
  for (const { key, text } of content.content.flatMap(referencesIn)) {
    const story = storyOf(doc, key)
    if (story) notes.set(key, { text: story.node.content, number: text })
  }
  return notes
}

/** The number of a note in the text; nothing for other pieces. */
export function noteLink({ attrs }: Node, notes: CopiedNotes): HTMLElement | undefined {
  const { noteRef } = attrs.fields as PieceFields
  const key = `${noteRef?.kind}:${noteRef?.id}`
  return notes.has(key) ? numberLink(key, notes, ['anc', 'sym']) : undefined
}

export function noteBodies(notes: CopiedNotes, write: (text: Fragment) => DocumentFragment): HTMLElement[] {
  return Array.from(notes, ([key, { text }]) => {
    const body = document.createElement('div')
    body.id = nameOf(key, notes)
    body.append(write(text))
    body.querySelector('p, li')?.prepend(numberLink(key, notes, ['sym', 'anc']), ' ')
    return body
  })
}

/** Each leads to the other. */
function numberLink(key: string, notes: CopiedNotes, [own, other]: [own: string, other: string]): HTMLElement {
  const name = nameOf(key, notes)
  const link = document.createElement('a')
  link.className = name.replace(/\d+$/, own)
  link.setAttribute('name', name + own)
  link.setAttribute('href', `#${name}${other}`)
  link.append(Object.assign(document.createElement('sup'), { textContent: notes.get(key)!.number }))
  return link
}

/** Word processors know notes by such names. */
function nameOf(key: string, notes: CopiedNotes): string {
  return `sd${key.slice(0, key.indexOf(':'))}${Array.from(notes.keys()).indexOf(key) + 1}`
}
