// A save whose answer did not come may have been stored. The next try looks for it first: no playbook is there twice, and nobody is told
// of a conflict with himself.

import type { Playbook, PlaybookResult } from '../../../main/service/records/playbooks'
import { answerOf } from '../requests'
import { inputOf, type PlaybookDraft } from './draft'

/** `unanswered`: what was sent before, and may be there. */
export async function savePlaybook(draft: PlaybookDraft, unanswered: readonly PlaybookDraft[]): Promise<PlaybookResult<Playbook>> {
  for (const sent of unanswered.toReversed()) {
    const found = await findStored(sent)
    if (!found.ok || (found.value && sent === draft)) return found as PlaybookResult<Playbook>
    if (found.value) return save({ ...draft, id: found.value.id, version: found.value.version, sourcePlaybookId: null })
  }
  return save(draft)
}

function save(draft: PlaybookDraft): Promise<PlaybookResult<Playbook>> {
  const input = inputOf(draft)
  return answerOf(draft.id === null ? kestroPlaybook.save(input) : kestroPlaybook.update(draft.id, input))
}

async function findStored(sent: PlaybookDraft): Promise<PlaybookResult<Playbook | undefined>> {
  const ids = sent.id === null ? await idsOf(sent) : ({ ok: true, value: [sent.id] } as const)
  if (!ids.ok) return ids
  for (const id of ids.value) {
    const stored = await answerOf(kestroPlaybook.get(id))
    if (!stored.ok) return stored
    if (stored.value.version !== sent.version && holds(stored.value, sent)) return stored
  }
  return { ok: true, value: undefined }
}

/** The ids of the playbooks that a new one may have become. */
async function idsOf({ title, rules, sourcePlaybookId }: PlaybookDraft): Promise<PlaybookResult<number[]>> {
  const list = await answerOf(kestroPlaybook.list())
  if (!list.ok) return list
  const others = list.value.filter(({ id, scope }) => scope !== 'service' && id !== sourcePlaybookId)
  const alike = others.filter(item => item.title === title.trim() && item.rulesCount === rules.length)
  return { ok: true, value: alike.map(({ id }) => id) }
}

function holds(stored: Playbook, sent: PlaybookDraft): boolean {
  const words = ({ title, rules }: Pick<PlaybookDraft, 'title' | 'rules'>): string =>
    JSON.stringify([title, ...rules.flatMap(rule => [rule.title, rule.position])].map(text => text.trim()))
  return words(stored) === words(sent)
}
