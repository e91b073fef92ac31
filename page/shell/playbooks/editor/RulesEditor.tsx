// One card for each rule: its name, kind and weight, and below them the norm, what can be conceded, what cannot, and what to look at.

import { X } from 'lucide-react'
import { memo, useCallback, useEffect, useRef } from 'react'
import { PLAYBOOK_INPUT_MAX as MAX, PLAYBOOK_SEVERITIES, type PlaybookRule, type PlaybookSeverity } from '../../../../common/service-input'
import { useI18n, type ShellKey } from '../../strings'
import { Button, Dropdown, IconButton, TextArea, TextField } from '../../../ui'
import { FormField } from '../../patterns'
import { emptyRule } from '../draft'
import { CLAUSE_KEYS, clauseKey, severityKey } from '../vocabulary'
import { useTooLong } from './use-too-long'
import './rules-editor.css'

export interface RulesEditorProps {
  rules: readonly PlaybookRule[]
  /** The same function at all times, so that only the rule that changes is drawn again. */
  onChange: (change: (rules: readonly PlaybookRule[]) => PlaybookRule[]) => void
}

/**
 * Changes go out as functions from the known rules to the new ones, so they build on the latest
 * rules and the callbacks need not depend on this render's list. That keeps them stable, which the
 * memoized cards rely on.
 */
export function RulesEditor({ rules, onChange }: RulesEditorProps) {
  const { t } = useI18n()
  const cards = useRef<HTMLDivElement>(null)
  const addButton = useRef<HTMLButtonElement>(null)
  /** Where the focus goes when the number of rules has changed. */
  const next = useRef<number>(undefined)
  // Nothing is noted at mounting, so opening the editor does not move the focus to a rule.
  useEffect(() => {
    if (next.current === undefined) return
    // Removing the last of three notes 2, and min(2, 1) leads to the new last card. Removing the
    // first notes 0, the card that moved up. Removing the only one gives min(0, -1), which finds
    // no card, so the add button takes the focus.
    const card = cards.current!.children[Math.min(next.current, rules.length - 1)]
    // Cleared so that a later change in the number of rules from elsewhere leaves the focus alone.
    next.current = undefined
    ;(card?.querySelector('input') ?? addButton.current!).focus()
  }, [rules.length])
  // Only the rule at this index becomes a new object. The others stay the same, and their cards
  // are not drawn again.
  const changeRule = useCallback(
    (at: number, changes: Partial<PlaybookRule>) =>
      onChange(known => known.map((rule, index) => (index === at ? { ...rule, ...changes } : rule))),
    [onChange],
  )
  const removeRule = useCallback(
    (at: number) => {
      // Noted before the change, because the effect reads it once the shorter list is in the page.
      next.current = at
      onChange(known => known.toSpliced(at, 1))
    },
    [onChange],
  )
  return (
    <>
      <div ref={cards} className="rule-cards">
        {rules.map((rule, at) => (
          <RuleCard key={rule.id} rule={rule} at={at} onChange={changeRule} onRemove={removeRule} />
        ))}
      </div>
      <div>
        <Button
          ref={addButton}
          onClick={() => {
            // The present length is the index that the new rule will have: with three rules, the
            // new card is at 3.
            next.current = rules.length
            onChange(known => [...known, emptyRule()])
          }}
        >
          {t('ktPbRuleAdd')}
        </Button>
      </div>
    </>
  )
}

interface RuleCardProps {
  rule: PlaybookRule
  at: number
  onChange: (at: number, changes: Partial<PlaybookRule>) => void
  onRemove: (at: number) => void
}

/**
 * The order here is the order of the fields on the card.
 */
const TEXTS = [
  { name: 'position', label: 'ktPbRulePosition', placeholder: 'ktPbRulePositionPlaceholder' },
  { name: 'fallback', label: 'ktPbRuleFallback', placeholder: 'ktPbRuleFallbackPlaceholder' },
  { name: 'redLine', label: 'ktPbRuleRedLine', placeholder: 'ktPbRuleRedLinePlaceholder' },
  { name: 'guidance', label: 'ktPbRuleGuidance', placeholder: 'ktPbRuleGuidancePlaceholder' },
] as const satisfies readonly { name: keyof PlaybookRule; label: ShellKey; placeholder: ShellKey }[]

/**
 * Drawn again only when a prop changes. After a removal the cards below it get a new index, and so
 * are drawn again.
 */
const RuleCard = memo(function RuleCard({ rule, at, onChange, onRemove }: RuleCardProps) {
  const { t } = useI18n()
  const tooLong = useTooLong()
  const { title, clauseType, severity } = rule
  // A rule without a title goes by its place, counted from one, so that its card and remove button
  // can still be told apart by a screen reader.
  const name = title.trim() || `${at + 1}`
  // Measured untrimmed, unlike the head fields: inputOf leaves the rules as they are, and
  // draftIssue counts their full length.
  const titleError = tooLong(title, MAX.title)
  return (
    <section className="card rule-card" aria-label={name}>
      <header>
        <TextField
          aria-label={t('ktPbRuleTitleLabel')}
          aria-required
          aria-invalid={titleError !== undefined}
          aria-description={titleError}
          placeholder={t('ktPbRuleTitlePlaceholder')}
          value={title}
          onChange={event => onChange(at, { title: event.target.value })}
        />
        <Dropdown
          ariaLabel={t('ktPbRuleClauseLabel')}
          value={clauseType}
          options={clauseOptions(clauseType).map(value => ({ value, label: t(clauseKey(value)) }))}
          onPick={picked => onChange(at, { clauseType: picked })}
        />
        <Dropdown
          ariaLabel={t('ktPbRuleSeverityLabel')}
          value={severity}
          options={PLAYBOOK_SEVERITIES.map(value => ({ value, label: t(severityKey(value)) }))}
          onPick={picked => onChange(at, { severity: picked as PlaybookSeverity })}
        />
        <IconButton icon={<X />} label={t('ktPbRuleRemove')} aria-label={`${t('ktPbRuleRemove')}: ${name}`} onClick={() => onRemove(at)} />
      </header>
      {titleError && <p className="rule-error">{titleError}</p>}
      <div className="rule-fields">
        {TEXTS.map(({ name: field, label, placeholder }) => (
          <FormField key={field} label={t(label)} error={tooLong(rule[field], MAX.ruleText)}>
            {control => (
              <TextArea
                {...control}
                aria-required={field === 'position'}
                rows={2}
                placeholder={t(placeholder)}
                value={rule[field] ?? ''}
                // What has no text is absent; only the norm is always there.
                onChange={event => onChange(at, { [field]: event.target.value || (field === 'position' ? '' : null) })}
              />
            )}
          </FormField>
        ))}
      </div>
    </section>
  )
})

/** A kind that this version does not know stays until another is picked. */
function clauseOptions(current: string): string[] {
  const known = Object.keys(CLAUSE_KEYS)
  // The unknown kind goes first, so the dropdown has an option for its value. With a and b known
  // and c current, the options are c, a, b.
  return known.includes(current) ? known : [current, ...known]
}
