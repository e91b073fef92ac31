// Playbooks at the service, and the reviews of contracts by them. What pages give is shaped by `common/service-input` first.

import { BUILD_BRAND, list, number, record, recordOf, text } from '../../../common'
import type { PlaybookInput } from '../../../common/service-input'
import { jsonRequest, type KestroClient } from '../client'
import { attempt } from '../failures'
import type {
  Playbook,
  PlaybookFailureCode,
  PlaybookFindingState,
  PlaybookResult,
  PlaybookReviewRequest,
  PlaybookReviewTask,
  PlaybookSourceDiff,
  PlaybookSummary,
} from '../records/playbooks'
import { optionalText, orNothing, soundItem, soundItems, type Shape } from '../sound-records'

/** The law that this build works with, told by its language. */
const CONTOUR = BUILD_BRAND.defaultLanguage

const PLAYBOOKS = '/api/office/playbooks'

/**
 * A key is a status alone, or a status with the service's own error code for a narrower reading:
 * 403 with no_organization becomes 'no-organization', while 403 by itself is 'read-only'. In the
 * same way 409 tells a version conflict from a review still running.
 */
const FAILURES: Record<string, PlaybookFailureCode> = {
  '403 no_organization': 'no-organization',
  '403 insufficient_scope': 'reauthorize',
  403: 'read-only',
  404: 'not-found',
  '409 version_conflict': 'conflict',
  409: 'running',
  '429 rate_limited': 'busy',
  429: 'limit',
  '400 empty_playbook': 'empty',
  '400 text_too_long': 'too-long',
  503: 'unavailable',
}

/**
 * The shape does not name contours: playbookServesContour takes that field as unknown and checks
 * for itself that it is an array.
 */
const SUMMARY: Shape<PlaybookSummary> = {
  id: number,
  title: text,
  description: optionalText,
  contractType: text,
  sideLabel: optionalText,
  counterpartyLabel: optionalText,
  rulesCount: number,
  source: orNothing(record({ title: text, version: number, currentVersion: number })),
}

const PLAYBOOK: Shape<Playbook> = {
  id: number,
  title: text,
  description: optionalText,
  contractType: text,
  version: number,
  rules: list(record({ id: text, clauseType: text, title: text, position: text, fallback: optionalText, redLine: optionalText })),
}

/**
 * Shared by starting a review, asking after it, listing reviews and marking a finding, so a change
 * here reaches all four. The summary may be nothing, and callers must allow for that.
 */
const TASK: Shape<PlaybookReviewTask> = {
  id: number,
  status: text,
  documentName: text,
  playbookTitle: text,
  createdAt: text,
  summary: orNothing(record({ redline: number, deviation: number, ok: number })),
}

export function listPlaybooks(client: KestroClient): Promise<PlaybookResult<PlaybookSummary[]>> {
  return attempt(FAILURES, async () => {
    const { items } = recordOf(await client.kestroJson(PLAYBOOKS))
    // Playbooks for another law are dropped without a trace, so the list can be shorter than what
    // the service sent.
    return soundItems(items, SUMMARY).filter(playbookServesContour)
  })
}

/** One for another country's law is not there for this build. */
export async function getPlaybook(client: KestroClient, id: number): Promise<PlaybookResult<Playbook>> {
  const found = await playbookIn(client, `${PLAYBOOKS}/${id}`)
  // A failure passes through as it came. A playbook that was read but serves another law gets the
  // same code as a 404, so callers need no case of their own for it.
  return found.ok && !playbookServesContour(found.value) ? { ok: false, code: 'not-found', message: null } : found
}

/**
 * The result is the playbook from the service's answer, not the input, and it carries the id that
 * later calls need. The law is not checked here, nor in updatePlaybook; that happens on reading.
 */
export function savePlaybook(client: KestroClient, input: PlaybookInput): Promise<PlaybookResult<Playbook>> {
  return playbookIn(client, PLAYBOOKS, jsonRequest('POST', input))
}

export function updatePlaybook(client: KestroClient, id: number, input: PlaybookInput): Promise<PlaybookResult<Playbook>> {
  return playbookIn(client, `${PLAYBOOKS}/${id}`, jsonRequest('PUT', input))
}

export function removePlaybook(client: KestroClient, id: number): Promise<PlaybookResult<true>> {
  return attempt(FAILURES, () => client.kestroDelete(`${PLAYBOOKS}/${id}`))
}

export function playbookSourceDiff(client: KestroClient, id: number): Promise<PlaybookResult<PlaybookSourceDiff>> {
  return attempt(FAILURES, async () => (await client.kestroJson(`${PLAYBOOKS}/${id}/source-diff`)) as PlaybookSourceDiff)
}

/** The copy takes over these rules, and follows the source's present version from then on. */
export function acceptPlaybookSource(client: KestroClient, id: number, ruleIds: readonly string[]): Promise<PlaybookResult<Playbook>> {
  return playbookIn(client, `${PLAYBOOKS}/${id}/source-accept`, jsonRequest('POST', { ruleIds }))
}

/**
 * Makes two requests: the playbook is read first, so that a missing one, or one for another law,
 * is refused before the contract's text is sent. The task that comes back can be followed with
 * reviewTask.
 */
export async function startReview(client: KestroClient, request: PlaybookReviewRequest): Promise<PlaybookResult<PlaybookReviewTask>> {
  // The defaults stand in for undefined fields, so the service gets an explicit null and an empty
  // list. Inside this function `text` is the contract's text and hides the imported reader of that
  // name.
  const { playbookId, text, documentName, projectUuid = null, skipRuleIds = [] } = request
  const playbook = await getPlaybook(client, playbookId)
  // The failure can be returned as it is, since it holds no playbook and fits the result type of a
  // task as well.
  if (!playbook.ok) return playbook
  return taskIn(client, `${PLAYBOOKS}/${playbookId}/review`, jsonRequest('POST', { text, documentName, projectUuid, skipRuleIds }))
}

export function reviewTask(client: KestroClient, taskId: number): Promise<PlaybookResult<PlaybookReviewTask>> {
  return taskIn(client, `${PLAYBOOKS}/tasks/${taskId}`)
}

/**
 * Tasks are not filtered by law, unlike the playbooks in listPlaybooks.
 */
export function listReviewTasks(client: KestroClient, limit: number): Promise<PlaybookResult<PlaybookReviewTask[]>> {
  return attempt(FAILURES, async () => {
    const { items } = recordOf(await client.kestroJson(`${PLAYBOOKS}/tasks?limit=${limit}`))
    return soundItems(items, TASK, limit)
  })
}

/**
 * The answer is the whole task again, so a caller can replace the one it holds instead of patching
 * the finding itself.
 */
export function setFindingState(
  client: KestroClient,
  taskId: number,
  ruleId: string,
  state: PlaybookFindingState,
): Promise<PlaybookResult<PlaybookReviewTask>> {
  // A rule's id is free text, not a number like the other ids in these paths. Unencoded, an id
  // such as 'a/b' would add a path segment; encoded it is 'a%2Fb'.
  return taskIn(client, `${PLAYBOOKS}/tasks/${taskId}/findings/${encodeURIComponent(ruleId)}`, jsonRequest('PATCH', { state }))
}

/** Rules made from a contract's text, not yet saved. */
export function draftPlaybook(
  client: KestroClient,
  request: { text: string; documentName: string; side: string },
): Promise<PlaybookResult<PlaybookInput>> {
  return attempt(FAILURES, async () => {
    // The draft has the type that savePlaybook takes, so it can be edited and then handed over
    // there.
    const { draft } = recordOf(await client.kestroJson(`${PLAYBOOKS}/draft`, jsonRequest('POST', request)))
    return draft as PlaybookInput
  })
}

/** Null when there is none: editors have a table of their own for then. */
export async function keyRates(client: KestroClient): Promise<unknown> {
  try {
    // The await is needed: without it a rejected request would leave the function past the catch
    // below.
    return await client.kestroJson('/api/office/reference/key-rates')
  } catch (error) {
    // Any failure ends here as null, with no code as the other calls give, so the reason is found
    // in the log alone.
    console.warn('[kestro] key-rate table unreachable, using the bundled one', error)
    return null
  }
}

/** One that names no law serves every build. */
function playbookServesContour({ contours }: { contours?: unknown }): boolean {
  // For a build whose language is 'pt', ['pt', 'en'] serves and ['en'] does not. A missing field
  // serves, but an empty array serves no build.
  return !Array.isArray(contours) || contours.includes(CONTOUR)
}

function playbookIn(client: KestroClient, path: string, options?: RequestInit): Promise<PlaybookResult<Playbook>> {
  // Unwrapping and checking run inside the work given to attempt, so an error thrown there takes
  // the same way as one from the request.
  return attempt(FAILURES, async () => soundItem(recordOf(await client.kestroJson(path, options)).playbook, PLAYBOOK))
}

function taskIn(client: KestroClient, path: string, options?: RequestInit): Promise<PlaybookResult<PlaybookReviewTask>> {
  return attempt(FAILURES, async () => soundItem(recordOf(await client.kestroJson(path, options)).task, TASK))
}
