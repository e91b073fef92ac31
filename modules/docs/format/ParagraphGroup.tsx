// Indents and spaces of the selected paragraphs, in the units that people think in.

import { useStrings } from '../../../page/strings'
import { Field, NumberField } from '../../../page/ui'
import { useStore } from '../../shared'
import type { DocsEditor } from '../editing/editor'
import { selectedParagraphs, setParagraphFormat } from '../editing/paragraph-format'
import type { ParagraphAttrs } from '../look/paragraph-look'
import { DOCS_STRINGS, type DocsKey } from '../strings'
import { TWIPS_PER_CM, TWIPS_PER_POINT } from '../view/lengths'
import type { GroupProps } from './group'

const CM = { name: 'cm', twips: TWIPS_PER_CM, step: 0.1 }
const POINTS = { name: 'pt', twips: TWIPS_PER_POINT, step: 1 }

const FIELDS = [
  { field: 'indentLeft', label: 'indentStart', unit: CM },
  { field: 'indentRight', label: 'indentEnd', unit: CM },
  { field: 'indentFirstLine', label: 'firstLine', unit: CM },
  { field: 'spaceBefore', label: 'spaceBefore', unit: POINTS },
  { field: 'spaceAfter', label: 'spaceAfter', unit: POINTS },
] as const satisfies { field: string; label: DocsKey; unit: typeof CM }[]

export function ParagraphGroup({ desk: { editor } }: GroupProps) {
  const t = useStrings(DOCS_STRINGS)
  const lengths = useStore(editor, () => lengthsOf(editor))
  return FIELDS.map(({ field, label, unit: { name, twips, step } }) => (
    <Field key={field} label={t(label)}>
      <NumberField
        unit={name}
        step={step}
        value={lengths[field] / twips}
        onApply={length => editor.run(setParagraphFormat({ [field]: Math.round(length * twips) }))}
        onClear={() => editor.run(setParagraphFormat({ [field]: undefined }))}
      />
    </Field>
  ))
}

/** In twips. */
function lengthsOf({ view, look }: DocsEditor): Record<(typeof FIELDS)[number]['field'], number> {
  const [paragraph] = selectedParagraphs(view.state)
  const shown = look.paragraph((paragraph?.node.attrs ?? { styleId: null, list: null, format: {} }) as ParagraphAttrs)
  const { indentLeft, indentRight, firstLine, before, after } = shown
  return { indentLeft, indentRight, indentFirstLine: firstLine, spaceBefore: before, spaceAfter: after }
}
