// A document that has no file yet needs a name all the same, under which its unsaved work is kept. It ends in the document's title.

import { randomUUID } from 'node:crypto'
import { nameFromTitle } from '../../../files'

const DRAFT_NAME = /^new-[\da-f-]{36}(?: (.+))?$/
/** The name of a file has 255 bytes, and a letter may take three of them. */
const SHORT_TITLE = /^.{0,60}/u

export function newDraftName(title = ''): string {
  return `new-${randomUUID()} ${SHORT_TITLE.exec(nameFromTitle(title))![0]}`.trim()
}

export function titleOfDraft(draftName: string): string | undefined {
  return DRAFT_NAME.exec(draftName)?.[1]
}

/** Other documents are known by their paths. */
export function isDraftName(document: string): boolean {
  return DRAFT_NAME.test(document)
}
