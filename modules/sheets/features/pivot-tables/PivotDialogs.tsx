// What the menus of a pivot table's fields ask for.

import { useState } from 'react'
import { numberSeparators } from '../../../../common'
import { amountIn } from '../../../../main/charts/edit'
import { PivotFormulaError, parsePivotFormula } from '../../../../main/xlsx/features/pivots'
import { formatValue } from '../../../../main/xlsx/number-format'
import { useStrings } from '../../../../page/strings'
import { Dropdown, FormDialog, NumberField, TextField } from '../../../../page/ui'
import { SHEETS_STRINGS, type SheetsKey } from '../../strings'
import type { Desk } from '../../desk/desk'
import { kindOfFormat, numberFormats, shownFormat, typedFormat } from '../cell-format/number-formats'
import { SearchedList } from '../cell-lists/SearchedList'
import { comparedText, comparedValue } from '../operands'
import type { AxisField, FieldFilter, PivotDesign } from '../../model/features/pivots/design'
import { nameOfMeasure } from './field-menus'
import { membersOf } from '../../model/features/pivots/members'
import type { SourceTable } from './source'

/**
 * The dialogs call onClose only when they are cancelled. After onDone they stay open until the
 * owner takes them away, so each owner closes them in its own onDone.
 */
interface DialogProps<Result> {
  onClose: () => void
  onDone: (result: Result) => void
}

type Condition = 'none' | 'equal' | 'contains' | 'beginsWith' | 'top' | 'greaterThan' | 'between'

/**
 * The order of the keys is the order in the dropdown. All but "none" are also the op of a filter,
 * so a stored op can be taken as the condition as it is.
 */
const CONDITIONS: Record<Condition, SheetsKey> = {
  none: 'tickedMembers',
  equal: 'conditionEqual',
  contains: 'conditionContains',
  beginsWith: 'conditionBegins',
  top: 'conditionTop',
  greaterThan: 'conditionGreater',
  between: 'conditionBetween',
}
/**
 * These compare the member's own label with a text. The remaining conditions, "none" aside,
 * compare the numbers of one data field.
 */
const BY_LABEL = ['equal', 'contains', 'beginsWith'] as const
/**
 * The highest count that the "top" condition takes.
 */
const MOST_MEMBERS = 10_000

interface FilterDialogProps extends DialogProps<AxisField> {
  desk: Desk
  design: PivotDesign
  axisField: AxisField
  table: SourceTable
}

/**
 * Shows either the ticked members or one condition. The two exclude each other in the result: it
 * carries hidden members or a filter, never both, whatever was typed under the other choice
 * before.
 */
export function FilterDialog({ desk, design, axisField, table, onClose, onDone }: FilterDialogProps) {
  const t = useStrings(SHEETS_STRINGS)
  const { field, grouping, hidden = [], filter } = axisField
  // Members of a grouped field are groups and not values of the source, so the source's number
  // format is left aside for them.
  const format = grouping ? undefined : table.numberFormats[field]
  // Read once when the dialog opens; ticks and texts rest on this list, so it must not change
  // under them. Both lists run in parallel: shown[at] belongs to labels[at].
  const [{ labels, shown }] = useState(() => membersOf(table, axisField))
  /** What the table shows for each member. */
  const [texts] = useState(() => new Map(labels.map((member, at) => [member, formatValue(shown[at]!, format, desk.editor.format).trim()])))
  // One number among the members is enough for the typed text to be read as a value instead of
  // being compared as it stands.
  const hasNumbers = shown.some(value => typeof value === 'number')
  // An axis field with a filter opens at its condition, any other at the ticked members.
  const [condition, setCondition] = useState<Condition>(filter?.op ?? 'none')
  const [text, setText] = useState(filter?.kind === 'label' ? comparedText(filter.value, desk.rules(), format) : '')
  // Count, from and to are kept together, so a number typed for one condition is still there after
  // a look at another. "top" starts with 10.
  const [numbers, setNumbers] = useState<{ count?: number; from?: number; to?: number }>(filter?.kind === 'value' ? filter : { count: 10 })
  const [dataField, setDataField] = useState(filter?.kind === 'value' ? filter.dataField : 0)
  // Holds the written texts and not the members. Two members that are written alike, such as 1.001
  // and 1.002 in the format 0.00, share one line and one tick, and the line is ticked as soon as
  // one of them is not hidden.
  const [ticked, setTicked] = useState<ReadonlySet<string>>(
    () => new Set([...texts].flatMap(([member, written]) => (hidden.includes(member) ? [] : written))),
  )
  const [search, setSearch] = useState('')
  // Undefined for "none" and for the conditions on numbers, so it also tells which fields the form
  // shows.
  const label = BY_LABEL.find(one => one === condition)
  const { count, from, to } = numbers
  // The filter as typed so far, or undefined while something is missing, which keeps the dialog
  // from being submitted. With "none" the last line is reached too, but its result is not used
  // then.
  const made = ((): FieldFilter | undefined => {
    if (label) return text === '' ? undefined : { kind: 'label', op: label, value: hasNumbers ? comparedValue(text, desk.rules()) : text }
    if (condition === 'top') return count === undefined ? undefined : { kind: 'value', dataField, op: 'top', count }
    if (condition === 'greaterThan') return from === undefined ? undefined : { kind: 'value', dataField, op: 'greaterThan', from }
    return from === undefined || to === undefined ? undefined : { kind: 'value', dataField, op: 'between', from, to }
  })()
  const tick = (member: string): void => {
    // A new set, because React would not draw again for the same one changed in place.
    const next = new Set(ticked)
    // delete tells whether the text was there, so one call both unticks it and decides whether it
    // has to be added.
    if (!next.delete(member)) next.add(member)
    setTicked(next)
  }
  const submit = (): void => {
    // Built from the field and its grouping alone, so that earlier hidden members or an earlier
    // filter do not slip into the result.
    const plain = { field, ...(grouping && { grouping }) }
    // Goes back from texts to members: every member whose text is not ticked is hidden, also those
    // that share a text. With nothing left out the key is missing altogether.
    const left = [...texts].flatMap(([member, written]) => (ticked.has(written) ? [] : member))
    if (condition === 'none') onDone({ ...plain, ...(left.length > 0 && { hidden: left }) })
    else if (made) onDone({ ...plain, filter: made })
  }
  // One number of the condition. Only the count has limits and must be whole; the others may be
  // negative and have up to six decimals.
  const number = (name: 'count' | 'from' | 'to', key: SheetsKey) => (
    <label>
      {t(key)}
      <NumberField
        value={numbers[name]}
        read={amountIn}
        least={name === 'count' ? 1 : undefined}
        most={name === 'count' ? MOST_MEMBERS : undefined}
        decimals={name === 'count' ? 0 : 6}
        onApply={value => setNumbers({ ...numbers, [name]: value })}
      />
    </label>
  )
  return (
    <FormDialog
      title={`${t('filter')}: ${design.fieldNames[field]}`}
      cancelLabel={t('cancel')}
      submitLabel={t('apply')}
      isIncomplete={condition === 'none' ? ticked.size === 0 : made === undefined}
      onCancel={onClose}
      onSubmit={submit}
    >
      <Dropdown
        ariaLabel={t('condition')}
        value={condition}
        options={Object.entries(CONDITIONS).map(([value, key]) => ({ value, label: t(key) }))}
        onPick={picked => setCondition(picked as Condition)}
      />
      {condition === 'none' && (
        <SearchedList
          label={t('value')}
          values={[...new Set(texts.values())]}
          search={search}
          onSearch={setSearch}
          onPick={member => member !== undefined && tick(member)}
          ticked={ticked}
          onTick={tick}
        />
      )}
      {label && (
        <label>
          {t('text')}
          <TextField value={text} maxLength={255} onChange={event => setText(event.target.value)} />
        </label>
      )}
      {condition !== 'none' && !label && design.values.length > 1 && (
        <Dropdown
          ariaLabel={t('values')}
          value={String(dataField)}
          options={design.values.map((measure, at) => ({ value: String(at), label: nameOfMeasure(measure, design, t) }))}
          onPick={picked => setDataField(Number(picked))}
        />
      )}
      {condition === 'top' && number('count', 'count')}
      {(condition === 'greaterThan' || condition === 'between') && number('from', condition === 'between' ? 'from' : 'value')}
      {condition === 'between' && number('to', 'to')}
    </FormDialog>
  )
}

/**
 * Groups the numbers of a field in steps of equal width. The result holds nothing but field and
 * grouping: hidden members and a filter belonged to the members before the grouping, and are not
 * passed on.
 */
export function StepsDialog({ axisField, onClose, onDone }: DialogProps<AxisField> & { axisField: AxisField }) {
  const t = useStrings(SHEETS_STRINGS)
  const { field, grouping } = axisField
  // A field that is not yet grouped by range starts with steps of 100 from 0.
  const [step, setStep] = useState(grouping?.kind === 'range' ? grouping.rangeStep : 100)
  const [start, setStart] = useState(grouping?.kind === 'range' ? (grouping.rangeStart ?? 0) : 0)
  return (
    <FormDialog
      title={t('groupInSteps')}
      cancelLabel={t('cancel')}
      submitLabel={t('apply')}
      onCancel={onClose}
      onSubmit={() => onDone({ field, grouping: { kind: 'range', rangeStep: step, rangeStart: start } })}
    >
      <label>
        {t('step')}
        <NumberField value={step} read={amountIn} least={0.000001} decimals={6} onApply={setStep} />
      </label>
      <label>
        {t('from')}
        <NumberField value={start} read={amountIn} decimals={6} onApply={setStart} />
      </label>
    </FormDialog>
  )
}

/**
 * What the dialog hands over: the name is trimmed, and the formula has decimal points and no
 * leading "=".
 */
interface CalculatedField {
  calcName: string
  formula: string
}

/** "Fees / Hours": fields by their names, with the four operations. */
export function CalculatedFieldDialog({
  taken,
  fieldNames,
  onClose,
  onDone,
}: DialogProps<CalculatedField> & { taken: readonly string[]; fieldNames: readonly string[] }) {
  const t = useStrings(SHEETS_STRINGS)
  const [name, setName] = useState('')
  const [formula, setFormula] = useState('')
  // Names are compared without regard to case and outer spaces, with the fields of the source as
  // well as with the calculated ones, so " fees" is taken where "Fees" exists.
  const isTaken = [...taken, ...fieldNames].some(other => other.trim().toLowerCase() === name.trim().toLowerCase())
  // The same converted text is tested and handed on. The state keeps what was typed, so the field
  // does not change under the user's hands.
  const written = withDecimalPoints(formula)
  const isReadable = canRead(written, fieldNames)
  return (
    <FormDialog
      title={t('calculatedField')}
      cancelLabel={t('cancel')}
      submitLabel={t('add')}
      isIncomplete={name.trim() === '' || isTaken || !isReadable}
      onCancel={onClose}
      onSubmit={() => onDone({ calcName: name.trim(), formula: written.trim().replace(/^=/, '') })}
    >
      <label>
        {t('name')}
        <TextField value={name} maxLength={255} onChange={event => setName(event.target.value)} />
      </label>
      {isTaken && <p role="status">{t('nameDefined')}</p>}
      <label>
        {t('formula')}
        <TextField dir="ltr" value={formula} maxLength={1024} onChange={event => setFormula(event.target.value)} />
      </label>
      <p>{t('calculatedHint', { fields: fieldNames.join(', ') })}</p>
    </FormDialog>
  )
}

/** Numbers are typed as the language writes them; names in quotes stay. */
function withDecimalPoints(formula: string): string {
  // The quoted names come first in the pattern, so a comma inside them is found as part of the
  // name and put back unchanged. Outside, only a comma right between two digits counts: '1,5 net'
  // * 2,5 becomes '1,5 net' * 2.5. Where the language does not write a decimal comma, the formula
  // stays as typed.
  return numberSeparators().decimal === ','
    ? formula.replaceAll(/'[^']*'|(?<=\d),(?=\d)/g, found => (found === ',' ? '.' : found))
    : formula
}

/**
 * Tries the parser and drops its result. It runs at each drawing, so half a formula merely keeps
 * the button off; an error of another kind is thrown on and not taken for a typing mistake.
 */
function canRead(formula: string, fieldNames: readonly string[]): boolean {
  try {
    parsePivotFormula(formula, fieldNames)
    return true
  } catch (error) {
    if (error instanceof PivotFormulaError) return false
    throw error
  }
}

/**
 * The list and the text field share one state: a picked format is written into the field, and what
 * is typed there decides which entry the list shows.
 */
export function NumberFormatDialog({ desk, code, onClose, onDone }: DialogProps<string> & { desk: Desk; code: string }) {
  const t = useStrings(SHEETS_STRINGS)
  const [text, setText] = useState(shownFormat(code))
  const formats = numberFormats(desk.editor, t)
  // Follows from the text at each drawing. The entry for other formats is added to the list only
  // while the text matches none of the known ones.
  const kind = kindOfFormat(typedFormat(text), formats)
  return (
    <FormDialog
      title={t('numberFormat')}
      cancelLabel={t('cancel')}
      submitLabel={t('apply')}
      onCancel={onClose}
      onSubmit={() => onDone(typedFormat(text))}
    >
      <Dropdown
        ariaLabel={t('numberFormat')}
        value={kind}
        options={kind === 'other' ? [...formats, { value: 'other', label: t('otherFormat') }] : formats}
        onPick={picked => setText(shownFormat(formats.find(one => one.value === picked)?.code ?? text))}
      />
      <label>
        {t('ownFormat')}
        <TextField dir="ltr" value={text} maxLength={255} onChange={event => setText(event.target.value)} />
      </label>
    </FormDialog>
  )
}
