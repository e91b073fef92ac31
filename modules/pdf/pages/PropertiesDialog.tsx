/*
 * Shows four properties of the document for editing and hands them on as a change in `marking`,
 * not as a write to the file. Protected documents can be read here but not edited.
 */
import { useState } from 'react'
import { useStrings } from '../../../page/strings'
import { Field, FormDialog, TextField } from '../../../page/ui'
import { PDF_STRINGS } from '../strings'
import { beforeChange } from '../desk/before-change'
import type { PdfDesk } from '../desk/desk'

/**
 * Each name is both a key of the properties and the key of its label in the strings.
 */
const FIELDS = ['title', 'author', 'subject', 'keywords'] as const

/** What the file says about itself. */
export function PropertiesDialog({ desk, onClose }: { desk: PdfDesk; onClose: () => void }) {
  const t = useStrings(PDF_STRINGS)
  const { marking, pdf } = desk
  // Changes made earlier win over what the file says, so reopening the dialog shows the latest
  // values.
  const [properties, setProperties] = useState({ ...pdf.properties, ...marking.changes.properties })
  return (
    <FormDialog
      title={t('properties')}
      cancelLabel={t('cancel')}
      submitLabel={t('apply')}
      isIncomplete={pdf.isProtected}
      onCancel={onClose}
      onSubmit={() => {
        onClose()
        // All properties are passed, including those left as they were.
        beforeChange(desk, () => marking.change({ properties }))
      }}
    >
      {FIELDS.map(name => (
        <Field key={name} label={t(name)}>
          <TextField
            value={properties[name]}
            readOnly={pdf.isProtected}
            onChange={event => setProperties({ ...properties, [name]: event.target.value })}
          />
        </Field>
      ))}
    </FormDialog>
  )
}
