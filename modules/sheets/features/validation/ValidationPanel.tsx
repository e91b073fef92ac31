// What may be entered into the selected cells.

import { useState } from 'react'
import type { CellArea, DataValidationRecord } from '../../../../main/xlsx/contract'
import { toA1Address } from '../../../../main/xlsx/package'
import { useStrings } from '../../../../page/strings'
import { AppliedText, Button, Checkbox, Dropdown, Field, Option, PanelGroup, PanelRow, TextArea, showMessage } from '../../../../page/ui'
import { useStore } from '../../../editor'
import { areasText, selectionOf } from '../../formula/cell-ranges'
import { faultOf } from '../../formula/tokens'
import type { Selection } from '../../model/selection'
import { SHEETS_STRINGS, type SheetsKey } from '../../strings'
import type { Desk } from '../../desk/desk'
import { changeFeature, useFeature } from '../change'
import { operandFormula, operandText, shownFormula, typedFormula } from '../operands'
import { RangeField } from '../RangeField'
import { RuleCells } from '../RuleCells'
import { validationAt } from './allowed'
import { withRule, withoutRule } from './change-rules'

/**
 * The keys are the values of ruleType as stored in a rule, and their order is that of the
 * dropdown.
 */
const KINDS: Record<string, SheetsKey> = {
  none: 'anyValue',
  list: 'valueList',
  whole: 'wholeNumber',
  decimal: 'number',
  date: 'date',
  time: 'time',
  textLength: 'textLength',
  custom: 'conditionFormula',
}
/**
 * The first two compare with two formulas, the others with one; setOperator keeps the number in
 * step.
 */
const OPERATORS: Record<string, SheetsKey> = {
  between: 'conditionBetween',
  notBetween: 'conditionNotBetween',
  equal: 'conditionEqual',
  notEqual: 'conditionNotEqual',
  greaterThan: 'conditionGreater',
  greaterThanOrEqual: 'conditionGreaterEqual',
  lessThan: 'conditionLess',
  lessThanOrEqual: 'conditionLessEqual',
}
const STYLES: Record<string, SheetsKey> = { stop: 'errorStop', warning: 'errorWarn', information: 'errorTell' }
/** The longest texts in a file. */
const LONGEST = { title: 32, text: 255, list: 255 }

/**
 * Shows one rule, found by the active cell or kept from the last change made here, and lists the
 * others as buttons that select their cells. Without a rule it offers an unsaved one, which enters
 * the workbook with the first change.
 */
export function ValidationPanel({ desk }: { desk: Desk }) {
  const t = useStrings(SHEETS_STRINGS)
  const { editor } = desk
  const rules = useFeature(desk, 'validation')
  const selection = useStore(editor, snapshot => snapshot.selection)
  /** The rule may have got other cells than those that are selected. */
  const [edited, setEdited] = useState<{ rule: DataValidationRecord; selection: Selection }>()
  // The kept rule counts only while the selection is the same object and the rule is still in the
  // list. If a rule of A1 is moved to C1 while A1 stays selected, the panel goes on showing it; a
  // new selection, or a change that replaces the rule, ends that.
  const isEdited = edited?.selection === selection && rules.includes(edited.rule)
  const rule = isEdited ? edited.rule : validationAt(editor, selection.active)
  // Remembers the new rule only if the change went through. The identical object has to be both
  // stored and remembered, because isEdited looks it up by identity.
  const setRule = (next: DataValidationRecord): void => {
    if (changeFeature(desk, 'validation', now => withRule(now, rule, next))) setEdited({ rule: next, selection })
  }
  const others = rules.filter(one => one !== rule)
  // A single extended rule makes the panel read only for all rules of the sheet, not just for that
  // one.
  const areFixed = rules.some(({ isExtended }) => isExtended)
  // The key on RuleFields builds the fields anew for each active cell, so half-typed text does not
  // move on to another cell's rule. Removing takes the rule's own ranges if it was edited here,
  // and otherwise only the selected ones, since the rule found may cover more cells.
  return (
    <>
      <PanelGroup title={rule ? areasText(rule.ranges) : areasText(selection.ranges)}>
        {areFixed ? (
          <p className="panel-note">{t('fixedValidation')}</p>
        ) : (
          <RuleFields
            key={toA1Address(selection.active.row, selection.active.column)}
            desk={desk}
            rule={rule ?? newRule(selection.ranges)}
            onChange={setRule}
          />
        )}
        {rule && !areFixed && (
          <Button
            size="small"
            onClick={() => changeFeature(desk, 'validation', now => withoutRule(now, isEdited ? edited.rule.ranges : selection.ranges))}
          >
            {t('removeHere')}
          </Button>
        )}
      </PanelGroup>
      {others.length > 0 && (
        <PanelGroup title={t('otherRules')}>
          {others.map((one, at) => (
            <Button key={at} size="small" look="quiet" onClick={() => editor.select(selectionOf(one.ranges))}>
              {`${areasText(one.ranges)} · ${t(KINDS[one.ruleType] ?? 'anyValue')}`}
            </Button>
          ))}
        </PanelGroup>
      )}
    </>
  )
}

/**
 * The type none with no formulas allows anything, so this is a neutral start. The ranges are
 * copied because the record needs a list of its own that may be written to.
 */
function newRule(ranges: readonly CellArea[]): DataValidationRecord {
  return {
    ranges: [...ranges],
    ruleType: 'none',
    formulas: [],
    allowBlank: true,
    suppressDropdown: false,
    showInputMessage: true,
    showErrorMessage: true,
  }
}

/** What a new rule begins with: no date of 1900, to which nobody compares. */
const FIRST_FORMULAS: Record<string, readonly string[]> = {
  none: [],
  custom: ['TRUE'],
  date: ['TODAY()', 'TODAY()+30'],
  time: ['0.375', '0.75'],
}

interface RuleFieldsProps {
  desk: Desk
  rule: DataValidationRecord
  /**
   * Takes the complete next rule, not just the changed parts.
   */
  onChange: (rule: DataValidationRecord) => void
}

function RuleFields({ desk, rule, onChange }: RuleFieldsProps) {
  const t = useStrings(SHEETS_STRINGS)
  // A rule that names no operator counts as between, and one without an error style as stop.
  const { ruleType, operator = 'between', formulas, allowBlank, suppressDropdown, errorStyle = 'stop' } = rule
  const hasOperands = !['none', 'list', 'custom'].includes(ruleType)
  // Starts the formulas afresh, as those of one kind seldom fit another, and removes the operator
  // from kinds that do not compare. Going from a list to whole numbers gives between with 0 and
  // 100; a list begins as one quoted text with yes and no in the user's language.
  const setKind = (kind: string): void => {
    const { operator: _, ...rest } = rule
    const isCompared = !['none', 'list', 'custom'].includes(kind)
    onChange({
      ...rest,
      ruleType: kind,
      formulas: kind === 'list' ? [`"${t('yes')},${t('no')}"`] : [...(FIRST_FORMULAS[kind] ?? ['0', '100'])],
      ...(isCompared && { operator: 'between' }),
    })
  }
  const setOperator = (next: string): void => {
    const count = next === 'between' || next === 'notBetween' ? 2 : 1
    // Keeps what is there and fills a gap with the first formula: between 5 and 10 becomes equal
    // to 5, and going back gives between 5 and 5.
    onChange({ ...rule, operator: next, formulas: Array.from({ length: count }, (_, at) => formulas[at] ?? formulas[0] ?? '0') })
  }
  const setFormula = (at: number, formula: string): void => {
    // Formulas are stored without the equals sign, which the parser needs in front. Empty text is
    // caught first with a fault of its own. On a fault the user gets a message and the rule stays
    // unchanged.
    const fault = formula === '' ? 'value-missing' : faultOf(`=${formula}`)?.fault
    if (fault) showMessage(t(`fault-${fault}`))
    else onChange({ ...rule, formulas: formulas.with(at, formula) })
  }
  // The hint's fields stand outside the check for none, as a cell that accepts anything can still
  // have a hint. Editing the hint also switches it on, as picking an error style does for the
  // refusal; editing the refusal's text leaves its switch alone. The arrow's checkbox is the
  // reverse of suppressDropdown.
  return (
    <>
      <RuleCells desk={desk} rule={rule} onChange={onChange} />
      <PanelRow>
        <Field label={t('allowed')}>
          <Dropdown
            ariaLabel={t('allowed')}
            value={ruleType}
            options={Object.entries(KINDS).map(([value, key]) => ({ value, label: t(key) }))}
            onPick={setKind}
          />
        </Field>
        {hasOperands && (
          <Field label={t('condition')}>
            <Dropdown
              ariaLabel={t('condition')}
              value={operator}
              options={Object.entries(OPERATORS).map(([value, key]) => ({ value, label: t(key) }))}
              onPick={setOperator}
            />
          </Field>
        )}
      </PanelRow>
      {hasOperands && (
        <PanelRow>
          {formulas.map((formula, at) => (
            <Field key={at} label={formulas.length === 1 ? t('value') : t(at === 0 ? 'from' : 'to')}>
              <AppliedText
                value={operandText(formula, desk.rules(), ruleType === 'date' ? 'yyyy-mm-dd' : ruleType === 'time' ? 'hh:mm' : undefined)}
                onApply={text => setFormula(at, operandFormula(text, desk.rules()))}
              />
            </Field>
          ))}
        </PanelRow>
      )}
      {ruleType === 'custom' && (
        <Field label={t('formula')}>
          <AppliedText
            dir="ltr"
            value={shownFormula(formulas[0] ?? '', desk.rules())}
            onApply={text => setFormula(0, typedFormula(text, desk.rules()))}
          />
        </Field>
      )}
      {ruleType === 'list' && <ListFields desk={desk} rule={rule} onChange={onChange} />}
      {ruleType !== 'none' && (
        <>
          <Option>
            <Checkbox checked={allowBlank} onChange={event => onChange({ ...rule, allowBlank: event.target.checked })} />
            {t('allowEmpty')}
          </Option>
          {ruleType === 'list' && (
            <Option>
              <Checkbox checked={!suppressDropdown} onChange={event => onChange({ ...rule, suppressDropdown: !event.target.checked })} />
              {t('arrowInCell')}
            </Option>
          )}
          <Field label={t('whenRefused')}>
            <Dropdown
              ariaLabel={t('whenRefused')}
              value={errorStyle}
              options={Object.entries(STYLES).map(([value, key]) => ({ value, label: t(key) }))}
              onPick={next => onChange({ ...rule, errorStyle: next, showErrorMessage: true })}
            />
          </Field>
          <MessageFields
            label={t('refusal')}
            title={rule.errorTitle}
            text={rule.error}
            onChange={(errorTitle, error) => onChange({ ...rule, errorTitle, error })}
          />
        </>
      )}
      <MessageFields
        label={t('hint')}
        title={rule.promptTitle}
        text={rule.prompt}
        onChange={(promptTitle, prompt) => onChange({ ...rule, promptTitle, prompt, showInputMessage: true })}
      />
    </>
  )
}

/** Values to type, one a line, or the cells that hold them. */
function ListFields({ desk, rule, onChange }: RuleFieldsProps) {
  const t = useStrings(SHEETS_STRINGS)
  // One formula serves both fields: it begins with a quotation mark if the values are typed, and
  // otherwise refers to cells. As the key of TypedList it makes the text field start again
  // whenever the stored list changes.
  const [formula = ''] = rule.formulas
  return (
    <>
      <TypedList key={formula} rule={rule} onChange={onChange} />
      <RangeField
        desk={desk}
        label={t('valuesInCells')}
        namesSheet
        value={formula.startsWith('"') ? '' : formula}
        placeholder={t('none')}
        onApply={next => {
          const cells = next.trim().replace(/^=/, '')
          // The result tells the range field whether the text was accepted. Empty text is, but
          // changes nothing, so clearing the field does not wipe a typed list; text with a fault
          // is not.
          if (cells === '' || faultOf(`=${cells}`)) return cells === ''
          onChange({ ...rule, formulas: [cells] })
          return true
        }}
      />
    </>
  )
}

/**
 * Holds the text locally while it is typed and writes it to the rule when the field loses focus.
 */
function TypedList({ rule, onChange }: Omit<RuleFieldsProps, 'desk'>) {
  const t = useStrings(SHEETS_STRINGS)
  const [formula = ''] = rule.formulas
  const isLiteral = formula.startsWith('"')
  // Undoes the stored form: the outer quotation marks go, doubled ones become single, and each
  // comma starts a new line. A reference to cells leaves the field empty.
  const lines = isLiteral
    ? formula
        .slice(1, -1)
        .replaceAll('""', '"')
        .split(',')
        .map(text => text.trim())
        .join('\n')
    : ''
  const [text, setText] = useState(lines)
  /** What does not hold stays to be copied into cells. That is told once: saving, and each press elsewhere, applies it again. */
  const [refused, setRefused] = useState<string>()
  // Without a line break inside the text, semicolons separate the values: "red; green" gives two.
  // Once there are several lines, a semicolon is part of its value. Blank values are dropped.
  const apply = (): void => {
    const values = text
      // Other programs want semicolons between them, all in one line.
      .split(text.trim().includes('\n') ? '\n' : ';')
      .map(line => line.trim())
      .filter(Boolean)
    const joined = values.join(',')
    // A comma is the separator in the stored text, so a value with a comma would fall apart into
    // two. The length counts the commas between the values too.
    const cannotHold = joined.length > LONGEST.list || values.some(value => value.includes(','))
    // An unchanged list is not marked, even if the file brought one that is too long.
    setRefused(cannotHold && text !== lines ? text : undefined)
    // The order matters. No values puts the stored list back; unchanged text writes nothing; text
    // refused before stays silent. Here refused still has the value of the last render, so the
    // first refusal does show its message and only a repeat is skipped.
    if (values.length === 0) setText(lines)
    else if (text === lines || text === refused) return
    else if (cannotHold) showMessage(t('listInCells'))
    else onChange({ ...rule, formulas: [`"${joined.replaceAll('"', '""')}"`] })
  }
  return (
    <Field label={t('valuesByLine')}>
      <TextArea
        data-typed
        rows={4}
        value={text}
        aria-invalid={refused !== undefined || undefined}
        onChange={event => setText(event.target.value)}
        onBlur={apply}
      />
    </Field>
  )
}

interface MessageFieldsProps {
  label: string
  title: string | undefined
  text: string | undefined
  /**
   * Passes both texts each time, so the caller can store them together.
   */
  onChange: (title: string, text: string) => void
}

/**
 * Serves both the refusal and the hint. Each field hands on the other's present text with its own,
 * and a missing text is shown and passed on as an empty one.
 */
function MessageFields({ label, title = '', text = '', onChange }: MessageFieldsProps) {
  const t = useStrings(SHEETS_STRINGS)
  return (
    <Field label={label}>
      <AppliedText
        aria-label={`${label}: ${t('title')}`}
        placeholder={t('title')}
        maxLength={LONGEST.title}
        value={title}
        onApply={next => onChange(next, text)}
      />
      <AppliedText
        aria-label={label}
        placeholder={t('text')}
        maxLength={LONGEST.text}
        value={text}
        onApply={next => onChange(title, next)}
      />
    </Field>
  )
}
