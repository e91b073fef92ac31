// Checks what the model gave as a style. Loaded when it first gives one, because no other part of the page needs the library for schemas.

import { workbookStyleEditSchema, type WorkbookStyleEdit } from '../../../main/xlsx/contract'

/** `form` tells the model what would have been taken. */
export function styleOf(given: unknown, form: string): WorkbookStyleEdit {
  const { data, error } = workbookStyleEditSchema.safeParse(given)
  if (data) return data
  const wrong = error!.issues.map(({ path, message }) => [...path, message].join(': '))
  throw new Error(`${wrong.join('; ')}. A style is ${form}`)
}
