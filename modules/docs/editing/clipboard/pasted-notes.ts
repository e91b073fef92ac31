// Footnotes and endnotes in HTML. Word processors write their text behind all other, and the number there and the one in the text lead to
// each other: that is how they are told from links, whatever program they come from.

import type { NoteKind } from '../notes'

export interface NoteInPage {
  kind: NoteKind
  /** What holds its text, without the number. */
  body: Element
}

/** Takes the notes out of the page. By the links that are their numbers in the text. */
export function takeNotes(page: Document): ReadonlyMap<Element, NoteInPage> {
  const notes = new Map<Element, NoteInPage>()
  const links = Array.from(page.querySelectorAll('a[href^="#"][name]'))
  const byName = new Map(links.map(link => [link.getAttribute('name'), link]))
  const numbers = new Set<Element>()
  for (const link of links) {
    const own = byName.get(link.getAttribute('href')!.slice(1))
    const body = own?.closest('div, li') ?? own?.closest('p')
    const isNote = own !== undefined && own !== link && own.getAttribute('href') === `#${link.getAttribute('name')}`
    if (!isNote || !body || numbers.has(link) || body.contains(link)) continue
    numbers.add(own)
    notes.set(link, { kind: /edn|endnote/i.test(link.getAttribute('href')!) ? 'endnote' : 'footnote', body })
    own.remove()
  }
  for (const { body } of notes.values()) {
    const list = body.parentElement
    body.remove()
    // The line above the notes.
    if (list && list !== page.body && !list.textContent.trim() && !list.querySelector('img, table')) list.remove()
  }
  return notes
}
