// From a field of the form to the next one, which may be on a page that does not exist while it is out of sight.

import type { KeyboardEvent } from 'react'
import type { FormField } from '../engine/messages'
import { isSigned } from '../marking/filled-field'
import type { PdfDesk } from '../desk/desk'
import { arrangedPages } from '../desk/page-operations'

const FIELD = '.pdf-field, .pdf-signature-field'
/** Until a page that comes into view has its fields. */
const PATIENCE_MS = 2_000
const LOOK_EVERY_MS = 10

/** Between fields of the same page the browser finds its way. */
export function leavesFields({ target, shiftKey }: KeyboardEvent): boolean {
  const sheet = (target as Element).matches(FIELD) && (target as Element).closest('.pdf-sheet')
  const fields = sheet ? [...sheet.querySelectorAll(FIELD)] : []
  return fields.length > 0 && fields.at(shiftKey ? 0 : -1) === target
}

/** After the last one, the first one follows. */
export async function focusFieldAfter(desk: PdfDesk, from: Element, step: 1 | -1): Promise<void> {
  const pages = arrangedPages(desk).map(({ page }) => page)
  const start = pages.indexOf(Number(from.closest<HTMLElement>('.pdf-sheet')!.dataset.page))
  for (let steps = 1; steps <= pages.length; steps++) {
    const page = pages[(start + steps * step + steps * pages.length) % pages.length]!
    const fields = await desk.reader.ask<'readFields'>({ do: 'readFields', page }, 0)
    const field = fields.filter(field => isFilled(desk, field)).at(step === 1 ? 0 : -1)
    if (!field) continue
    desk.view.change({ goal: { page, box: field.box } })
    return (await fieldOnPage(page, step))?.focus({ preventScroll: true })
  }
}

/** Whoever opens a form and presses Tab at once wants to fill in its first field. */
export async function untilFieldsInSight(desk: PdfDesk): Promise<void> {
  const { reader, view } = desk
  const { page } = view.snapshot
  // The page tells itself of fields that cannot be read.
  const fields = await reader.ask<'readFields'>({ do: 'readFields', page }, 0).catch(() => [])
  if (fields.some(field => isFilled(desk, field))) await fieldOnPage(page, 1)
}

function isFilled({ marking }: PdfDesk, field: FormField): boolean {
  return field.kind === 'signature' ? !isSigned(marking.changes, field) : !field.isReadOnly
}

async function fieldOnPage(page: number, step: 1 | -1): Promise<HTMLElement | undefined> {
  for (const end = performance.now() + PATIENCE_MS; performance.now() < end;) {
    const field = [...document.querySelectorAll<HTMLElement>(`.pdf-sheet[data-page="${page}"] :is(${FIELD})`)].at(step === 1 ? 0 : -1)
    if (field) return field
    await new Promise(resolve => setTimeout(resolve, LOOK_EVERY_MS))
  }
  return undefined
}
