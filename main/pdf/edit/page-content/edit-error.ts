import { CodedError, errorText } from '../../../../common'
import type { PdfRefusal, PdfRefusalCode } from '../channels'

/** Refuses one edit for a reason that the user is told; the others are applied. */
export class EditError extends CodedError<PdfRefusalCode> {}

export function refusalOf(error: unknown): PdfRefusal {
  return { reason: errorText(error), ...(error instanceof EditError && { code: error.code }) }
}
