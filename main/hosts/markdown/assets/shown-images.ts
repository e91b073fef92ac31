import { workerCaller } from '../../../files'
import type { ShownImage } from '../sources'
import type { ShownImagesJobs } from './shown-images.worker'

/** A text that keeps its reader busy longer is made for that. */
const inWorker = workerCaller<ShownImagesJobs>(import.meta.url, 'shown-images', { timeoutMs: 15_000, heapMegabytes: 1024 })

/** None of a text that cannot be read. */
export async function findShownImages(text: string): Promise<ShownImage[]> {
  return inWorker('findImages', text).catch(error => {
    console.warn('[markdown] the pictures of a text could not be found:', error)
    return []
  })
}
