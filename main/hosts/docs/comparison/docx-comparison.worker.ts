import type { ReadonlyBytes } from '../../../../common'
import { compareDocx, type Comparison } from '../../../docx'
import type { RevisionInfo } from '../../../docx'
import { answerWorkerCall, reportProgress } from '../../../files'

/** The version that cannot be read. */
interface Damaged {
  damaged: 'old' | 'now'
}

const jobs = {
  async compare(old: ReadonlyBytes, now: ReadonlyBytes, change: RevisionInfo): Promise<Comparison | Damaged> {
    let told = 0
    const onProgress = (share: number): void => {
      const percent = Math.floor(share * 100)
      if (percent > told) reportProgress((told = percent))
    }
    try {
      return await compareDocx(old, now, change, onProgress)
    } catch (error) {
      if (await isDamaged(old, change)) return { damaged: 'old' }
      if (await isDamaged(now, change)) return { damaged: 'now' }
      throw error
    }
  },
}

/** Then it cannot even be compared with itself. */
function isDamaged(version: ReadonlyBytes, change: RevisionInfo): Promise<boolean> {
  return compareDocx(version, version, change).then(
    () => false,
    () => true,
  )
}

export type DocxComparisonJobs = typeof jobs

answerWorkerCall(jobs)
