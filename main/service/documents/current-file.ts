// What the service says about a document's file: which version is current, what it is called, where it can be had.

import { TURNING_SIGNS, recordOf, textOf } from '../../../common'
import { documentIdOf, isLegacyDocumentId } from '../../../common/service-input'
import { extensionOf } from '../../files'
import { DOCUMENT_KINDS } from '../../shell/channels'
import type { CallOptions } from '../client'
import { KestroHttpError } from '../errors'
import type { CloudAccount } from './cloud-account'

export interface CurrentFile {
  url: string
  versionId: number | null
  versionNumber: number | null
  /** Empty when the service tells none here. */
  name: string
  /** Where the copy is filed: documents of earlier years may have been given a new id. */
  docId: string
}

/** Whether one of our editors opens it. */
export function isEditable(name: string): boolean {
  return DOCUMENT_KINDS.has(extensionOf(name))
}

export async function readCurrentFile(account: CloudAccount, docId: string, call?: CallOptions): Promise<CurrentFile> {
  const answer = recordOf(await account.json(`/api/documents/${docId}/file/url`, undefined, call))
  const named = documentIdOf(answer)
  return {
    url: textOf(answer.download_url),
    versionId: versionIdOf(answer.version_id),
    versionNumber: numberOf(answer.version_number),
    name: firstName(answer.originalName, answer.original_name, answer.name),
    docId: named && isLegacyDocumentId(docId) && !isLegacyDocumentId(named) ? named : docId,
  }
}

/** Only a document's owner is told its name. Empty when it is somebody else's. */
export async function readOwnName(account: CloudAccount, docId: string, call?: CallOptions): Promise<string> {
  try {
    const { originalName, name } = recordOf(await account.json(`/api/documents/${docId}`, undefined, call))
    return firstName(originalName, name)
  } catch (error) {
    const { status, code } = error instanceof KestroHttpError ? error : {}
    if (status === 404 || (status === 403 && code !== 'insufficient_scope')) return ''
    throw error
  }
}

export function versionIdOf(value: unknown): number | null {
  return Number.isSafeInteger(value) && (value as number) > 0 ? (value as number) : null
}

export function numberOf(value: unknown): number | null {
  return typeof value === 'number' ? value : null
}

/** Without signs by which the name of a program reads as that of a document. */
export function firstName(...names: readonly unknown[]): string {
  return names.map(name => textOf(name).replace(TURNING_SIGNS, '')).find(name => name.trim() !== '') ?? ''
}
