// Which files can be a template, and what has to change in them.

import { isCompoundFile } from '../../files/compound/signature'
import { ZipArchive } from '../../files/zip'
import type { FileTemplateErrorCode } from '../records/file-templates'

export const FILE_TEMPLATE_MAX_BYTES = 50 * 1024 * 1024

const ZIP_MAGIC = Buffer.from('PK\u0003\u0004')
const DOCUMENT_PART = 'word/document.xml'

const CONTENT_TYPES = '[Content_Types].xml'
const MAIN_TYPE = 'application/vnd.openxmlformats-officedocument.wordprocessingml.'

export function templateBytesIssue(bytes: Buffer): FileTemplateErrorCode | undefined {
  if (bytes.length > FILE_TEMPLATE_MAX_BYTES) return 'too-large'
  if (isCompoundFile(bytes)) return 'encrypted'
  return bytes.subarray(0, ZIP_MAGIC.length).equals(ZIP_MAGIC) && bytes.includes(DOCUMENT_PART) ? undefined : 'not-docx'
}

/** Word processors refuse a ".docx" whose content says that it is a template. */
export async function asDocument(bytes: Uint8Array): Promise<Uint8Array> {
  const zip = ZipArchive.open(bytes)
  const types = (await zip.text(CONTENT_TYPES)) ?? ''
  if (!types.includes(`${MAIN_TYPE}template.main+xml`)) return bytes
  zip.set(CONTENT_TYPES, types.replace(`${MAIN_TYPE}template.main+xml`, `${MAIN_TYPE}document.main+xml`))
  return zip.write()
}
