// A process around the thread of one call. This thread only watches the memory of both.

import { CodedError } from '../../common'
import type { ProcessCall } from './process-call'
import { failed, runWorker, type Message } from './worker-call'

const WATCH_EVERY_MS = 50

// Whoever asked is gone.
process.once('disconnect', () => process.exit())
process.once('message', ({ callerUrl, worker, call, megabytes }: ProcessCall) => {
  setInterval(() => {
    if (process.memoryUsage.rss() > megabytes * 2 ** 20) answer(failed(new CodedError('too-large', `"${call.name}" needs too much memory`)))
  }, WATCH_EVERY_MS)
  runWorker(callerUrl, worker, call, { heapMegabytes: megabytes, onProgress: progress => answer({ progress }) }).then(
    value => answer({ value }),
    (error: unknown) => answer(failed(error)),
  )
})

function answer(message: Message): void {
  process.send!(message)
}
