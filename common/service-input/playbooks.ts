// A playbook as it is saved: a lawyer's rules for reviewing contracts. What is longer than the limits is cut, so a page tells the user
// before it sends it.

import { recordOf } from '../json-fields'
import { label, oneOf } from './fields'

export const PLAYBOOK_SEVERITIES = ['high', 'medium', 'low'] as const
export type PlaybookSeverity = (typeof PLAYBOOK_SEVERITIES)[number]

export interface PlaybookRule {
  /** Unique within the playbook and never given to another rule: findings are remembered by it. A copy keeps the ids of its source. */
  id: string
  clauseType: string
  title: string
  /** How the clause must read. */
  position: string
  /** What can be conceded. */
  fallback: string | null
  /** What is unacceptable. */
  redLine: string | null
  severity: PlaybookSeverity
  guidance: string | null
}

export interface PlaybookInput {
  title: string
  contractType: string
  side: string
  sideLabel: string
  counterpartyLabel: string
  description: string
  scope: 'organization' | 'personal'
  rules: PlaybookRule[]
  sourcePlaybookId: number | null
  /** The version that the edit began with: a later one at the service is then not replaced. */
  expectedVersion?: number
}

export const PLAYBOOK_INPUT_MAX = {
  rules: 60,
  /** The longest title of a playbook or a rule. */
  title: 200,
  /** A rule's position, fallback, red line or guidance. */
  ruleText: 4000,
  ruleId: 64,
  /** The longest code of a clause, a contract or a side. */
  code: 32,
  /** What a contract calls one of its parties. */
  partyLabel: 120,
  description: 2000,
  /** Two for each rule of a playbook, since its source may have replaced them all. */
  acceptedRules: 120,
  /** The longest contract that one review reads. */
  reviewText: 120_000,
} as const
const MAX = PLAYBOOK_INPUT_MAX

export function playbookInput(input: unknown): PlaybookInput {
  const given = recordOf(input)
  const expectedVersion = wholeId(given.expectedVersion)
  return {
    title: label(given.title, MAX.title),
    contractType: label(given.contractType, MAX.code),
    side: label(given.side, MAX.code),
    sideLabel: label(given.sideLabel, MAX.partyLabel),
    counterpartyLabel: label(given.counterpartyLabel, MAX.partyLabel),
    description: label(given.description, MAX.description),
    scope: given.scope === 'organization' ? 'organization' : 'personal',
    rules: Array.isArray(given.rules) ? given.rules.slice(0, MAX.rules).map(ruleOf) : [],
    sourcePlaybookId: wholeId(given.sourcePlaybookId),
    ...(expectedVersion && { expectedVersion }),
  }
}

/** Null when there are more than a playbook can differ in: a part of them would leave the copy half changed, and counted as up to date. */
export function acceptedRuleIds(ids: unknown): string[] | null {
  if (!Array.isArray(ids) || ids.length > MAX.acceptedRules) return null
  return ids.map(id => label(id, MAX.ruleId)).filter(id => id !== '')
}

function ruleOf(value: unknown): PlaybookRule {
  const given = recordOf(value)
  const optional = (text: unknown): string | null => label(text, MAX.ruleText) || null
  return {
    id: label(given.id, MAX.ruleId),
    clauseType: label(given.clauseType, MAX.code),
    title: label(given.title, MAX.title),
    position: label(given.position, MAX.ruleText),
    fallback: optional(given.fallback),
    redLine: optional(given.redLine),
    severity: oneOf(PLAYBOOK_SEVERITIES, given.severity) ?? 'medium',
    guidance: optional(given.guidance),
  }
}

function wholeId(value: unknown): number | null {
  return Number.isSafeInteger(value) && (value as number) > 0 ? (value as number) : null
}
