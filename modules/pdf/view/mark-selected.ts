import { markText, type MarkKind } from '../marking/marks'
import { rangeOn, type TextSelection } from '../reading/selected-text'
import type { PdfDesk } from './desk'

/** Marks what is selected, one mark a page. With a note, its field opens beside the document. */
export function markSelected(desk: PdfDesk, kind: MarkKind, hasNote: boolean): void {
  const { selection } = desk.view.snapshot
  if (!selection) return
  beforeChange(desk, () => void mark(desk, selection, kind, hasNote))
}

/** The first change to a signed document waits until the user agrees. */
export function beforeChange({ marking, pdf, view }: PdfDesk, run: () => void): void {
  if (pdf.isSigned && !marking.isChanged) view.change({ signedChange: run })
  else run()
}

async function mark({ author, marking, pdf, texts, view }: PdfDesk, selection: TextSelection, kind: MarkKind, hasNote: boolean) {
  const ranges = pdf.pages.flatMap((_, page) => rangeOn(selection, page) ?? [])
  const marks = await Promise.all(ranges.map(async range => markText(await texts.read(range.page, 0), range, kind, author)))
  const visible = marks.filter(({ boxes }) => boxes.length > 0)
  if (visible.length === 0) return
  marking.add(...visible)
  view.change({ selection: undefined, ...(hasNote && { right: 'comments', writing: visible[0]!.id }) })
}
