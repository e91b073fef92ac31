// A field of a form: its label above it, below it what is wrong, or else what belongs there.

import { useId, type ReactNode } from 'react'
import './form-field.css'

/** What ties a control to its label and its note. */
export interface FieldControl {
  id: string
  'aria-describedby': string | undefined
  'aria-invalid': boolean
}

export interface FormFieldProps {
  label: string
  isRequired?: boolean
  hint?: string
  /** Takes the place of the hint. */
  error?: string
  children: (control: FieldControl) => ReactNode
}

export function FormField({ label, isRequired, hint, error, children }: FormFieldProps) {
  const id = useId()
  const note = error ?? hint
  return (
    <div className="form-field">
      <label htmlFor={id}>{isRequired ? `${label} *` : label}</label>
      {children({ id, 'aria-describedby': note && `${id}-note`, 'aria-invalid': error !== undefined })}
      {note && (
        <p id={`${id}-note`} role={error ? 'alert' : undefined}>
          {note}
        </p>
      )}
    </div>
  )
}
