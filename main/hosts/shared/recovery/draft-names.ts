// A document that has no file yet needs a name all the same, under which its unsaved work is kept.

import { randomUUID } from 'node:crypto'

const DRAFT_NAME = /^new-[\da-f-]{36}$/

export function newDraftName(): string {
  return `new-${randomUUID()}`
}

/** Other documents are known by their paths. */
export function isDraftName(document: string): boolean {
  return DRAFT_NAME.test(document)
}
