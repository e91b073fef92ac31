// A model's answer of 100,000 small events, beside reading the same bytes with the plain HTTP client and doing nothing with them.
// What counts is the time that this process is busy, not the time that it waits for the server.

import { once } from 'node:events'
import { performance } from 'node:perf_hooks'
import { Worker } from 'node:worker_threads'
import { streamForProvider } from '../main/ai'
import { median, row } from '../tools/measure'

const EVENTS = 100_000
const RUNS = 7

/** Writes every event by itself, as a provider does, or all at once. */
const SERVER = `
  const { createServer } = require('node:net')
  const { parentPort, workerData: { head, event, end, count } } = require('node:worker_threads')
  const answer = (socket, isBurst) => {
    if (isBurst) return socket.end(head + event.repeat(count) + end)
    socket.write(head)
    let left = count
    const write = () => {
      for (let turn = 0; turn < 50 && left > 0; turn++, left--) socket.write(event)
      if (left > 0) setImmediate(write)
      else socket.end(end)
    }
    write()
  }
  const server = createServer({ noDelay: true }, socket => {
    let asked = ''
    socket.on('error', () => {})
    socket.on('data', bytes => {
      if (asked.endsWith('}')) return
      asked += bytes
      if (asked.endsWith('}')) answer(socket, asked.includes('/burst/'))
    })
  })
  server.listen(0, '127.0.0.1', () => parentPort.postMessage(server.address().port))
`

/**
 * The server runs in a worker, so its work does not count as busy time of this thread. For each
 * way of sending, plain reading is measured first and then serves as the base for the answer.
 */
export async function bench(): Promise<void> {
  const server = new Worker(SERVER, { eval: true, workerData: reply() })
  // The worker posts its port once it listens, so no request can come too early. Port 0 lets the
  // system choose a free one.
  const [port] = (await once(server, 'message')) as [number]
  try {
    for (const [name, path, aim] of [
      ['one by one', 'single', 2],
      ['in one burst', 'burst', undefined],
    ] as const) {
      // The path tells the server how to send. With what readBytes appends, burst becomes
      // /burst/chat/completions, and the server looks for "/burst/" with both slashes.
      const url = `http://127.0.0.1:${port}/${path}`
      const bytes = await busy(onBytes => readBytes(url, onBytes))
      const answer = await busy(onBytes => streamAnswer(url, onBytes))
      row(`bytes of ${EVENTS} events, ${name}`, bytes.ms)
      row('the same as an answer', answer.ms, bytes.ms, aim)
      console.log(`  most memory taken meanwhile: ${bytes.megabytes} MB and ${answer.megabytes} MB`)
    }
  } finally {
    // The listening worker would otherwise keep the process alive.
    await server.terminate()
  }
}

type OnBytes = () => void

/**
 * The body must end with a brace, by which the server knows that the request is complete. Here
 * onBytes is called for each piece that arrives, which may hold many events.
 */
async function readBytes(url: string, onBytes: OnBytes): Promise<void> {
  const response = await fetch(`${url}/chat/completions`, { method: 'POST', body: '{}' })
  const reader = response.body!.getReader()
  for (let read = await reader.read(); !read.done; read = await reader.read()) onBytes()
}

async function streamAnswer(url: string, onBytes: OnBytes): Promise<void> {
  let count = 0
  await streamForProvider(
    'openai',
    { config: { apiKey: 'key', model: 'm', baseUrl: url }, system: '', messages: [], tools: [], maxTokens: EVENTS },
    { signal: new AbortController().signal, onDelta: () => count++, onToolCall: () => undefined, onActivity: onBytes },
  )
  // Each event carries one piece of text, so the count must match exactly. Without this, an answer
  // that lost events would merely look fast.
  if (count !== EVENTS) throw new Error(`${count} of ${EVENTS} events came`)
}

/** The median of the busy time, and the most memory that any run took. */
async function busy(run: (onBytes: OnBytes) => Promise<void>): Promise<{ ms: number; megabytes: number }> {
  // Buffers lie outside the heap of JavaScript, so both are added.
  const inUse = () => process.memoryUsage().heapUsed + process.memoryUsage().external
  const times: number[] = []
  let most = 0
  // One run more than RUNS: the first warms up the code and its time is dropped, though its memory
  // still counts towards the most.
  for (let turn = 0; turn <= RUNS; turn++) {
    const [before, started] = [inUse(), performance.eventLoopUtilization()]
    let pieces = 0
    await run(() => {
      // Looks at the memory at the first piece and then at every 5,000th, since asking each time
      // would itself keep the process busy. A peak between two looks is missed.
      if (pieces++ % 5000 === 0) most = Math.max(most, inUse() - before)
    })
    // Given the earlier reading, this returns the difference: the milliseconds in which the event
    // loop was active since then, without its waiting.
    if (turn > 0) times.push(performance.eventLoopUtilization(started).active)
  }
  return { ms: median(times), megabytes: Math.round(most / 2 ** 20) }
}

function reply(): { head: string; event: string; end: string; count: number } {
  // A chunk of HTTP starts with its length in hexadecimal, counted in bytes and not in characters.
  // The closing event has 14 bytes and so starts with "e"; an empty text gives the chunk of length
  // 0 that ends the body.
  const chunk = (text: string) => `${Buffer.byteLength(text).toString(16)}\r\n${text}\r\n`
  const event = { id: 'c1', choices: [{ index: 0, delta: { content: ' word' }, finish_reason: null }] }
  return {
    head: 'HTTP/1.1 200 OK\r\nContent-Type: text/event-stream\r\nTransfer-Encoding: chunked\r\nConnection: close\r\n\r\n',
    event: chunk(`data: ${JSON.stringify(event)}\n\n`),
    end: chunk('data: [DONE]\n\n') + chunk(''),
    count: EVENTS,
  }
}
