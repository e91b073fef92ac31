// Playbooks are a lawyer's rules for reviewing contracts. The service keeps them and runs the reviews.

import type { PlaybookRule } from '../../../common/service-input'
import type { WordOf } from './words'

/** What a copy was made from. It is outdated when `currentVersion` is above `version`. */
export interface PlaybookSource {
  title: string
  /** The one that the copy follows. */
  version: number
  currentVersion: number
}

export interface PlaybookSummary {
  id: number
  title: string
  description: string
  contractType: string
  scope: WordOf<'service' | 'organization' | 'personal'>
  sideLabel: string
  counterpartyLabel: string
  rulesCount: number
  source?: PlaybookSource | null
  /** Languages of the law that it serves. */
  contours?: string[]
}

export interface Playbook extends Omit<PlaybookSummary, 'rulesCount'> {
  side: string
  rules: PlaybookRule[]
  /** Rises with every save. */
  version: number
  /** Whether this user may change and remove it. */
  editable: boolean
}

export interface PlaybookSourceDiff {
  source: PlaybookSource
  changes: PlaybookSourceChange[]
}

export interface PlaybookSourceChange {
  ruleId: string
  /** What happened to the rule in the source. */
  kind: 'changed' | 'added' | 'removed'
  /** The user has changed or removed it in the copy too. */
  conflict: boolean
  sourceRule: PlaybookRule | null
  copyRule: PlaybookRule | null
}

export interface PlaybookReviewRequest {
  playbookId: number
  text: string
  documentName: string
  projectUuid?: string | null
  /** Rules that this review leaves out. */
  skipRuleIds?: string[]
}

export type PlaybookFindingState = 'open' | 'applied' | 'dismissed'

export interface PlaybookReviewTask {
  id: number
  status: WordOf<'queued' | 'running' | 'completed' | 'failed' | 'cancelled'>
  documentName: string
  playbookTitle: string
  createdAt: string
  summary?: { redline: number; deviation: number; ok: number } | null
  /** One for each rule, as the service words it. */
  findings?: { ruleId: string; state: PlaybookFindingState; [field: string]: unknown }[]
}

export type PlaybookFailureCode =
  | 'signed-out'
  | 'reauthorize'
  | 'offline'
  | 'unavailable'
  | 'not-found'
  /** The user belongs to no firm, which could keep it. */
  | 'no-organization'
  /** The playbook is somebody else's. */
  | 'read-only'
  /** Somebody saved it since this edit began. */
  | 'conflict'
  /** A review still runs. */
  | 'running'
  /** The playbook has no rules. */
  | 'empty'
  | 'too-long'
  /** Too many requests in a row. */
  | 'busy'
  /** The month's requests are used up. */
  | 'limit'
  | 'failed'

export type PlaybookResult<Value> =
  | { ok: true; value: Value }
  /** `message` is a technical detail and comes only with "failed". */
  | { ok: false; code: PlaybookFailureCode; message: string | null }
