// Signatures go where the user clicks, or into the fields that wait for them.

import type { SignatureData } from '../../../main/hosts/pdf/channels'
import type { Box } from '../engine/messages'
import { isSigned } from '../marking/filled-field'
import type { PdfDesk, Placing, SignatureField } from '../desk/desk'
import { addSketch, type Sketch } from '../drawings/new-drawing'
import { arrangedPages } from '../desk/page-operations'
import { placingOf } from './signature-picture'

/** Into the field that was clicked; else it hangs at the pointer. */
export function takeSignature(desk: PdfDesk, data: SignatureData): void {
  const { signatureField } = desk.view.snapshot
  const placing = placingOf(data)
  desk.view.change({ tool: 'place', placing, dialog: undefined, signatureField: undefined, selected: undefined, selection: undefined })
  if (signatureField) signField(desk, signatureField)
}

/** With the signature in hand. */
export function signField(desk: PdfDesk, { page, field }: SignatureField): void {
  const { placing } = desk.view.snapshot
  if (placing) void addSketch(desk, page, fitted(placing, field.box, field.name))
}

/** Brings it into view with the signature in it. False when none is empty. */
export async function signNextField(desk: PdfDesk): Promise<boolean> {
  const { marking, reader, view } = desk
  const pages = arrangedPages(desk).map(({ page }) => page)
  const start = Math.max(0, pages.indexOf(view.snapshot.page))
  for (const page of [...pages.slice(start), ...pages.slice(0, start)]) {
    const fields = await reader.ask<'readFields'>({ do: 'readFields', page }, 0)
    const field = fields.find(one => one.kind === 'signature' && !isSigned(marking.changes, one))
    if (!field) continue
    signField(desk, { page, field })
    view.change({ goal: { page, box: field.box } })
    return true
  }
  return false
}

function fitted({ look, widthPt, heightPt }: Placing, [left, top, right, bottom]: Box, fieldName: string): Sketch {
  const scale = Math.min((right - left) / widthPt, (bottom - top) / heightPt)
  const [x, y] = [(left + right) / 2, (top + bottom) / 2]
  const [across, down] = [(widthPt * scale) / 2, (heightPt * scale) / 2]
  const isSignature = look.kind === 'ink' || look.kind === 'signature'
  return { ...look, ...(isSignature && { fieldName }), box: [x - across, y - down, x + across, y + down] } as Sketch
}
