// How notes are numbered, as the settings say it for the document and a section for itself.

import { firstElement, firstTag, rawAttr, readAttr, wholeAttr } from '../../office-graphics/markup'
import { presentOrNone, type NoteNumbering } from '../model'

export function noteNumberingOf(xml: string): NoteNumbering | undefined {
  return presentOrNone({ footnote: rulesOf(xml, 'w:footnotePr'), endnote: rulesOf(xml, 'w:endnotePr') })
}

function rulesOf(xml: string, name: string): NoteNumbering['footnote'] {
  const properties = firstElement(xml, name) ?? ''
  return presentOrNone({
    format: readAttr(firstTag(properties, 'w:numFmt'), 'w:val'),
    start: wholeAttr(firstTag(properties, 'w:numStart'), 'w:val'),
    restart: rawAttr(firstTag(properties, 'w:numRestart'), 'w:val'),
  })
}
