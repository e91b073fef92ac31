import { textEditsOf } from '../content/content-changes'
import type { PdfDesk } from '../desk/desk'
import type { PageText } from '../engine/messages'
import type { Urgency } from '../engine/reader'

/** The words of the picture are what matters here, not how it looks. */
const SCALE = 0.1

/** The words of a page with the user's changes, which the worker learns only of pages that are shown. */
export async function readShown({ api, marking, reader, texts }: PdfDesk, page: number, urgency?: Urgency): Promise<PageText> {
  const changes = marking.changes.texts.filter(change => change.page === page)
  if (changes.length === 0) return reader.ask<'readText'>({ do: 'readText', page }, urgency)
  const { text } = await api.drawChangedPage({ pageIndex: page, scale: SCALE, textEdits: changes.flatMap(textEditsOf), imageEdits: [] })
  return (await texts.keepChanged(page, text)).after
}
