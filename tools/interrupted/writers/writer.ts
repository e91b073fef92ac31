import type { Desk } from '../desk'

export interface Writer {
  name: string
  /** Makes what is there before, and answers the work that is interrupted. That tells what the user is told: whether it succeeded. */
  begin(desk: Desk): Promise<() => Promise<unknown>>
  /** What the user finds with the next start: either as it was before the work, or as it is after it. */
  find(desk: Desk): Promise<unknown>
}

export const [OLD, NEW] = ['as it was', 'as it is now']

export async function succeeds(reply: Promise<unknown>): Promise<boolean> {
  return ((await reply) as { ok: boolean }).ok
}
