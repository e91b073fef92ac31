import type { ReadonlyBytes } from '../../../../common'
import { answerWorkerCall } from '../../../files'
import { readBackPackage, type PackageBefore } from '../../../office-graphics/package'

const jobs = {
  async readBack(bytes: ReadonlyBytes, before?: PackageBefore): Promise<void> {
    await readBackPackage(bytes, before)
  },
}

export type PackageReadingJobs = typeof jobs

answerWorkerCall(jobs)
