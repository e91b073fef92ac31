// Indents and spaces of the selected paragraphs, in the units that people think in.

import { useState } from 'react'
import { useStrings } from '../../../page/strings'
import { FormDialog, TextField } from '../../../page/ui'
import type { DocsEditor } from '../editing/editor'
import { selectedParagraphs, setParagraphFormat } from '../editing/paragraph-format'
import type { ParagraphAttrs } from '../look/paragraph-look'
import { DOCS_STRINGS, type DocsKey } from '../strings'
import { TWIPS_PER_CM, TWIPS_PER_POINT, lengthText, twipsOf } from './lengths'

const FIELDS = [
  { field: 'indentLeft', label: 'indentStart', unit: TWIPS_PER_CM },
  { field: 'indentRight', label: 'indentEnd', unit: TWIPS_PER_CM },
  { field: 'indentFirstLine', label: 'firstLine', unit: TWIPS_PER_CM },
  { field: 'spaceBefore', label: 'spaceBefore', unit: TWIPS_PER_POINT },
  { field: 'spaceAfter', label: 'spaceAfter', unit: TWIPS_PER_POINT },
] as const satisfies { field: string; label: DocsKey; unit: number }[]

type Values = Record<(typeof FIELDS)[number]['field'], string>

export function ParagraphDialog({ editor, onClose }: { editor: DocsEditor; onClose: () => void }) {
  const t = useStrings(DOCS_STRINGS)
  const [given] = useState(() => valuesOf(editor))
  const [values, setValues] = useState(given)
  const apply = (): void => {
    const changed = FIELDS.filter(({ field }) => values[field] !== given[field])
    // Where there is no number, the style's own value holds.
    const format = Object.fromEntries(changed.map(({ field, unit }) => [field, twipsOf(values[field], unit)]))
    if (changed.length > 0) editor.run(setParagraphFormat(format))
    onClose()
  }
  return (
    <FormDialog title={t('paragraph')} cancelLabel={t('cancel')} submitLabel={t('apply')} hasTwoColumns onCancel={onClose} onSubmit={apply}>
      {FIELDS.map(({ field, label }) => (
        <label key={field}>
          {t(label)}
          <TextField inputMode="decimal" value={values[field]} onChange={event => setValues({ ...values, [field]: event.target.value })} />
        </label>
      ))}
    </FormDialog>
  )
}

function valuesOf({ view, look }: DocsEditor): Values {
  const [paragraph] = selectedParagraphs(view.state)
  const shown = look.paragraph((paragraph?.node.attrs ?? { styleId: null, list: null, format: {} }) as ParagraphAttrs)
  const twips = { ...shown, indentFirstLine: shown.firstLine, spaceBefore: shown.before, spaceAfter: shown.after }
  return Object.fromEntries(FIELDS.map(({ field, unit }) => [field, lengthText(twips[field], unit)])) as Values
}
