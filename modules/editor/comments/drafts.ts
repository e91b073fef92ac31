// Comments that are written and not sent. A save leaves them in their fields; whoever closes the document is asked about them.

import { useEffect, useEffectEvent } from 'react'

interface Draft {
  isBegun: () => boolean
  /** False when it was not taken: then it is still in its field. */
  send: () => Promise<boolean>
}

const drafts = new Set<Draft>()

export function useDraft({ isBegun, send }: Draft): void {
  const isBegunNow = useEffectEvent(isBegun)
  const sendNow = useEffectEvent(send)
  useEffect(() => {
    const draft: Draft = { isBegun: () => isBegunNow(), send: () => sendNow() }
    drafts.add(draft)
    return () => void drafts.delete(draft)
  }, [])
}

export function hasDrafts(): boolean {
  return [...drafts].some(({ isBegun }) => isBegun())
}

/** True when all were taken. */
export async function sendDrafts(): Promise<boolean> {
  for (const { isBegun, send } of drafts) if (isBegun() && !(await send())) return false
  return true
}
