import type { PdfDesk } from './desk'
import { hasChanges } from '../marking/changes'

/** The first change to a signed document waits until the user agrees. */
export function beforeChange({ marking, pdf, view }: PdfDesk, run: () => void): void {
  if (pdf.isSigned && !hasChanges(marking.changes)) view.change({ signedChange: run })
  else run()
}
