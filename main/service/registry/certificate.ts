// The certificate of the Portuguese commercial register (certidão permanente): the user has it as a file, and the service reads it.

import { readFile, stat } from 'node:fs/promises'
import { basename } from 'node:path'
import { certidaoFileIssue } from '../../../common/service-input'
import { extensionOf } from '../../files'
import { uploadTimeMs, type KestroClient } from '../client'
import type { RegistryCertidaoOutcome } from '../records/registry'
import { registryFailure } from './failures'
import { uploadCertidaoFile } from './registry-client'

/** Others are sent as plain bytes. */
const CERTIDAO_TYPES = new Map([
  ['pdf', 'application/pdf'],
  ['png', 'image/png'],
  ['jpg', 'image/jpeg'],
  ['jpeg', 'image/jpeg'],
  ['tif', 'image/tiff'],
  ['tiff', 'image/tiff'],
  ['docx', 'application/vnd.openxmlformats-officedocument.wordprocessingml.document'],
  ['doc', 'application/msword'],
])

export async function uploadRegistryCertidao(client: KestroClient, uuid: string, path: string): Promise<RegistryCertidaoOutcome> {
  try {
    const name = basename(path)
    const { size } = await stat(path)
    const issue = certidaoFileIssue(name, size)
    if (issue) return { status: 'refused', issue }
    const type = CERTIDAO_TYPES.get(extensionOf(name)) ?? 'application/octet-stream'
    const file = new File([new Uint8Array(await readFile(path))], name, { type })
    return { status: 'uploaded', subject: await uploadCertidaoFile(client, uuid, file, uploadTimeMs(size)) }
  } catch (error) {
    const { ok: _, ...failure } = registryFailure(error)
    return { status: 'error', ...failure }
  }
}
