// The settings of the document, from the text of their part (empty without one).

import { firstElement, firstTag, intAttr, rawAttr, readAttr, startTags } from '../../office-graphics/markup'
import { xmlFlagOn } from '../markup/on-off'
import { present, presentOrNone, type ParsedDocx } from '../model'
import { parseProtection, parseRemovePersonalInfo, parseTrackRevisions, parseWriteProtection } from './protection'

type SettingsFields = Pick<
  ParsedDocx,
  | 'protection'
  | 'writeProtection'
  | 'removePersonalInfo'
  | 'trackRevisions'
  | 'noteNumberFormats'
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
    noteNumberFormats: parseNoteNumberFormats(settingsXml),
    evenAndOddHeaders: parseEvenAndOddHeaders(settingsXml),
    compatibilityMode: parseCompatibilityMode(settingsXml),
    ...parseLayoutSettings(settingsXml),
  }
}

/** What decides how pages are laid out. */
export function parseLayoutSettings(
  settingsXml: string,
): Pick<ParsedDocx, 'autoHyphenation' | 'defaultTabStopTwips' | 'balanceDbcsSpacing' | 'addsParagraphSpaces' | 'keepsBrokenLines'> {
  return present({
    autoHyphenation: xmlFlagOn(settingsXml, 'w:autoHyphenation') || undefined,
    defaultTabStopTwips: startTags(settingsXml, 'w:defaultTabStop').flatMap(tag => intAttr(tag, 'w:val') ?? [])[0],
    balanceDbcsSpacing: xmlFlagOn(settingsXml, 'w:balanceSingleByteDoubleByteWidth') || undefined,
    addsParagraphSpaces: xmlFlagOn(settingsXml, 'w:doNotUseHTMLParagraphAutoSpacing') || undefined,
    keepsBrokenLines: xmlFlagOn(settingsXml, 'w:doNotExpandShiftReturn') || undefined,
  })
}

/** The version of the word processor that the document was last laid out for, 0 when it does not say. */
export function parseCompatibilityMode(settingsXml: string): number {
  const setting = startTags(settingsXml, 'w:compatSetting').find(tag => rawAttr(tag, 'w:name') === 'compatibilityMode')
  return intAttr(setting, 'w:val') ?? 0
}

export function parseEvenAndOddHeaders(settingsXml: string): boolean {
  return xmlFlagOn(settingsXml, 'w:evenAndOddHeaders')
}

/** Sections may have formats of their own, which few documents use. */
function parseNoteNumberFormats(settingsXml: string): ParsedDocx['noteNumberFormats'] {
  const formatOf = (kind: string): string | undefined =>
    readAttr(firstTag(firstElement(settingsXml, `w:${kind}Pr`) ?? '', 'w:numFmt'), 'w:val')
  return presentOrNone({ footnote: formatOf('footnote'), endnote: formatOf('endnote') })
}
