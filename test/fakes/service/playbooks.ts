// Playbooks, their copies, and reviews of contracts by them. A review finds a clause by the title of its rule.

import { PLAYBOOK_INPUT_MAX as MAX, PLAYBOOK_SEVERITIES, type PlaybookInput, type PlaybookRule } from '../../../common/service-input'
import type { Playbook, PlaybookFindingState, PlaybookReviewTask, PlaybookSourceChange } from '../../../main/service/records/playbooks'
import type { Firm, ServiceUser } from './firm'
import type { Review, StoredPlaybook } from './playbook-records'
import { Created, demand, refuse, type Call, type Routes } from './routes'

const PATH = '/api/office/playbooks'
const STATES: readonly PlaybookFindingState[] = ['open', 'applied', 'dismissed']

export const PLAYBOOK_ROUTES: Routes = {
  // Lists the user's own playbooks and the shared ones, as summaries with a count of rules instead
  // of the rules.
  [`GET ${PATH}`]: ({ user }, firm) => ({ items: firm.playbooks.filter(isSeenBy(user)).map(item => summaryOf(item, firm)) }),
  [`POST ${PATH}`]: ({ user, body }, firm) => {
    // A new playbook has no earlier version to compare with, so expectedVersion is dropped. Its
    // rules become the only entry of versions, which makes it version 1.
    const { expectedVersion: _, rules, ...fields } = demandInput(body)
    // The source has to be visible to the user, otherwise findPlaybook refuses with 404 before
    // anything is stored.
    const source = fields.sourcePlaybookId === null ? undefined : findPlaybook(firm, user, fields.sourcePlaybookId)
    // The copy notes the version of its source at this moment: a source with three versions gives
    // 3, and a later fourth one then shows up in the diff. Zero stands for a playbook without a
    // source.
    const playbook = { ...fields, id: firm.newId(), ownerId: user.id, versions: [rules], followedVersion: source?.versions.length ?? 0 }
    firm.playbooks.push(playbook)
    return new Created({ success: true, playbook: recordOf(playbook, user, firm) })
  },
  [`POST ${PATH}/draft`]: ({ body }) => {
    const { text, documentName, side } = body as Record<string, string>
    demand(text && text.length <= MAX.reviewText && side, 'a text and a side')
    // A heading is a line that starts with a number, a dot and a space: “2. Penalty” gives
    // “Penalty”, while “2.1 Penalty” gives nothing because a digit follows the dot. A text without
    // such lines yields a draft without rules.
    const headings = [...text.matchAll(/^\s*\d+\.\s+(.+)$/gm)].map(([, title]) => title!.slice(0, MAX.title))
    const rules = headings.map((title, index) => ruleWith({ id: `draft-${index + 1}`, title, position: `As in “${documentName}”.` }))
    return {
      draft: {
        title: documentName,
        contractType: 'other',
        side: 'own',
        sideLabel: side,
        counterpartyLabel: '',
        description: '',
        scope: 'personal',
        rules,
        sourcePlaybookId: null,
      },
    }
  },
  [`GET ${PATH}/tasks`]: ({ user, query }, firm) => {
    // A missing limit reads as 0 and is refused.
    const limit = Number(query.get('limit'))
    demand(limit > 0, 'a limit')
    const own = firm.reviews.filter(({ ownerId }) => ownerId === user.id)
    // Reviews are appended as they start, so reversing a copy puts the newest first and leaves the
    // stored order alone.
    return { items: own.toReversed().slice(0, limit).map(taskOf) }
  },
  // Asking is what moves a review on. With the two turns that startReview gives, the first request
  // shows it running, the second still running with one turn left, and the third completed with
  // its findings.
  [`GET ${PATH}/tasks/:id`]: ({ user, params }, firm) => {
    const review = findReview(firm, user, params.id!)
    if (review.status === 'queued') review.status = 'running'
    else if (review.status === 'running' && --review.turnsLeft <= 0) finish(review)
    return { task: taskOf(review) }
  },
  [`PATCH ${PATH}/tasks/:id/findings/:ruleId`]: ({ user, params, body }, firm) => {
    const review = findReview(firm, user, params.id!)
    const { state } = body as { state: PlaybookFindingState }
    demand(STATES.includes(state), 'a state')
    // Findings appear only when the review is finished, so until then each rule id ends in 404.
    const finding = review.findings?.find(({ ruleId }) => ruleId === params.ruleId) ?? refuse(404, 'not_found')
    finding.state = state
    return { task: taskOf(review) }
  },
  [`GET ${PATH}/:id`]: ({ user, params }, firm) => ({ playbook: recordOf(findPlaybook(firm, user, Number(params.id)), user, firm) }),
  [`PUT ${PATH}/:id`]: ({ user, params, body }, firm) => {
    const playbook = findOwn(firm, user, params.id!)
    // The scope and the source must be sent in valid form but are left as they were: an edit
    // cannot turn a personal playbook into a shared one or tie it to another source.
    const { expectedVersion, rules, scope: _scope, sourcePlaybookId: _source, ...fields } = demandInput(body)
    // The version is the number of stored versions. A caller who read version 2 while someone
    // saved a third gets 409 and changes nothing; without expectedVersion there is no comparison.
    if (expectedVersion !== undefined && expectedVersion !== playbook.versions.length) refuse(409, 'version_conflict')
    Object.assign(playbook, fields)
    // Earlier rules stay, because changesOf compares the version that a copy follows with the
    // current one.
    playbook.versions.push(rules)
    return { playbook: recordOf(playbook, user, firm) }
  },
  [`DELETE ${PATH}/:id`]: ({ user, params }, firm) => {
    // findOwn refuses before the splice, so the index is that of a stored playbook. Copies stay,
    // but sourceOf then finds no source for them.
    firm.playbooks.splice(firm.playbooks.indexOf(findOwn(firm, user, params.id!)), 1)
    return { success: true }
  },
  [`GET ${PATH}/:id/source-diff`]: ({ user, params }, firm) => {
    const playbook = findOwn(firm, user, params.id!)
    // The source is looked up first, so a playbook without one is refused instead of getting an
    // empty list of changes.
    return { source: sourceOf(playbook, firm) ?? refuse(404, 'no_source'), changes: changesOf(playbook, firm) }
  },
  [`POST ${PATH}/:id/source-accept`]: ({ user, params, body }, firm) => {
    const playbook = findOwn(firm, user, params.id!)
    const { ruleIds } = body as { ruleIds: string[] }
    const changes = changesOf(playbook, firm)
    // One id that is not among the differences refuses the whole request, before the copy is
    // touched.
    demand(Array.isArray(ruleIds) && ruleIds.every(id => changes.some(({ ruleId }) => ruleId === id)), 'rules that differ')
    // A map keeps the order of its keys: an accepted change takes the place of the old rule, and
    // an added rule goes to the end.
    const rules = new Map(playbook.versions.at(-1)!.map(rule => [rule.id, rule]))
    for (const { ruleId, sourceRule } of changes.filter(change => ruleIds.includes(change.ruleId))) {
      // A null sourceRule means that the source no longer has the rule, so accepting the change
      // removes it from the copy.
      if (sourceRule) rules.set(ruleId, sourceRule)
      else rules.delete(ruleId)
    }
    playbook.versions.push([...rules.values()])
    // The copy now follows the newest version even if only some changes were accepted. If it
    // followed 1, the source is at 3 and one of two changes is taken, the other one is not offered
    // again.
    playbook.followedVersion = sourceOf(playbook, firm)!.currentVersion
    return { playbook: recordOf(playbook, user, firm) }
  },
  [`POST ${PATH}/:id/review`]: (call, firm) => new Created({ task: taskOf(startReview(call, firm)) }),
  'GET /api/office/reference/key-rates': () => ({
    rates: [
      { from: '2026-06-06', percent: 4.15 },
      { from: '2026-01-01', percent: 4.4 },
    ],
  }),
}

/**
 * Fills in what a rule may leave out. The given fields are spread last, so they win over the
 * defaults.
 */
export function ruleWith(rule: Partial<PlaybookRule> & Pick<PlaybookRule, 'id' | 'title' | 'position'>): PlaybookRule {
  return { clauseType: 'other', fallback: null, redLine: null, severity: 'medium', guidance: null, ...rule }
}

/**
 * Checks everything before it stores anything, so a refused request leaves no review behind. A
 * playbook need only be visible to be used, not owned.
 */
function startReview({ user, params, body }: Call, firm: Firm): Review {
  const playbook = findPlaybook(firm, user, Number(params.id))
  const { text, documentName, projectUuid, skipRuleIds } = body as Record<string, unknown>
  demand(typeof text === 'string' && typeof documentName === 'string' && Array.isArray(skipRuleIds), 'a text, a name and rules to skip')
  // Null means a review outside any project; otherwise the user has to own the project or work in
  // it.
  demand(projectUuid === null || firm.projectsOf(user).some(({ uuid }) => uuid === projectUuid), 'a project of the user')
  if (text.length > MAX.reviewText) refuse(400, 'text_too_long')
  // Only the version in force counts. When all its rules are skipped there is nothing to review,
  // and the request is refused.
  const rules = playbook.versions.at(-1)!.filter(({ id }) => !skipRuleIds.includes(id))
  if (rules.length === 0) refuse(400, 'empty_playbook')
  // One user can have one unfinished review per playbook; another user, or another playbook, is
  // not held up by it.
  const isRunning = ({ playbookId, ownerId, status }: Review) => playbookId === playbook.id && ownerId === user.id && status !== 'completed'
  if (firm.reviews.some(isRunning)) refuse(409, 'review_running')
  // The outcome is worked out now and kept back until finish, so an edit of the playbook during
  // the review does not change it.
  const review: Review = {
    id: firm.newId(),
    ownerId: user.id,
    playbookId: playbook.id,
    status: 'queued',
    documentName,
    playbookTitle: playbook.title,
    createdAt: firm.now(),
    turnsLeft: 2,
    outcome: rules.map(rule => findingOf(rule, text)),
  }
  firm.reviews.push(review)
  return review
}

/** A red line is crossed when the contract holds its words, and a rule is broken when the contract never speaks of it. */
function findingOf(rule: PlaybookRule, text: string) {
  // A rule without a red line, or with an empty one, mentions nothing; without this test an empty
  // string would be found in every text.
  const mentions = (words: string | null): boolean => Boolean(words) && text.toLowerCase().includes(words!.toLowerCase())
  // The red line is tried first and outweighs the title. With the title “Penalty” and the red line
  // “20%”, “Penalty of 20%.” is a redline, “Penalty of 5%.” is ok, and a text without either is a
  // deviation.
  const verdict = mentions(rule.redLine) ? 'redline' : mentions(rule.title) ? 'ok' : 'deviation'
  // The split keeps each full stop or line break with the piece before it. The quote is the first
  // piece that holds the title, even when the verdict comes from the red line, and is empty when
  // the title is nowhere.
  const quote = text.split(/(?<=[.\n])/).find(sentence => sentence.toLowerCase().includes(rule.title.toLowerCase())) ?? ''
  return { ruleId: rule.id, title: rule.title, verdict, severity: rule.severity, quote: quote.trim(), state: 'open' as const }
}

function finish(review: Review): void {
  const count = (verdict: string): number => review.outcome.filter(finding => finding.verdict === verdict).length
  review.status = 'completed'
  // Both names now point to the same array, so a state set later through the findings route shows
  // in outcome as well.
  review.findings = review.outcome
  review.summary = { redline: count('redline'), deviation: count('deviation'), ok: count('ok') }
}

/**
 * Leaves out what only the fake needs, above all the outcome, which would give the result away
 * while the review still runs.
 */
function taskOf({ ownerId: _owner, playbookId: _playbook, turnsLeft: _turns, outcome: _outcome, ...task }: Review): PlaybookReviewTask {
  return task
}

/**
 * Checks a playbook as sent, for creating and for replacing alike, and returns the same object
 * under its type.
 */
function demandInput(body: unknown): PlaybookInput {
  const input = body as PlaybookInput
  demand(input.title?.trim() && input.title.length <= MAX.title, 'a title')
  demand(['organization', 'personal'].includes(input.scope), 'a scope')
  demand(Array.isArray(input.rules) && input.rules.length <= MAX.rules, 'at most 60 rules')
  // Rules are matched by id when a copy is compared with its source and when changes are accepted,
  // so two rules with one id could not be told apart.
  demand(new Set(input.rules.map(({ id }) => id)).size === input.rules.length, 'rules with ids of their own')
  for (const { id, title, position, severity, ...texts } of input.rules) {
    demand(id && id.length <= MAX.ruleId && title.length <= MAX.title && position.length <= MAX.ruleText, `a whole rule ${id}`)
    demand(PLAYBOOK_SEVERITIES.includes(severity), `a severity of ${id}`)
    // A text that is left out must be null; an empty string is refused.
    demand(
      [texts.fallback, texts.redLine, texts.guidance].every(text => text === null || text.length > 0),
      `texts or null in ${id}`,
    )
  }
  return input
}

/**
 * Whatever is not personal is seen by all users, the playbooks that belong to nobody included.
 */
function isSeenBy({ id }: ServiceUser): (playbook: StoredPlaybook) => boolean {
  return ({ ownerId, scope }) => ownerId === id || scope !== 'personal'
}

/**
 * A colleague's personal playbook is filtered out first, so it gets the same 404 as an unknown id.
 */
function findPlaybook(firm: Firm, user: ServiceUser, id: number): StoredPlaybook {
  return firm.playbooks.filter(isSeenBy(user)).find(playbook => playbook.id === id) ?? refuse(404, 'not_found')
}

/**
 * For changes: a playbook that the user can see but does not own gives 403, one that he cannot see
 * gives 404.
 */
function findOwn(firm: Firm, user: ServiceUser, id: string): StoredPlaybook {
  const playbook = findPlaybook(firm, user, Number(id))
  return playbook.ownerId === user.id ? playbook : refuse(403, 'forbidden')
}

function findReview(firm: Firm, user: ServiceUser, id: string): Review {
  return firm.reviews.find(review => review.id === Number(id) && review.ownerId === user.id) ?? refuse(404, 'not_found')
}

function recordOf(playbook: StoredPlaybook, user: ServiceUser, firm: Firm) {
  // The count is dropped because the record carries the rules themselves.
  const { rulesCount: _, ...summary } = summaryOf(playbook, firm)
  const { versions, side, ownerId } = playbook
  return { ...summary, side, rules: versions.at(-1)!, version: versions.length, editable: ownerId === user.id }
}

function summaryOf(playbook: StoredPlaybook, firm: Firm) {
  const { id, title, description, contractType, scope, sideLabel, counterpartyLabel, versions, contours } = playbook
  const rulesCount = versions.at(-1)!.length
  const source = sourceOf(playbook, firm)
  return { id, title, description, contractType, scope, sideLabel, counterpartyLabel, rulesCount, source, ...(contours && { contours }) }
}

/**
 * Null both for a playbook made from scratch and for a copy whose source has been deleted. A copy
 * is behind when version is lower than currentVersion.
 */
function sourceOf({ sourcePlaybookId, followedVersion }: StoredPlaybook, firm: Firm): Playbook['source'] {
  const source = firm.playbooks.find(({ id }) => id === sourcePlaybookId)
  return source ? { title: source.title, version: followedVersion, currentVersion: source.versions.length } : null
}

/**
 * Compares three states of each rule: the source as the copy last followed it, the source now, and
 * the copy now. Only what differs between the first two is a change; edits in the copy alone are
 * not listed.
 */
function changesOf({ sourcePlaybookId, followedVersion, versions }: StoredPlaybook, firm: Firm): PlaybookSourceChange[] {
  const source = firm.playbooks.find(({ id }) => id === sourcePlaybookId)
  if (!source) return []
  const ruleIn = (rules: readonly PlaybookRule[], id: string): PlaybookRule | null => rules.find(rule => rule.id === id) ?? null
  // Comparing as JSON makes two missing rules equal, as null and null, but it also heeds the order
  // of the fields.
  const isSame = (one: unknown, other: unknown): boolean => JSON.stringify(one) === JSON.stringify(other)
  // Versions count from 1 and the array from 0, so version 2 stands at index 1.
  const [before, now, copy] = [source.versions[followedVersion - 1]!, source.versions.at(-1)!, versions.at(-1)!]
  // Both versions supply ids, otherwise removed rules would be missed. The current order leads,
  // and removed rules follow at the end.
  const ids = [...new Set([...now, ...before].map(({ id }) => id))]
  return ids
    .map(ruleId => ({ ruleId, old: ruleIn(before, ruleId), sourceRule: ruleIn(now, ruleId), copyRule: ruleIn(copy, ruleId) }))
    .filter(({ old, sourceRule }) => !isSame(old, sourceRule))
    .map(({ ruleId, old, sourceRule, copyRule }) => {
      const kind = !old ? 'added' : sourceRule ? 'changed' : 'removed'
      // A conflict means that the copy no longer holds the rule as it was followed. If the source
      // goes from “10%” to “15%” and the copy still says “10%” there is none; if the copy says
      // “12%”, accepting would overwrite that edit.
      return { ruleId, kind, conflict: !isSame(old, copyRule), sourceRule, copyRule }
    })
}
