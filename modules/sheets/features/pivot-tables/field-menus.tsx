// The menus of a pivot table's fields.

import { useStrings, type Texts } from '../../../../page/strings'
import { MenuChoice, MenuItem, MenuLine, Submenu } from '../../../../page/ui'
import { SHEETS_STRINGS, type SheetsKey } from '../../strings'
import { AGGREGATIONS, changedAxisField, type Measure, type PivotDesign, type PivotPlace } from '../../model/features/pivots/design'

/**
 * "amounts" is never stored: it stands for a measure without `showDataAs`.
 */
const SHARES = ['amounts', 'percentOfTotal', 'percentOfRow', 'percentOfCol'] as const
/**
 * "none" likewise stands for a field without `grouping`.
 */
const UNITS = ['none', 'yearMonth', 'month', 'quarter', 'year'] as const
/**
 * The order here is the order in the submenu for moving. Each place is paired with the key of its
 * label.
 */
export const PLACES: [PivotPlace, SheetsKey][] = [
  ['rows', 'pivotRows'],
  ['columns', 'pivotColumns'],
  ['values', 'values'],
  ['pages', 'pivotFilters'],
]

interface MoveProps {
  place: PivotPlace
  /** Undefined takes the field out. */
  onMove: (to: PivotPlace | undefined) => void
}

interface MeasureMenuProps extends MoveProps {
  measure: Measure
  onChange: (measure: Measure) => void
  onFormat: () => void
}

/**
 * A measure with a formula gets no choice of aggregation and cannot be moved, only removed. How it
 * is shown and its number format can still be changed.
 */
export function MeasureMenu({ measure, onChange, onFormat, ...move }: MeasureMenuProps) {
  const t = useStrings(SHEETS_STRINGS)
  // Picking "amounts" must take the key away, since `styleOf` gives percentages to a measure that
  // has any `showDataAs` and no format of its own.
  const { showDataAs: _, ...plain } = measure
  // A new aggregation drops the caption, even one that somebody has typed. `withCaptions` then
  // fills in the usual one, so that "sum: Tax" does not stay above a count.
  const { caption: __, ...unnamed } = measure
  return (
    <>
      {measure.formula === undefined && (
        <>
          <MenuChoice
            title={t('summariseBy')}
            value={measure.agg}
            options={AGGREGATIONS.map(value => ({ value, label: t(`agg-${value}`) }))}
            onPick={agg => onChange({ ...unnamed, agg })}
          />
          <MenuLine />
        </>
      )}
      <MenuChoice
        title={t('showAs')}
        value={measure.showDataAs ?? 'amounts'}
        options={SHARES.map(value => ({ value, label: t(`as-${value}`) }))}
        onPick={picked => onChange(picked === 'amounts' ? plain : { ...measure, showDataAs: picked })}
      />
      <MenuLine />
      <MenuItem onPick={onFormat}>{`${t('numberFormat')}…`}</MenuItem>
      <MoveItems {...move} isCalculated={measure.formula !== undefined} />
    </>
  )
}

interface FieldMenuProps extends MoveProps {
  design: PivotDesign
  field: number
  kind: 'dates' | 'numbers' | 'texts'
  onChange: (design: PivotDesign) => void
  onFilter: () => void
  onSteps: () => void
}

export function FieldMenu({ design, field, kind, onChange, onFilter, onSteps, ...move }: FieldMenuProps) {
  const t = useStrings(SHEETS_STRINGS)
  // Only rows and columns hold fields that can be grouped or filtered here. For a field that
  // stands elsewhere this is undefined, and just the items for moving and removing are left.
  const axisField = [...design.rows, ...design.columns].find(one => one.field === field)
  // The grouping may be of another kind than dates, and the menu of units then shows "none".
  const { grouping } = axisField ?? {}
  return (
    <>
      {axisField && kind === 'dates' && (
        <>
          <MenuChoice
            title={t('groupBy')}
            value={grouping?.kind === 'date' ? grouping.dateUnit : 'none'}
            options={UNITS.map(value => ({ value, label: t(`unit-${value}`) }))}
            onPick={unit =>
              onChange(
                // What was left out are labels of the old groups.
                changedAxisField(design, field, () =>
                  unit === 'none' ? { field } : { field, grouping: { kind: 'date', dateUnit: unit } },
                ),
              )
            }
          />
          <MenuLine />
        </>
      )}
      {axisField && kind === 'numbers' && <MenuItem onPick={onSteps}>{`${t('groupInSteps')}…`}</MenuItem>}
      {axisField && <MenuItem onPick={onFilter}>{`${t('filter')}…`}</MenuItem>}
      <MoveItems {...move} />
    </>
  )
}

/**
 * The place where the field already stands is not offered. Removing goes through the same
 * callback, with undefined as the target.
 */
function MoveItems({ place, onMove, isCalculated = false }: MoveProps & { isCalculated?: boolean }) {
  const t = useStrings(SHEETS_STRINGS)
  return (
    <>
      {!isCalculated && (
        <Submenu label={t('moveTo')}>
          {PLACES.filter(([one]) => one !== place).map(([one, name]) => (
            <MenuItem key={one} onPick={() => onMove(one)}>
              {t(name)}
            </MenuItem>
          ))}
        </Submenu>
      )}
      <MenuItem onPick={() => onMove(undefined)}>{t('remove')}</MenuItem>
    </>
  )
}

/**
 * The name of a calculated measure wins. Otherwise `fieldIndex` must lie within `fieldNames`: with
 * Client, Lawyer, Net and Tax, index 3 gives Tax along with the label of its aggregation. A
 * caption is not looked at.
 */
export function nameOfMeasure(
  { agg, fieldIndex, calcName }: Measure,
  { fieldNames }: Pick<PivotDesign, 'fieldNames'>,
  t: Texts<SheetsKey>,
): string {
  return calcName ?? t('measureOf', { measure: t(`agg-${agg}`), field: fieldNames[fieldIndex]! })
}
