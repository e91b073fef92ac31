import type { PdfFormValue } from '../../../main/pdf/edit/channels'
import { totalsAfter } from '../marking/form-totals'
import type { PdfDesk } from './desk'

/** Fills a field, and then the totals that the form makes of it. */
export async function fillIn({ marking, form }: PdfDesk, value: PdfFormValue): Promise<void> {
  const { name } = value
  marking.fill(value)
  try {
    for (const total of totalsAfter(name, await form.read(), marking.changes.fields)) marking.fillTotal(total, name)
  } catch (error) {
    console.error('The fields of the form could not be read.', error)
  }
}
