// Old binary workbooks are converted in a thread that ends afterwards. What reads them goes on for ever behind the end of some damaged
// records, and takes memory as it goes. So it gets a few times what a sound workbook of that size needs.

import { stat } from 'node:fs/promises'
import { CodedError } from '../../common'
import type { SidecarRequests } from '../../main/xlsx/contract'
import { Thread } from './threads'

const LOOK_MS = 100
const MEGABYTE = 2 ** 20

/** Seconds of the processor, so that nobody is refused because others are busy. */
const LEAST_SECONDS = 4
const SECONDS_PER_MEGABYTE = 3

/**
 * Memory of the whole program, which does nothing else meanwhile: pictures, which files claim to be of any size, lie outside of the thread.
 */
const LEAST_MEGABYTES = 768
const MOST_MEGABYTES = 4096
const MEGABYTES_PER_MEGABYTE = 150
const HEAP_LIMITS = { maxOldGenerationSizeMb: 3072 }

export async function convertInThread(fields: SidecarRequests['convert_workbook'], signal: AbortSignal): Promise<Uint8Array> {
  const megabytes = (await stat(fields.path)).size / MEGABYTE
  const mostSeconds = LEAST_SECONDS + megabytes * SECONDS_PER_MEGABYTE
  const mostMegabytes = Math.min(MOST_MEGABYTES, LEAST_MEGABYTES + megabytes * MEGABYTES_PER_MEGABYTE)
  const thread = new Thread('conversion', HEAP_LIMITS)
  const before = process.cpuUsage()
  const watch = setInterval(() => {
    const { user, system } = process.cpuUsage(before)
    const isEndless = (user + system) / 1e6 > mostSeconds || process.memoryUsage.rss() / MEGABYTE > mostMegabytes
    if (isEndless) thread.close(new CodedError('damaged', 'The workbook keeps its reader busy for ever.'))
  }, LOOK_MS)
  try {
    return await thread.run('convert', fields, signal)
  } finally {
    clearInterval(watch)
    thread.close()
  }
}
