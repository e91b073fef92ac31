// Checks what the model gave as a style. Loaded when it first gives one, because no other part of the page needs the library for schemas.

import { workbookStyleEditSchema, type WorkbookStyleEdit } from '../../../main/xlsx/contract'

export function styleOf(given: unknown): WorkbookStyleEdit {
  return workbookStyleEditSchema.parse(given)
}
