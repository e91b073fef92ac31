// All fields of a pivot table's source, ticked where they are used, and the button for one that is calculated.

import { Plus } from 'lucide-react'
import { useState } from 'react'
import { useStrings } from '../../../../page/strings'
import { Checkbox, IconButton, Option, PanelGroup } from '../../../../page/ui'
import { SHEETS_STRINGS } from '../../strings'
import { usesField, withoutAxisField, type PivotDesign } from '../../model/features/pivots/design'
import { CalculatedFieldDialog } from './PivotDialogs'
import { isNumericField, withSourceField, type SourceTable } from './source'

/**
 * What the parts of the panel share. They keep no design of their own: each change is handed up as
 * a whole new design, and the parts are drawn again from what comes back.
 */
export interface PivotPartProps {
  design: PivotDesign
  table: SourceTable
  onChange: (design: PivotDesign) => void
}

export function PivotFieldList({ design, table, onChange }: PivotPartProps) {
  const t = useStrings(SHEETS_STRINGS)
  const [isCalculating, setCalculating] = useState(false)
  const { fieldNames, values } = design
  const toggle = (field: number): void => {
    // A newly ticked field goes to the values if it is numeric in the source, and to the rows
    // otherwise.
    if (!usesField(design, field)) return onChange(withSourceField(design, table, field, isNumericField(table, field) ? 'values' : 'rows'))
    // Unticking takes a field out everywhere: first from the axes, then every measure made of it,
    // as one field can be summed and counted at once.
    const free = withoutAxisField(design, field)
    onChange({ ...free, values: values.filter(({ fieldIndex }) => fieldIndex !== field) })
  }
  return (
    <PanelGroup
      title={t('fields')}
      aside={<IconButton size="small" icon={<Plus />} label={t('calculatedField')} onClick={() => setCalculating(true)} />}
    >
      <div className="pivot-fields">
        {fieldNames.map((name, field) => (
          <Option key={field}>
            <Checkbox checked={usesField(design, field)} onChange={() => toggle(field)} />
            <span title={name}>{name}</span>
          </Option>
        ))}
      </div>
      {isCalculating && (
        <CalculatedFieldDialog
          fieldNames={fieldNames}
          taken={values.flatMap(({ calcName }) => calcName ?? [])}
          onClose={() => setCalculating(false)}
          onDone={made => {
            setCalculating(false)
            // A calculated field has no column in the source, so its index is -1. Numbers of
            // source fields begin at 0, so unticking one of those never removes it. It is added as
            // a sum behind the other measures.
            onChange({ ...design, values: [...values, { fieldIndex: -1, agg: 'sum', ...made }] })
          }}
        />
      )}
    </PanelGroup>
  )
}
