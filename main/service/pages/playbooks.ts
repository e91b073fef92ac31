// Answers the home screen about playbooks and the reviews by them.

import { recordOf, textOf } from '../../../common'
import { KESTRO_INPUT_MAX, PLAYBOOK_INPUT_MAX, acceptedRuleIds, label, playbookInput, skipRuleIds } from '../../../common/service-input'
import { ANY_PAGE, answerPages } from '../../../runtime/channel-table'
import type { Page } from '../../../runtime/types'
import { KESTRO_PLAYBOOK } from '../channels'
import {
  acceptPlaybookSource,
  draftPlaybook,
  getPlaybook,
  listPlaybooks,
  listReviewTasks,
  playbookSourceDiff,
  removePlaybook,
  reviewTask,
  savePlaybook,
  startReview,
  updatePlaybook,
} from '../playbooks'
import type { Playbook, PlaybookResult, PlaybookReviewTask } from '../records/playbooks'
import { asGiven, countOf, numberOf, shaped, taken } from '../shaped'
import type { ServiceDesk } from './surroundings'

/**
 * It stands in only for a limit that arrives as undefined, since a default parameter replaces
 * nothing else: a limit of 0 or null would be passed on as it is.
 */
const TASKS = 30
const FAILED = { ok: false, code: 'failed', message: null } as const
const TOO_LONG = { ok: false, code: 'too-long', message: null } as const

export function answerPlaybookRequests(desk: ServiceDesk): void {
  // The client is read from the desk once here and kept by the handlers below, while `reviewFor`
  // and `draftFrom` read `desk.client` anew at each call.
  const { client } = desk
  answerPages(desk.runtime.channels, KESTRO_PLAYBOOK, ANY_PAGE, {
    list: () => listPlaybooks(client),
    get: taken([numberOf], (_, id) => getPlaybook(client, id)),
    save: taken([playbookInput], (_, input) => savePlaybook(client, input)),
    update: taken([numberOf, playbookInput], (_, id, input) => updatePlaybook(client, id, input)),
    remove: taken([numberOf], (_, id) => removePlaybook(client, id)),
    sourceDiff: taken([numberOf], (_, id) => playbookSourceDiff(client, id)),
    acceptSource: shaped(FAILED, [numberOf, acceptedRuleIds], (_, id, ruleIds) => acceptPlaybookSource(client, id, ruleIds)),
    review: taken([asGiven], (page, input) => reviewFor(desk, page, input)),
    task: taken([numberOf], (_, id) => reviewTask(client, id)),
    tasks: taken([countOf], (_, limit = TASKS) => listReviewTasks(client, limit)),
  })
}

/** Within the project of the page's tab, if that has one. */
export function reviewFor(desk: ServiceDesk, page: Page, input: unknown): Promise<PlaybookResult<PlaybookReviewTask>> {
  // The page sends one loose object. Its fields are read one by one, each through a converter, so
  // a field that is not named here never reaches `startReview`.
  const given = recordOf(input)
  const text = textOf(given.text)
  // Text of exactly the maximum length still passes. Longer text is answered here, before the
  // client is used at all.
  if (text.length > PLAYBOOK_INPUT_MAX.reviewText) return Promise.resolve(TOO_LONG)
  // A claimed `projectUuid` counts only when the page's tab has no project: `projectOfSender` asks
  // for the tab's first.
  return startReview(desk.client, {
    playbookId: numberOf(given.playbookId),
    text,
    documentName: nameOf(given.documentName),
    projectUuid: desk.projectOfSender(page, given.projectUuid),
    skipRuleIds: skipRuleIds(given.skipRuleIds),
  })
}

export function nameOf(value: unknown): string {
  return label(value, KESTRO_INPUT_MAX.documentName)
}

/** Rules made from a contract, kept as a playbook of the user's own: he looks through them where all playbooks are. */
export async function draftFrom(desk: ServiceDesk, text: string, documentName: string, side: string): Promise<PlaybookResult<Playbook>> {
  if (text.length > PLAYBOOK_INPUT_MAX.reviewText) return TOO_LONG
  // A failed draft is returned as it came and nothing is saved. A good one goes through
  // `playbookInput` like a page's own input, and `scope` stands after the spread so that it
  // replaces any scope in the draft.
  const draft = await draftPlaybook(desk.client, { text, documentName, side })
  return draft.ok ? savePlaybook(desk.client, playbookInput({ ...draft.value, scope: 'personal' })) : draft
}
