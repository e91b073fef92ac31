// The settings of the document, from the text of their part (empty without one).

import { intAttr, rawAttr, startTags } from '../../office-graphics/markup'
import { xmlFlagOn } from '../markup/on-off'
import { present, type ParsedDocx } from '../model'
import { noteNumberingOf } from './note-numbering'
import { parseProtection, parseRemovePersonalInfo, parseTrackRevisions, parseWriteProtection } from './protection'

/**
 * Gathers the document's settings by handing the whole text of the settings part to one reader for
 * each concern and joining the answers in one object. No reader uses another's result, so their
 * order is free. The layout fields get their names from the return type of `parseLayoutSettings`,
 * so a field added there reaches this type and the result of `readSettings` without a further
 * edit.
 */
type SettingsFields = Pick<
  ParsedDocx,
  | 'protection'
  | 'writeProtection'
  | 'removePersonalInfo'
  | 'trackRevisions'
  | 'noteNumbering'
  | 'evenAndOddHeaders'
  | 'compatibilityMode'
  | keyof ReturnType<typeof parseLayoutSettings>
>

export function readSettings(settingsXml: string): SettingsFields {
  return {
    protection: parseProtection(settingsXml),
    writeProtection: parseWriteProtection(settingsXml),
    removePersonalInfo: parseRemovePersonalInfo(settingsXml),
    trackRevisions: parseTrackRevisions(settingsXml),
    noteNumbering: noteNumberingOf(settingsXml),
    evenAndOddHeaders: parseEvenAndOddHeaders(settingsXml),
    compatibilityMode: parseCompatibilityMode(settingsXml),
    ...parseLayoutSettings(settingsXml),
  }
}

/** What decides how pages are laid out. */
export function parseLayoutSettings(
  settingsXml: string,
): Pick<
  ParsedDocx,
  'autoHyphenation' | 'defaultTabStopTwips' | 'balanceDbcsSpacing' | 'addsParagraphSpaces' | 'keepsBrokenLines' | 'endsBehindBreaks'
> {
  // A flag that is off becomes undefined, not false. For the tab stop the first tag with a
  // readable number counts: `w:val="720"` gives 720, a 0 is kept, and without such a tag the value
  // is undefined.
  return present({
    autoHyphenation: xmlFlagOn(settingsXml, 'w:autoHyphenation') || undefined,
    defaultTabStopTwips: startTags(settingsXml, 'w:defaultTabStop').flatMap(tag => intAttr(tag, 'w:val') ?? [])[0],
    balanceDbcsSpacing: xmlFlagOn(settingsXml, 'w:balanceSingleByteDoubleByteWidth') || undefined,
    addsParagraphSpaces: xmlFlagOn(settingsXml, 'w:doNotUseHTMLParagraphAutoSpacing') || undefined,
    keepsBrokenLines: xmlFlagOn(settingsXml, 'w:doNotExpandShiftReturn') || undefined,
    endsBehindBreaks: xmlFlagOn(settingsXml, 'w:splitPgBreakAndParaMark') || undefined,
  })
}

/** The version of the word processor that the document was last laid out for, 0 when it does not say. */
export function parseCompatibilityMode(settingsXml: string): number {
  // Settings of this kind share one tag name and differ in `w:name`, so the first tag alone could
  // be the wrong one.
  const setting = startTags(settingsXml, 'w:compatSetting').find(tag => rawAttr(tag, 'w:name') === 'compatibilityMode')
  return intAttr(setting, 'w:val') ?? 0
}

export function parseEvenAndOddHeaders(settingsXml: string): boolean {
  // Unlike the layout flags, this one stays a plain false when it is off.
  return xmlFlagOn(settingsXml, 'w:evenAndOddHeaders')
}
