// What a field holds: what the user has filled in, or else what the file has.

import type { PdfFormValue } from '../../../main/pdf/edit/channels'
import type { FormField } from '../engine/messages'
import type { Changes } from './changes'

type Filled = PdfFormValue | undefined

/** A signature that the user has taken out leaves its field empty. */
export function isSigned(changes: Pick<Changes, 'drawings' | 'notes'>, { name, isChecked, signature }: FormField): boolean {
  const isKept = signature !== undefined && !changes.notes[signature]?.isDeleted
  return isChecked || isKept || changes.drawings.some(drawing => 'fieldName' in drawing && drawing.fieldName === name)
}

/** A box, or one button of a group. */
export function isTicked({ options: [option = ''], isChecked }: FormField, entry: Filled): boolean {
  if (!entry) return isChecked
  return (entry.kind !== 'checkbox' || entry.checked) && 'value' in entry && entry.value === option
}

export function valueIn({ value }: FormField, entry: Filled): string {
  return entry && 'value' in entry ? (entry.value ?? '') : value
}

/** What a text field shows, as the form writes it. */
export function shownIn(field: FormField, entry: Filled): string {
  return (entry?.kind === 'text' ? entry.shown : undefined) ?? valueIn(field, entry)
}

/** What is chosen where a choice takes several. */
export function chosenIn({ chosen = [] }: FormField, entry: Filled): readonly string[] {
  return entry?.kind === 'choice' ? (entry.values ?? []) : chosen
}
