/*
 * Offers three heights for a text as segments and hands the picked one to `onPick`; it keeps no
 * state, so the caller has to pass the new `value` back in.
 */
import { AlignVerticalJustifyCenter, AlignVerticalJustifyEnd, AlignVerticalJustifyStart } from 'lucide-react'
import { useStrings } from '../../../page/strings'
import { FieldGroup, Segments } from '../../../page/ui'
import { SLIDES_STRINGS } from '../strings'

type Anchor = 'top' | 'middle' | 'bottom'

/** How high a text stands in its box or cell. */
export function AnchorField({ value, onPick }: { value: Anchor | undefined; onPick: (anchor: Anchor) => void }) {
  const t = useStrings(SLIDES_STRINGS)
  // `as const` keeps each value a literal of `Anchor` instead of a plain string.
  const options = [
    { value: 'top', label: t('atTop'), icon: <AlignVerticalJustifyStart /> },
    { value: 'middle', label: t('inMiddle'), icon: <AlignVerticalJustifyCenter /> },
    { value: 'bottom', label: t('atBottom'), icon: <AlignVerticalJustifyEnd /> },
  ] as const
  return (
    <FieldGroup label={t('textPlace')}>
      <Segments label={t('textPlace')} options={options} value={value} onPick={onPick} />
    </FieldGroup>
  )
}
