// Notes that were too long for their page end below the text of the next one.

import type { IrPage } from '../records'

/** Where pages stay as they are, the rest goes before the notes of its own page. */
export function joinNotes(pages: readonly IrPage[], { staysOnPage = false } = {}): void {
  for (const [index, page] of pages.entries()) {
    const { noteRest, footnotes = [] } = page
    if (!noteRest) continue
    delete page.noteRest
    const begun = staysOnPage ? undefined : pages[index - 1]?.footnotes?.at(-1)
    const [first, ...others] = noteRest
    if (begun) {
      begun.blocks.at(-1)?.lines.push(...first!.lines)
      begun.blocks.push(...others)
    } else if (footnotes[0]) footnotes[0].blocks.unshift(...noteRest)
    else {
      page.blocks.push(...noteRest)
      page.sections
        ?.at(-1)
        ?.columns.at(-1)
        ?.blocks.push(...noteRest)
    }
  }
}
