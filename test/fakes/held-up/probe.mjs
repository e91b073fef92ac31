// Loaded into a program under test: notes how long its main process answered nobody, and which request of a page held it up.

import { AsyncLocalStorage, createHook } from 'node:async_hooks'
import { channel } from 'node:diagnostics_channel'
import { appendFileSync, existsSync, openSync, readSync } from 'node:fs'
import { isMainThread } from 'node:worker_threads'

const LOOK_EVERY_MS = 5
const NOTED_FROM_MS = 20

if (isMainThread && process.env.HELD_UP) watch(process.env.HELD_UP)

function watch(file) {
  const requests = new AsyncLocalStorage()
  let heard = []
  /** Milliseconds since the last look, by request. */
  let spent = new Map()
  const begun = []
  channel('page-message').bindStore(requests, ({ kind, channel: name = kind }) => {
    heard.push(name)
    return name
  })
  createHook({
    before: () => void begun.push(performance.now()),
    after() {
      const ms = performance.now() - (begun.pop() ?? NaN)
      if (begun.length > 0 || !(ms > 1)) return
      const request = heard.join(', ') || requests.getStore() || 'no request'
      heard = []
      spent.set(request, (spent.get(request) ?? 0) + ms)
    },
  }).enable()

  const clock = processorClock()
  let last = clock()
  setInterval(() => {
    const now = clock()
    if (now - last >= NOTED_FROM_MS) {
      const [request] = [...spent].sort((a, b) => b[1] - a[1])[0] ?? ['no request']
      appendFileSync(file, `${JSON.stringify({ request, ms: Math.round(now - last) })}\n`)
    }
    last = now
    heard = []
    spent = new Map()
  }, LOOK_EVERY_MS).unref()
}

/** The time that this thread has worked, where the system tells it: on a busy machine it waits for its turn, which is no fault of ours. */
function processorClock() {
  const path = `/proc/self/task/${process.pid}/schedstat`
  if (!existsSync(path)) return () => performance.now()
  const file = openSync(path)
  const text = Buffer.alloc(64)
  return () => Number.parseInt(text.toString('latin1', 0, readSync(file, text, 0, text.length, 0))) / 1e6
}
