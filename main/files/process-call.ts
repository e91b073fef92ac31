// Some damaged files end the process that reads them, whatever thread it does that in, and no bound for a thread counts the bytes that
// it keeps outside of its heap. Work on such files has a process of its own, around the same worker.

import { fork } from 'node:child_process'
import { fileURLToPath } from 'node:url'
import { CodedError } from '../../common'
import { failureOf, workerFile, type Call, type CallWatch, type Jobs, type Message, type WorkerCaller, type Sent } from './worker-call'

export interface ProcessLimits extends CallWatch {
  timeoutMs: number
  /** All that the process takes. */
  megabytes: number
}

export interface ProcessCall {
  callerUrl: string
  worker: string
  call: Call
  megabytes: number
}

/** Like `workerCaller`. A call that ends its process fails with "damaged". */
export function processCaller<Table extends Jobs<Table>>(callerUrl: string, worker: string, limits: ProcessLimits): WorkerCaller<Table> {
  return <Name extends keyof Table & string>(name: Name, ...args: Sent<Parameters<Table[Name]>>) =>
    runProcess({ callerUrl, worker, call: { name, args }, megabytes: limits.megabytes }, limits) as Promise<
      Awaited<ReturnType<Table[Name]>>
    >
}

function runProcess(call: ProcessCall, { timeoutMs, signal, onProgress }: ProcessLimits): Promise<unknown> {
  const file = workerFile(import.meta.url, 'worker-process')
  const [path, execArgv] = 'built' in file ? [file.built, []] : [file.source, ['--import', 'tsx']]
  return new Promise((resolve, reject) => {
    signal?.throwIfAborted()
    const child = fork(fileURLToPath(path), [], { execArgv, serialization: 'advanced', stdio: ['ignore', 'ignore', 'ignore', 'ipc'] })
    const timer = setTimeout(() => {
      reject(new CodedError('timeout', `"${call.call.name}" took longer than ${timeoutMs / 1000} seconds`))
      child.kill('SIGKILL')
    }, timeoutMs)
    const cancel = () => {
      reject(signal!.reason as Error)
      child.kill('SIGKILL')
    }
    signal?.addEventListener('abort', cancel, { once: true })
    child.on('message', (answer: Message) => {
      if ('progress' in answer) {
        onProgress?.(answer.progress)
        return
      }
      if ('value' in answer) resolve(answer.value)
      else reject(failureOf(answer))
      child.kill('SIGKILL')
    })
    child.once('error', reject)
    child.once('exit', (code, killedBy) => {
      clearTimeout(timer)
      signal?.removeEventListener('abort', cancel)
      reject(new CodedError('damaged', `the process of "${call.call.name}" ended with ${killedBy ?? code}`))
    })
    child.send(call, error => error && reject(error))
  })
}
