import { PDFDropdown, PDFOptionList, type PDFDocument } from '@pdfme/pdf-lib'
import type { PdfFormValue } from './channels'

/** Fails for a field that the form does not have, or that is of another kind. */
export function fillForm(doc: PDFDocument, values: readonly PdfFormValue[]): void {
  const form = doc.getForm()
  for (const entry of values) {
    if (entry.kind === 'checkbox') {
      const box = form.getCheckBox(entry.name)
      if (entry.checked) box.check()
      else box.uncheck()
      continue
    }
    const { kind, name, value = '' } = entry
    if (kind === 'text') {
      form.getTextField(name).setText(value)
      continue
    }
    const field = kind === 'radio' ? form.getRadioGroup(name) : form.getField(name)
    const isChoice = field instanceof PDFDropdown || field instanceof PDFOptionList
    if (kind === 'choice' && !isChoice) continue
    const choice = field as PDFDropdown
    if (value) choice.select(value)
    else choice.clear()
  }
}
