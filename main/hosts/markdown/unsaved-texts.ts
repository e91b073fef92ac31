// Texts that their files do not hold yet, as they are kept for the case of a crash.

import { parseRecord } from '../../../common'
import type { RecoveryCopies } from '../shared'

export function writeUnsavedText(text: string): Uint8Array {
  return Buffer.from(JSON.stringify({ text }))
}

/** Nothing for a copy that is damaged. */
export function readUnsavedText(copy: Uint8Array): string | undefined {
  const { text } = parseRecord(Buffer.from(copy).toString())
  return typeof text === 'string' ? text : undefined
}

/** The texts of every document, open or not. */
export async function unsavedTexts(recovery: RecoveryCopies): Promise<string[]> {
  return (await recovery.readAll()).flatMap(copy => readUnsavedText(copy) ?? [])
}
