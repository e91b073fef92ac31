// The document that a tab of two versions begins with. It is made while the tab opens, which tells how far it is.

import { parse } from 'node:path'
import { ToldError, errorCode, type ReadonlyBytes } from '../../../../common'
import { readPlainFile, workerCaller } from '../../../files'
import { isEncryptedOfficeFile } from '../../../files/office-encryption'
import { longTask, tFiles } from '../../shared'
import { tm } from '../../../shell'
import type { WholeDocument } from '../channels'
import type { ComparedVersions, DocsView, Version } from '../docs-view'
import { isSoundDocx } from '../sound-docx'
import { tDocs } from '../texts'
import type { DocxComparisonJobs } from './docx-comparison.worker'

/** Fails with a sentence for the user. `author` is who has changed everything. */
export async function comparedDocument({ page }: DocsView, versions: ComparedVersions, author: string): Promise<WholeDocument> {
  const [oldBytes, newBytes] = [await readVersion(versions.old), await readVersion(versions.now)]
  const change = { author, date: new Date().toISOString().replace(/\.\d+/, '') }
  const compared = await longTask(
    page,
    ({ signal, tell }) => {
      const onProgress = (percent: unknown): void => tell(percent as number, 100)
      const inWorker = workerCaller<DocxComparisonJobs>(import.meta.url, 'docx-comparison', { signal, onProgress })
      return inWorker('compare', oldBytes, newBytes, change)
    },
    tm('compareRevisions'),
  )
  if (!compared) throw new ToldError(tDocs('comparisonStopped'))
  if ('damaged' in compared) throw new ToldError(tFiles('errDamaged', { name: versions[compared.damaged].name }))
  const { bytes, isSame, hadChanges } = compared
  const remark = [isSame && tDocs('comparedSame'), hadChanges && tDocs('comparedAccepted')].filter(Boolean).join(' ')
  return { title: titleOfVersions(versions), document: bytes, ...(remark && { remark }) }
}

export function titleOfVersions({ old, now }: ComparedVersions): string {
  return [old, now].map(({ name }) => parse(name).name).join(' – ')
}

async function readVersion({ name, path, bytes }: Version): Promise<ReadonlyBytes> {
  if (bytes) return bytes
  const read = await readPlainFile(path!).catch((cause: unknown) => {
    throw new ToldError(errorCode(cause) === 'ENOENT' ? tm('errMissing') : `${name}: ${tFiles('errUnreadable')}`, { cause })
  })
  if (isEncryptedOfficeFile(read)) throw new ToldError(tDocs('errCompareProtected', { name }))
  if (!isSoundDocx(read)) throw new ToldError(tFiles('errDamaged', { name }))
  return read
}
