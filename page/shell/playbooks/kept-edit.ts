// The unsaved draft of a playbook, kept through a restart of the program: hours may lie in it. There is one, and it goes when somebody
// else signs in.

import type { PlaybookDraft } from './draft'

/** The place's number changes with the form of a draft: what an older version has left is not read. */
const PLACE = 'playbook-edit-1'

export interface KeptEdit {
  draft: PlaybookDraft
  baseline: PlaybookDraft
  unanswered: readonly PlaybookDraft[]
}

export function keepEdit(account: string, edit: KeptEdit | undefined): void {
  if (!edit) return localStorage.removeItem(PLACE)
  const { draft, baseline, unanswered } = edit
  try {
    localStorage.setItem(PLACE, JSON.stringify({ account, draft, baseline, unanswered }))
  } catch (error) {
    console.warn('The draft of a playbook is kept until the program ends.', error)
  }
}

export function keptEdit(account: string): KeptEdit | undefined {
  const kept = JSON.parse(localStorage.getItem(PLACE) ?? 'null') as (KeptEdit & { account: string }) | null
  if (kept?.account === account) return kept
  localStorage.removeItem(PLACE)
  return undefined
}
