import type { PdfColor } from '../../../main/pdf/edit/channels'
import { focusWhenActive, keepPressesUntilActive } from '../../editor'
import { markText, type MarkKind } from '../marking/marks'
import { rangeOn, type TextSelection } from '../reading/selected-text'
import { beforeChange } from '../desk/before-change'
import type { PdfDesk } from '../desk/desk'
import { afterMarks, waitForMark } from '../desk/early-marks'
import { arrangedPages } from '../desk/page-operations'

/** What underlines and strikes words is not seen in the colour of a highlight. */
const LINE_COLORS: Record<Exclude<MarkKind, 'highlight'>, PdfColor> = { underline: [0.12, 0.36, 0.66], strikeout: [0.7, 0.15, 0.12] }

/** Marks what is selected, one mark a page. With a note, its field opens beside the document. */
export function markSelected(desk: PdfDesk, kind: MarkKind, hasNote = false): void {
  const { selection } = desk.view.snapshot
  if (!selection) return
  beforeChange(desk, () => {
    const isEarly = [selection.anchor, selection.head].some(({ page }) => desk.texts.isAwaited(page))
    const marked = mark(desk, selection, kind, hasNote)
    if (!isEarly) return
    // What the user selects meanwhile is for his next mark.
    desk.view.change({ selection: undefined })
    waitForMark(marked)
    // The note's field comes with the mark.
    if (hasNote) keepPressesUntilActive()
    if (hasNote) afterMarks(() => focusWhenActive(() => undefined))
  })
}

export function colorFor({ view }: PdfDesk, kind: MarkKind): PdfColor {
  return kind === 'highlight' ? view.snapshot.highlightColor : [...LINE_COLORS[kind]]
}

async function mark(desk: PdfDesk, selected: TextSelection, kind: MarkKind, hasNote: boolean) {
  const { author, marking, texts } = desk
  const selection = await texts.selectedNow(selected)
  const order = arrangedPages(desk).map(({ page }) => page)
  const color = colorFor(desk, kind)
  const ranges = order.flatMap(page => rangeOn(selection, page, order) ?? [])
  const marks = await Promise.all(ranges.map(async range => markText(await texts.read(range.page, 0), range, { kind, color, author })))
  const visible = marks.filter(({ boxes }) => boxes.length > 0)
  if (visible.length === 0) return
  marking.addMarks(...visible)
  desk.view.change({
    ...(desk.view.snapshot.selection === selected && { selection: undefined }),
    ...(hasNote && { tool: 'select', right: 'comments', writing: visible[0]!.id }),
  })
}
