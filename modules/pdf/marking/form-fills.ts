// Texts, ticks and crosses that somebody has put on a form. The saved file keeps a list of them, so that they can be changed later.

import type { PdfStaticFormFill } from '../../../main/pdf/edit/channels'
import { inverse, mapBox } from '../engine/places'
import type { Drawing } from './drawings'

/** The whole list for the next save; nothing while it stays as it is. */
export function formFillsOf(
  drawings: readonly Drawing[],
  saved: readonly PdfStaticFormFill[],
  takenFills: readonly string[] = [],
): PdfStaticFormFill[] | undefined {
  const added = drawings.flatMap(drawing => fillOf(drawing) ?? [])
  if (added.length + takenFills.length === 0) return undefined
  return [...saved.filter(({ id }) => !takenFills.includes(id)), ...added]
}

function fillOf(drawing: Drawing): PdfStaticFormFill | undefined {
  const { id, page: pageIndex, box, toView } = drawing
  const place = { id, pageIndex, rect: [...mapBox(inverse(toView), box)] as PdfStaticFormFill['rect'] }
  if (drawing.kind === 'ink' && drawing.sign) return { ...place, kind: drawing.sign, widthPt: drawing.widthPt }
  if (drawing.kind !== 'text' || drawing.text.trim() === '') return undefined
  const { text, shown, columnPt, sizePt, color } = drawing
  return { ...place, kind: 'text', text, ...(shown !== undefined && { shown }), ...(columnPt && { columnPt }), sizePt, color }
}
