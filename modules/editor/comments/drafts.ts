// Comments that are written and not sent. Each waits for what it is about, also while no field shows it. A save leaves them there; whoever
// closes the document is asked about them.

import { useEffect, useId } from 'react'
import { Store, useStore } from '../store'

/** False when it was not taken: then it waits on. */
export type SendComment = (text: string) => boolean | void | Promise<boolean>

interface Draft {
  text: string
  onSend: SendComment
}

const drafts = new Store<Record<string, Draft | undefined>>({})

/** Without a subject it ends with its field. */
export function useDraft(subject: string | undefined, onSend: SendComment) {
  const own = useId()
  const place = subject ?? own
  const text = useStore(drafts, all => all[place]?.text ?? '')
  useEffect(() => () => drafts.change({ [own]: undefined }), [own])
  return {
    text,
    write: (words: string) => drafts.change({ [place]: words === '' ? undefined : { text: words, onSend } }),
    send: () => sendDraft(place),
  }
}

export function hasDrafts(): boolean {
  return begun().length > 0
}

/** True when all were taken. */
export async function sendDrafts(): Promise<boolean> {
  for (const place of begun()) if (!(await sendDraft(place))) return false
  return true
}

function begun(): string[] {
  return Object.entries(drafts.snapshot).flatMap(([place, draft]) => (draft?.text.trim() ? [place] : []))
}

async function sendDraft(place: string): Promise<boolean> {
  const draft = drafts.snapshot[place]
  if (!draft?.text.trim() || (await draft.onSend(draft.text.trim())) === false) return false
  // More may have been written meanwhile.
  if (drafts.snapshot[place]?.text === draft.text) drafts.change({ [place]: undefined })
  return true
}
