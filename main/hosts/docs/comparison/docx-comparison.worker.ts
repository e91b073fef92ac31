import type { ReadonlyBytes } from '../../../../common'
import { compareDocx, type Comparison } from '../../../docx'
import type { RevisionInfo } from '../../../docx'
import { answerWorkerCall, reportProgress } from '../../../files'

const jobs = {
  compare(old: ReadonlyBytes, now: ReadonlyBytes, change: RevisionInfo): Promise<Comparison> {
    let told = 0
    return compareDocx(old, now, change, share => {
      const percent = Math.floor(share * 100)
      if (percent > told) reportProgress((told = percent))
    })
  },
}

export type DocxComparisonJobs = typeof jobs

answerWorkerCall(jobs)
