// A length of the document, in centimetres.

import type { ComponentProps } from 'react'
import { NumberField } from '../../../page/ui'
import { TWIPS_PER_CM } from '../look/lengths'

export interface LengthFieldProps extends Omit<ComponentProps<typeof NumberField>, 'unit' | 'step' | 'value' | 'most' | 'onApply'> {
  /** Missing for what has no length of its own. */
  twips: number | undefined
  mostTwips?: number
  onApply: (twips: number) => void
}

export function LengthField({ twips, mostTwips = Infinity, onApply, ...rest }: LengthFieldProps) {
  return (
    <NumberField
      {...rest}
      unit="cm"
      step={0.1}
      most={mostTwips / TWIPS_PER_CM}
      value={twips === undefined ? undefined : twips / TWIPS_PER_CM}
      onApply={cm => onApply(Math.round(cm * TWIPS_PER_CM))}
    />
  )
}
