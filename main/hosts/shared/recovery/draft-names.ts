// A document that has no file yet needs a name all the same, under which its unsaved work is kept.

import { randomUUID } from 'node:crypto'

const DRAFT_NAME = /^new-[\da-f-]{36}$/

const ofThisRun = new Set<string>()

export function newDraftName(): string {
  const name = `new-${randomUUID()}`
  ofThisRun.add(name)
  return name
}

/** The clock, which may have been set back since, does not tell. */
export function isOfEarlierRun(draftName: string): boolean {
  return !ofThisRun.has(draftName)
}

/** Other documents are known by their paths. */
export function isDraftName(document: string): boolean {
  return DRAFT_NAME.test(document)
}
