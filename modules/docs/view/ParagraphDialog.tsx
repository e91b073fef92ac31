// Indents and spaces of the selected paragraphs, in the units that people think in.

import { useState } from 'react'
import { useStrings } from '../../../page/strings'
import { Field, FormDialog, NumberField } from '../../../page/ui'
import type { DocsEditor } from '../editing/editor'
import { selectedParagraphs, setParagraphFormat } from '../editing/paragraph-format'
import type { ParagraphAttrs } from '../look/paragraph-look'
import { DOCS_STRINGS, type DocsKey } from '../strings'
import { TWIPS_PER_CM, TWIPS_PER_POINT } from './lengths'

const CM = { name: 'cm', twips: TWIPS_PER_CM, step: 0.1 }
const POINTS = { name: 'pt', twips: TWIPS_PER_POINT, step: 1 }

const FIELDS = [
  { field: 'indentLeft', label: 'indentStart', unit: CM },
  { field: 'indentRight', label: 'indentEnd', unit: CM },
  { field: 'indentFirstLine', label: 'firstLine', unit: CM },
  { field: 'spaceBefore', label: 'spaceBefore', unit: POINTS },
  { field: 'spaceAfter', label: 'spaceAfter', unit: POINTS },
] as const satisfies { field: string; label: DocsKey; unit: typeof CM }[]

/** In twips; where there is no number, the style's own value holds. */
type Lengths = Record<(typeof FIELDS)[number]['field'], number | undefined>

export function ParagraphDialog({ editor, onClose }: { editor: DocsEditor; onClose: () => void }) {
  const t = useStrings(DOCS_STRINGS)
  const [given] = useState(() => lengthsOf(editor))
  const [changed, setChanged] = useState<Partial<Lengths>>({})
  const lengths = { ...given, ...changed }
  const apply = (): void => {
    if (Object.keys(changed).length > 0) editor.run(setParagraphFormat(changed))
    onClose()
  }
  return (
    <FormDialog title={t('paragraph')} cancelLabel={t('cancel')} submitLabel={t('apply')} hasTwoColumns onCancel={onClose} onSubmit={apply}>
      {FIELDS.map(({ field, label, unit: { name, twips, step } }) => (
        <Field key={field} label={t(label)}>
          <NumberField
            unit={name}
            step={step}
            value={lengths[field] === undefined ? undefined : lengths[field] / twips}
            placeholder={t('automatic')}
            onApply={length => setChanged({ ...changed, [field]: Math.round(length * twips) })}
            onClear={() => setChanged({ ...changed, [field]: undefined })}
          />
        </Field>
      ))}
    </FormDialog>
  )
}

function lengthsOf({ view, look }: DocsEditor): Lengths {
  const [paragraph] = selectedParagraphs(view.state)
  const shown = look.paragraph((paragraph?.node.attrs ?? { styleId: null, list: null, format: {} }) as ParagraphAttrs)
  const { indentLeft, indentRight, firstLine, before, after } = shown
  return { indentLeft, indentRight, indentFirstLine: firstLine, spaceBefore: before, spaceAfter: after }
}
