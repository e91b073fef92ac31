// Other documents that the user wants in the PDF of this one.

import { basename } from 'node:path'
import { extensionOf, readPlainFile } from '../../../files'
import { isEncryptedOfficeFile } from '../../../files/office-encryption'
import type { EditorShell } from '../../../shell'
import type { PdfPart } from '../channels'

export async function pickForPdf({ fileDialogs }: EditorShell): Promise<PdfPart[]> {
  const paths = await fileDialogs.open({ filters: [{ name: 'DOCX, PDF', extensions: ['docx', 'pdf'] }], isMultiple: true })
  return Promise.all(paths.map(readPart))
}

async function readPart(path: string): Promise<PdfPart> {
  const data = await readPlainFile(path)
  const name = basename(path)
  if (isEncryptedOfficeFile(data)) return { name, kind: 'protected', data: new Uint8Array() }
  return { name, kind: extensionOf(path) === 'pdf' ? 'pdf' : 'docx', data }
}
