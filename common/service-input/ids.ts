// Ids of the legal service in their one spelling. What is no id is answered with null, and then nothing is sent.

import { recordOf } from '../json-fields'
import { KESTRO_INPUT_MAX } from './limits'

const UUID = /^[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}$/
/** Documents of earlier years have numbers. */
const LEGACY_ID = /^[1-9]\d{0,9}$/

export function uuidOf(value: unknown): string | null {
  const id = typeof value === 'string' ? value.toLowerCase() : ''
  return UUID.test(id) ? id : null
}

export function documentId(value: unknown): string | null {
  const id = typeof value === 'number' ? String(value) : value
  return typeof id === 'string' && isLegacyDocumentId(id) ? id : uuidOf(id)
}

/** The id of a record of the service, whose parts name the id differently. */
export function documentIdOf(record: unknown): string | null {
  const { documentUuid, uuid, documentId: numbered, id } = recordOf(record)
  return documentId(documentUuid) ?? documentId(uuid) ?? documentId(numbered) ?? documentId(id)
}

export function isLegacyDocumentId(id: string): boolean {
  return LEGACY_ID.test(id)
}

/** The digits of a tax or registration number, however it was written. */
export function counterpartyId(value: unknown): string | null {
  const digits = typeof value === 'string' ? value.slice(0, KESTRO_INPUT_MAX.counterpartyId).replace(/\D/g, '') : ''
  return digits || null
}

/** By which a page names slow work, so that it can end it. */
export function workToken(value: unknown): string | null {
  return typeof value === 'string' && value.length <= KESTRO_INPUT_MAX.workToken && /^[\w-]+$/.test(value) ? value : null
}
