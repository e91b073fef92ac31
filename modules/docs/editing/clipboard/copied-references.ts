// References to the numbers of clauses that are copied along: in another document these are counted anew, and what names them must follow.
// Other programs read a reference as text.

import type { Node } from 'prosemirror-model'
import type { Bookmark } from '../../records/bookmarks'
import type { PieceFields } from '../../records/runs'

const NUMBER_SWITCH = /\\[rnw]/

/** Text for other programs; nothing for other pieces. */
export function referenceSpan({ attrs }: Node): [string, Record<string, string>, string] | undefined {
  const { refField, refInstr = '', text } = attrs.fields as PieceFields
  const [sort] = NUMBER_SWITCH.exec(refInstr) ?? []
  return refField && sort ? ['span', { 'data-reference': refField, 'data-sort': sort }, text] : undefined
}

/** The names by which references know a paragraph. */
export function bookmarkNames({ attrs }: Node): string | null {
  return (attrs.bookmarks as readonly Bookmark[]).map(({ name }) => name).join(' ') || null
}

/** Those of the bookmarks in a page that something in it refers to. */
export function referredBookmarks(page: Document): ReadonlySet<string> {
  const referred = new Set(Array.from(page.querySelectorAll<HTMLElement>('[data-reference]'), ({ dataset }) => dataset.reference))
  return new Set(
    Array.from(page.querySelectorAll<HTMLElement>('[data-bookmarks]'), namesOf)
      .flat()
      .filter(name => referred.has(name)),
  )
}

export function namesOf({ dataset }: HTMLElement): string[] {
  return dataset.bookmarks?.split(' ') ?? []
}

/** `name` is that of the bookmark in its new document. */
export function pastedReference({ dataset, textContent }: HTMLElement, name: string): PieceFields {
  const sort = NUMBER_SWITCH.exec(dataset.sort ?? '')?.[0] ?? String.raw`\r`
  return { text: textContent ?? '', refField: name, refInstr: ` REF ${name} ${sort} \\h ` }
}
