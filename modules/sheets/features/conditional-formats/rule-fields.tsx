// What a condition compares with, and how the cells look that it finds.

import { Bold, Italic, Strikethrough, Underline } from 'lucide-react'
import { useStrings } from '../../../../page/strings'
import {
  AppliedText,
  Checkbox,
  ColourField,
  Field,
  FieldGroup,
  IconButton,
  NumberField,
  Option,
  PanelRow,
  showMessage,
} from '../../../../page/ui'
import { faultOf } from '../../formula/tokens'
import { SHEETS_STRINGS } from '../../strings'
import type { Desk } from '../../desk/desk'
import { usePalette } from '../theme/theme-palette'
import { operandFormula, operandText, shownFormula, typedFormula } from '../operands'
import { comparedFormat } from '../../editing/rule-ranges'
import type { FormatRule, HighlightLook } from '../../model/features/rules/format-rule'

/**
 * `onChange` gets a whole new rule, as the given one is never changed in place.
 */
interface RuleFieldsProps {
  desk: Desk
  rule: FormatRule
  onChange: (rule: FormatRule) => void
}

/**
 * The type of the rule decides which fields appear. What is typed for a formula is turned into the
 * stored form first and then goes through `setFormula`, which alone passes it on.
 */
export function OperandFields({ desk, rule, onChange }: RuleFieldsProps) {
  const t = useStrings(SHEETS_STRINGS)
  // A rule without a rank is shown with 10.
  const { ruleType, formulas, text, rank = 10, percent, ranges } = rule
  const { book, sheet } = desk.editor
  // Formulas are stored without the equals sign, which is added only for the check. An empty one
  // is reported as a missing value before that. With a fault the message appears and the rule
  // stays as it was.
  const setFormula = (at: number, formula: string): void => {
    const fault = formula === '' ? 'value-missing' : faultOf(`=${formula}`)?.fault
    if (fault) showMessage(t(`fault-${fault}`))
    else onChange({ ...rule, formulas: formulas.with(at, formula) })
  }
  // There are as many fields as formulas: a single one is labelled as the value, two as from and
  // to. Dates and numbers are shown by the format of the cells that are compared.
  if (ruleType === 'cellIs') {
    return (
      <PanelRow>
        {formulas.map((formula, at) => (
          <Field key={at} label={formulas.length === 1 ? t('value') : t(at === 0 ? 'from' : 'to')}>
            <AppliedText
              value={operandText(formula, desk.rules(), comparedFormat(book, sheet, ranges))}
              onApply={typed => setFormula(at, operandFormula(typed, desk.rules()))}
            />
          </Field>
        ))}
      </PanelRow>
    )
  }
  // Both types are edited through their first formula alone; if there is none, the field starts
  // empty.
  if (ruleType === 'expression' || ruleType === 'timePeriod') {
    return (
      <Field label={t('formula')}>
        <AppliedText
          dir="ltr"
          value={shownFormula(formulas[0] ?? '', desk.rules())}
          onApply={typed => setFormula(0, typedFormula(typed, desk.rules()))}
        />
      </Field>
    )
  }
  if (ruleType === 'top10') {
    return (
      <PanelRow>
        <Field label={t('count')}>
          <NumberField value={rank} least={1} most={1000} decimals={0} onApply={next => onChange({ ...rule, rank: next })} />
        </Field>
        <Option>
          <Checkbox checked={percent} onChange={event => onChange({ ...rule, percent: event.target.checked })} />
          {t('percent')}
        </Option>
      </PanelRow>
    )
  }
  // Only a rule without any text property has no field here. An empty text still gets one, so that
  // it can be filled in.
  if (text === undefined) return null
  // A new text empties `formulas`, so that no formula written for the old text is left beside it.
  return (
    <Field label={t('text')}>
      <AppliedText value={text} onApply={next => onChange({ ...rule, text: next, formulas: [] })} />
    </Field>
  )
}

/**
 * The property of the look, the key of its label, and the icon. The first two differ for
 * strikethrough.
 */
const MARKS = [
  ['bold', 'bold', Bold],
  ['italic', 'italic', Italic],
  ['underline', 'underline', Underline],
  ['strikethrough', 'strike', Strikethrough],
] as const

/**
 * Each pick or click passes on a whole look, with the other properties copied from the current
 * one.
 */
export function LookFields({ desk, look, onChange }: { desk: Desk; look: HighlightLook; onChange: (look: HighlightLook) => void }) {
  const t = useStrings(SHEETS_STRINGS)
  const palette = usePalette(desk.editor)
  const colour = (name: 'fillColor' | 'fontColor', label: string, none: string) => {
    // `rest` is the look without this colour. Picking none hands that on, so the property is gone
    // rather than set to some empty value.
    const { [name]: current, ...rest } = look
    return (
      <FieldGroup label={label}>
        <ColourField
          label={label}
          groups={palette}
          current={current?.toLowerCase() ?? null}
          none={{ label: none, onPick: () => onChange(rest) }}
          onPick={color => onChange({ ...look, [name]: color })}
          onPickOther={hex => onChange({ ...look, [name]: `#${hex.toLowerCase()}` })}
        />
      </FieldGroup>
    )
  }
  // A second click on a mark stores `false` instead of taking the property out; `aria-pressed`
  // treats both alike.
  return (
    <>
      <PanelRow>
        {colour('fillColor', t('fillColour'), t('noFill'))}
        {colour('fontColor', t('textColour'), t('automatic'))}
      </PanelRow>
      <div className="panel-buttons">
        {MARKS.map(([name, text, Icon]) => (
          <IconButton
            key={name}
            size="small"
            icon={<Icon />}
            label={t(text)}
            aria-pressed={look[name] ?? false}
            onClick={() => onChange({ ...look, [name]: !look[name] })}
          />
        ))}
      </div>
    </>
  )
}

/** How the cells look that the rule finds. */
export function RuleSwatch({ rule: { look, colors } }: { rule: FormatRule }) {
  // A rule with a look shows its fill, or no background if it has none. Without a look the scale
  // colours are used: two or more become a gradient from left to right, a single one a plain area.
  const background = look ? look.fillColor : colors.length > 1 ? `linear-gradient(to right, ${colors.join(', ')})` : colors[0]
  return (
    <span
      className="rule-swatch"
      aria-hidden
      style={{
        background,
        color: look?.fontColor,
        fontWeight: look?.bold ? 700 : undefined,
        fontStyle: look?.italic ? 'italic' : undefined,
        textDecoration: look?.underline ? 'underline' : look?.strikethrough ? 'line-through' : undefined,
      }}
    >
      {look ? '123' : ''}
    </span>
  )
}
