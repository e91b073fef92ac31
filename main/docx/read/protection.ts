// What the settings say about who may change the document. They are read as text and never fail.

import { integerOf } from '../../office-graphics/xml'
import { firstTag, rawAttr, readAttr } from '../../office-graphics/markup'
import { isOnAttr, isOnValue, rawBool } from '../markup/on-off'
import { present, presentOrNone, type DocumentProtection, type PasswordHash, type WriteProtection } from '../model'
import { wordPrefixesOf } from '../package'
import { filled } from './formats/property-values'

/**
 * A result does not mean that the restriction is in force: with enforcement off, `edit` is still
 * returned and `enforced` is false. Null stands for a missing element, a missing `w:edit` or the
 * value `none`.
 */
export function parseProtection(settingsXml: string): DocumentProtection | null {
  const tag = firstTag(settingsXml, 'w:documentProtection')
  const edit = readAttr(tag, 'w:edit')
  if (edit === undefined || edit === 'none') return null
  return { edit, enforced: isOnAttr(tag, 'w:enforcement'), ...passwordHashOf(tag) }
}

export function parseWriteProtection(settingsXml: string): WriteProtection | null {
  const tag = firstTag(settingsXml, 'w:writeProtection')
  const recommended = isOnAttr(tag, 'w:recommended') || undefined
  const hash = passwordHashOf(tag)
  // A salt or a spin count without a hash does not count as protection. With `recommended` set,
  // whatever parts of the hash were found go along.
  return recommended || hash?.hash ? present<WriteProtection>({ recommended, ...hash }) : null
}

/** Whether personal information goes when the document is saved. */
export function parseRemovePersonalInfo(settingsXml: string): boolean {
  // The element is looked for under each prefix in turn, and the first that is found wins. An
  // empty prefix gives the bare name.
  const prefixes = wordPrefixesOf(settingsXml)
  const withPrefix = (prefix: string, name: string): string => (prefix ? `${prefix}:${name}` : name)
  const tag = prefixes
    .map(prefix => firstTag(settingsXml, withPrefix(prefix, 'removePersonalInformation')))
    .find(found => found !== undefined)
  // The attribute is searched apart from the element: first without a prefix, then with each of
  // them, so the two need not share one.
  const value = ['', ...prefixes].map(prefix => rawAttr(tag, withPrefix(prefix, 'val'))).find(found => found !== undefined)
  // The value is undefined both without the element and for an element without the attribute, so
  // the tag must be tested as well.
  return tag !== undefined && isOnValue(value)
}

/** Whether editors record what is changed. */
export function parseTrackRevisions(settingsXml: string): true | undefined {
  // Callers cannot tell a missing element from one that is switched off: both give undefined.
  const tag = firstTag(settingsXml, 'w:trackRevisions')
  return rawBool(tag) || undefined
}

/**
 * Both kinds of protection name these attributes alike. The result may be undefined, which the
 * callers spread as nothing.
 */
function passwordHashOf(tag: string | undefined): PasswordHash | undefined {
  return presentOrNone({
    hash: filled(readAttr(tag, 'w:hash')),
    salt: filled(readAttr(tag, 'w:salt')),
    spinCount: integerOf(readAttr(tag, 'w:cryptSpinCount')),
    algorithmSid: integerOf(readAttr(tag, 'w:cryptAlgorithmSid')),
  })
}
