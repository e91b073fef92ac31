import { PDFTextField } from '@pdfme/pdf-lib'
import type { Pdfium } from '../pdfium'
import { openDocument } from './open-document'

/** How many letters a text may have, by the field's name. Where it is written in several boxes, none of them says so. */
export async function listFieldLimits(pdfium: Pdfium, bytes: Uint8Array): Promise<Record<string, number>> {
  const fields = (await openDocument(pdfium, bytes)).getForm().getFields()
  return Object.fromEntries(
    fields.flatMap(field => {
      const limit = field instanceof PDFTextField ? field.getMaxLength() : undefined
      return limit === undefined ? [] : [[field.getName(), limit]]
    }),
  )
}
