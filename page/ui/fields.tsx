// Text fields and check boxes: the browser's own controls in the program's dress.

import type { ComponentProps } from 'react'
import { withClass } from './Button'
import './fields.css'

export function TextField({ className, ...rest }: ComponentProps<'input'>) {
  return <input type="text" className={withClass('ui-field', className)} {...rest} />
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
