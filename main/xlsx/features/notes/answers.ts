// What the user has added to conversations: newer programs show these instead of the notes that stand for them.

import { appendChildren, element, rawAttr, startTags } from '../../../office-graphics/markup'
import type { PackageEditor } from '../../../office-graphics/package'
import { escapeXmlText } from '../../../office-graphics/xml'
import { WORKBOOK_PATH, toA1Address } from '../../package'
import type { Note } from './comments-part'

type Answer = NonNullable<Note['answers']>[number]

const ANSWER = 'threadedComment'

/**
 * Expects the threads of notes that are gone to have been dropped before, since a thread is found
 * by its cell alone.
 */
export async function writeAnswers(editor: PackageEditor, conversations: string, notes: readonly Note[]): Promise<void> {
  const persons = await editor.relatedPart(WORKBOOK_PATH, 'person')
  for (const { row, column, answers = [] } of notes) {
    const ref = toA1Address(row, column)
    // Read anew for each note, because earlier rounds may have changed the part. The first entry
    // at the address opens the thread, and all answers of the note hang on it.
    const first = startTags(await editor.readText(conversations), ANSWER).find(tag => rawAttr(tag, 'ref') === ref)
    const parentId = first && rawAttr(first, 'id')
    // Without a thread in the cell, or a part for persons, the answers are skipped.
    for (const answer of parentId && persons ? answers : []) {
      const personId = await personOf(editor, persons!, answer)
      const attributes = { ref, dT: answer.date.replace('Z', ''), personId, id: answer.id, parentId }
      const text = element(ANSWER, attributes, element('text', {}, escapeXmlText(answer.text)))
      await editor.change(conversations, xml => appendChildren(xml, text))
    }
  }
}

/** A new one for whoever has said nothing so far. */
async function personOf(editor: PackageEditor, persons: string, { author, id }: Answer): Promise<string> {
  const person = element('person', { displayName: author, id, userId: author, providerId: 'None' })
  // Read back from the new element, so that it is escaped like the names in the part: "Rui & Co"
  // is compared as "Rui &amp; Co".
  const name = rawAttr(person, 'displayName')
  const known = startTags(await editor.readText(persons), 'person').find(tag => rawAttr(tag, 'displayName') === name)
  if (known) return rawAttr(known, 'id')!
  await editor.change(persons, xml => appendChildren(xml, person))
  // The answer's id serves as the person's too. A later answer by the same author finds it in the
  // changed part.
  return id
}
