// The conditional formats of the sheet, the first of them counting most.

import { ArrowDown, ArrowUp, Plus, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { useStrings } from '../../../../page/strings'
import { Checkbox, Dropdown, Field, IconButton, Option, PanelGroup } from '../../../../page/ui'
import { isDateFormat } from '../../book/styles'
import { areasText } from '../../formula/cell-ranges'
import { SHEETS_STRINGS } from '../../strings'
import type { Desk } from '../../desk/desk'
import { changeFeature, useFeature } from '../change'
import { RuleCells } from '../RuleCells'
import { comparedFormat } from '../../editing/rule-ranges'
import type { FormatRule } from '../../model/features/rules/format-rule'
import { RULE_KINDS, SCALES, isFixed, kindOfRule, rowOf, ruleOfKind, type RuleKind } from './rule-kinds'
import { LookFields, OperandFields, RuleSwatch } from './rule-fields'
import { ScaleFields } from './scale-fields'
import './rules-panel.css'

/**
 * The rules are shown sorted by priority, and a rule's position in that list stands for the rule
 * everywhere below: as its key, as the opened group and as the place where `with` and `toSpliced`
 * change it.
 */
export function RulesPanel({ desk }: { desk: Desk }) {
  const t = useStrings(SHEETS_STRINGS)
  // `toSorted` makes a copy, so the array that belongs to the sheet keeps its own order.
  const rules = useFeature(desk, 'conditionalFormats').toSorted((a, b) => a.priority - b.priority)
  // Holds a position, not a rule. Adding, moving or removing shifts positions, so each of these
  // sets it again, or another rule would appear opened.
  const [open, setOpen] = useState<number>()
  // The order of `next` decides, and priorities are written anew from 1: rules with 3, 7 and 7
  // become 1, 2 and 3. The result tells whether the change was made, and callers move the opened
  // group only then.
  const setRules = (next: readonly FormatRule[]): boolean =>
    changeFeature(desk, 'conditionalFormats', () => next.map((rule, at) => ({ ...rule, priority: at + 1 })))
  const add = (): void => {
    const { book, sheet, snapshot } = desk.editor
    const ranges = [...snapshot.selection.ranges]
    // Dates are compared with today before anybody says more, not with the first day of 1900.
    const formulas = isDateFormat(comparedFormat(book, sheet, ranges)) ? ['TODAY()'] : []
    // The new rule goes in front, gets priority 1 and so stands at position 0, which is then
    // opened.
    if (setRules([ruleOfKind('greaterThan', { ranges, formulas }), ...rules])) setOpen(0)
  }
  return (
    <>
      <PanelGroup title={t('sheet')} aside={<IconButton size="small" icon={<Plus />} label={t('add')} onClick={add} />}>
        {rules.length === 0 && <p className="panel-note">{t('noRules')}</p>}
      </PanelGroup>
      {rules.map((rule, at) => (
        <RuleGroup
          key={at}
          desk={desk}
          rule={rule}
          isOpen={open === at}
          onToggle={isOpen => setOpen(isOpen ? at : undefined)}
          onChange={next => setRules(rules.with(at, next))}
          onRemove={() => setRules(rules.toSpliced(at, 1)) && setOpen(undefined)}
          onMove={step => {
            // The rule is taken out before it is put back, so `at + step` counts in the shorter
            // list. From A, B, C, moving B down leaves A, C and puts B at 2: A, C, B. The buttons
            // are disabled at both ends, because position -1 would count from the end of the list.
            const rest = rules.toSpliced(at, 1)
            if (setRules(rest.toSpliced(at + step, 0, rule))) setOpen(at + step)
          }}
          isFirst={at === 0}
          isLast={at === rules.length - 1}
        />
      ))}
    </>
  )
}

interface RuleGroupProps {
  desk: Desk
  rule: FormatRule
  isOpen: boolean
  onToggle: (isOpen: boolean) => void
  onChange: (rule: FormatRule) => void
  onRemove: () => void
  /**
   * -1 goes towards the front, where rules count more, and 1 towards the end.
   */
  onMove: (step: 1 | -1) => void
  isFirst: boolean
  isLast: boolean
}

/**
 * Keeps no state of its own: each edit passes a whole new rule to `onChange`, which replaces the
 * one at this position. A fixed rule can still be moved, since its order among the others matters,
 * but it gets no fields and no remove button.
 */
function RuleGroup({ desk, rule, isOpen, onToggle, onChange, onRemove, onMove, isFirst, isLast }: RuleGroupProps) {
  const t = useStrings(SHEETS_STRINGS)
  // May be missing for a rule that fits none of the kinds. The title then calls it a formula
  // condition, and the dropdown shows `expression`.
  const kind = kindOfRule(rule)
  const title = `${t(kind ? rowOf(kind).text : 'conditionFormula')} · ${areasText(rule.ranges)}`
  return (
    <PanelGroup title={title} aside={<RuleSwatch rule={rule} />} isOpen={isOpen} onToggle={onToggle}>
      {isFixed(rule) ? (
        <p className="panel-note">{t('fixedRule')}</p>
      ) : (
        <>
          <RuleCells desk={desk} rule={rule} onChange={onChange} />
          <Field label={t('condition')}>
            <Dropdown
              ariaLabel={t('condition')}
              value={kind ?? 'expression'}
              options={Object.entries(RULE_KINDS).map(([value, { text }]) => ({ value, label: t(text) }))}
              onPick={picked => onChange(ruleOfKind(picked as RuleKind, rule))}
            />
          </Field>
          {kind && SCALES.includes(kind) ? (
            <ScaleFields desk={desk} rule={rule} onChange={onChange} />
          ) : (
            <>
              <OperandFields desk={desk} rule={rule} onChange={onChange} />
              <LookFields desk={desk} look={rule.look ?? {}} onChange={look => onChange({ ...rule, look })} />
            </>
          )}
          <Option>
            <Checkbox checked={rule.stopIfTrue ?? false} onChange={event => onChange({ ...rule, stopIfTrue: event.target.checked })} />
            {t('stopIfTrue')}
          </Option>
        </>
      )}
      <div className="panel-buttons">
        <IconButton size="small" icon={<ArrowUp />} label={t('moveUp')} disabled={isFirst} onClick={() => onMove(-1)} />
        <IconButton size="small" icon={<ArrowDown />} label={t('moveDown')} disabled={isLast} onClick={() => onMove(1)} />
        {!isFixed(rule) && <IconButton size="small" icon={<Trash2 />} label={t('remove')} onClick={onRemove} />}
      </div>
    </PanelGroup>
  )
}
