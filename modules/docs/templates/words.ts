// The codes of templates in the reader's words.

import type { FileTemplateCategory, FileTemplateErrorCode, FileTemplateKind } from '../../../main/service/records/file-templates'
import type { TemplateTextKey } from './strings'

/**
 * Being a Record over the whole union, the table stops compiling when a category is added without
 * a key here. The values are keys into the string tables, not the words themselves.
 */
export const CATEGORY_KEYS: Record<FileTemplateCategory, TemplateTextKey> = {
  contract: 'categoryContract',
  amendment: 'categoryAmendment',
  claim: 'categoryClaim',
  cassation: 'categoryCassation',
  demand: 'categoryDemand',
  settlement: 'categorySettlement',
  opinion: 'categoryOpinion',
  authority: 'categoryAuthority',
  corporate: 'categoryCorporate',
}

/**
 * Kinds and categories are separate unions that share some codes: claim gives kindClaim here and
 * categoryClaim above. Look a code up in the table of its own union, since the compiler accepts a
 * shared code in either.
 */
export const KIND_KEYS: Record<FileTemplateKind, TemplateTextKey> = {
  claim: 'kindClaim',
  defence: 'kindDefence',
  appeal: 'kindAppeal',
  cassation: 'kindCassation',
  'pretrial-claim': 'kindPretrialClaim',
  contract: 'kindContract',
  amendment: 'kindAmendment',
  settlement: 'kindSettlement',
  charter: 'kindCharter',
  'power-of-attorney': 'kindPowerOfAttorney',
  minutes: 'kindMinutes',
  'legal-opinion': 'kindLegalOpinion',
  other: 'kindOther',
}

/** Closing the file dialog is no failure. */
export const ERROR_KEYS: Record<Exclude<FileTemplateErrorCode, 'canceled'>, TemplateTextKey> = {
  'not-docx': 'templateNotDocx',
  encrypted: 'templateEncrypted',
  'too-large': 'templateTooLarge',
  'not-found': 'templateNotFound',
  'no-file': 'templateNoFile',
  'not-signed-in': 'templateNotSignedIn',
  failed: 'templateFailed',
}
