// Text fields and check boxes: the browser's own controls in the program's dress.

import { useEffect, useRef, type ComponentProps } from 'react'
import { withClass } from './Button'
import './fields.css'

export function TextField({ className, ...rest }: ComponentProps<'input'>) {
  return <input type="text" className={withClass('ui-field', className)} {...rest} />
}

export interface PasswordFieldProps extends Omit<ComponentProps<'input'>, 'type' | 'ref'> {
  /** The last one was wrong. The next one is typed in its place. */
  isRefused: boolean
}

export function PasswordField({ isRefused, ...rest }: PasswordFieldProps) {
  const field = useRef<HTMLInputElement>(null)
  useEffect(() => {
    if (isRefused) field.current?.select()
  }, [isRefused])
  return <TextField ref={field} type="password" aria-invalid={isRefused} {...rest} />
}

export function TextArea({ className, ...rest }: ComponentProps<'textarea'>) {
  return <textarea className={withClass('ui-field', className)} {...rest} />
}

export interface CheckboxProps extends Omit<ComponentProps<'input'>, 'type'> {
  /** Some of what it stands for is ticked, but not all. */
  isMixed?: boolean
}

export function Checkbox({ isMixed = false, className, ...rest }: CheckboxProps) {
  return (
    <input
      type="checkbox"
      className={withClass('ui-checkbox', className)}
      ref={element => {
        if (element) element.indeterminate = isMixed
      }}
      {...rest}
    />
  )
}
