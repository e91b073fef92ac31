// A playbook while it is edited, and what keeps it from being saved.

import { PLAYBOOK_INPUT_MAX as MAX, type PlaybookInput, type PlaybookRule } from '../../../common/service-input'
import type { Playbook } from '../../../main/service/records/playbooks'
import type { ShellKey } from '../strings'

export interface PlaybookDraft extends Omit<PlaybookInput, 'expectedVersion'> {
  /** Null before it is first saved. */
  id: number | null
  /** The stored version that the edit began with. */
  version: number | null
}

/** Why a draft is not saved. */
export interface DraftIssue {
  key: ShellKey
  params?: Record<string, string | number>
  /** The name of the field that is meant, for "{field}". */
  field?: ShellKey
}

let ruleSeq = 0

/** The rule's id never comes back for another one, since the findings of earlier reviews are remembered by it. */
export function emptyRule(): PlaybookRule {
  const id = `rule-${Date.now().toString(36)}-${++ruleSeq}`
  return { id, clauseType: 'other', title: '', position: '', fallback: null, redLine: null, severity: 'medium', guidance: null }
}

export function blankDraft(): PlaybookDraft {
  return {
    id: null,
    title: '',
    contractType: 'other',
    side: 'own',
    sideLabel: '',
    counterpartyLabel: '',
    description: '',
    scope: 'personal',
    rules: [emptyRule()],
    sourcePlaybookId: null,
    version: null,
  }
}

export function draftFrom(playbook: Playbook): PlaybookDraft {
  const { id, title, contractType, side, sideLabel, counterpartyLabel, description, scope, rules, version } = playbook
  return {
    id,
    title,
    contractType,
    side,
    sideLabel,
    counterpartyLabel,
    description,
    scope: scope === 'organization' ? 'organization' : 'personal',
    rules,
    sourcePlaybookId: null,
    version,
  }
}

/** A new one of the user's own. Its rules keep their ids, which pair them with those of the source. */
export function basedOn(playbook: Playbook): PlaybookDraft {
  return { ...draftFrom(playbook), id: null, scope: 'personal', sourcePlaybookId: playbook.id, version: null }
}

export function draftChanged(draft: PlaybookDraft, baseline: PlaybookDraft): boolean {
  return draft !== baseline && JSON.stringify(draft) !== JSON.stringify(baseline)
}

export function inputOf({ id, version, ...draft }: PlaybookDraft): PlaybookInput {
  return {
    ...draft,
    title: draft.title.trim(),
    contractType: draft.contractType.trim() || 'other',
    side: draft.side.trim() || 'own',
    sideLabel: draft.sideLabel.trim(),
    counterpartyLabel: draft.counterpartyLabel.trim(),
    description: draft.description.trim(),
    ...(id !== null && version !== null && { expectedVersion: version }),
  }
}

const FIELDS = [
  { name: 'title', key: 'ktPbFieldTitle', max: MAX.title },
  { name: 'sideLabel', key: 'ktPbFieldSideLabel', max: MAX.partyLabel },
  { name: 'counterpartyLabel', key: 'ktPbFieldCounterpartyLabel', max: MAX.partyLabel },
  { name: 'description', key: 'ktPbFieldDescription', max: MAX.description },
] as const

const RULE_FIELDS = [
  { name: 'title', key: 'ktPbRuleTitleLabel', max: MAX.title },
  { name: 'position', key: 'ktPbRulePosition', max: MAX.ruleText },
  { name: 'fallback', key: 'ktPbRuleFallback', max: MAX.ruleText },
  { name: 'redLine', key: 'ktPbRuleRedLine', max: MAX.ruleText },
  { name: 'guidance', key: 'ktPbRuleGuidance', max: MAX.ruleText },
] as const

/** The first of them. What is too long would be cut on its way to the service, so it is not sent. */
export function draftIssue(draft: PlaybookDraft): DraftIssue | undefined {
  const { rules } = draft
  if (isBlank(draft.title) || isBlank(draft.sideLabel)) return { key: 'ktPbErrFields' }
  const incomplete = rules.filter(({ title, position }) => isBlank(title) || isBlank(position)).length
  if (incomplete === rules.length) return { key: 'ktPbErrNoRules' }
  if (incomplete > 0) return { key: 'ktPbErrIncomplete', params: { n: incomplete } }
  if (rules.length > MAX.rules) return { key: 'ktPbErrTooManyRules', params: { n: rules.length, max: MAX.rules } }
  const input = inputOf(draft)
  for (const { name, key, max } of FIELDS) {
    if (input[name].length > max) return { key: 'ktPbErrFieldLong', field: key, params: { n: input[name].length, max } }
  }
  for (const rule of rules) {
    const long = RULE_FIELDS.find(({ name, max }) => (rule[name] ?? '').length > max)
    if (!long) continue
    const params = { rule: rule.title.slice(0, 80), n: rule[long.name]!.length, max: long.max }
    return { key: 'ktPbErrRuleLong', field: long.key, params }
  }
  return undefined
}

function isBlank(text: string): boolean {
  return text.trim() === ''
}
