// Reads the letters on the picture of a page: a PNG on its standard input, lines of text as JSON on its standard output. A program of its
// own, because nobody can tell how long a picture takes, and how much memory: whoever started it ends it. It also ends by itself when
// nobody waits for the answer any more, since that program or thread may have been ended, too.

import { buffer } from 'node:stream/consumers'
import { Worker } from 'node:worker_threads'
import { readPicture } from './tesseract'

/** Reading holds up this thread, so another one looks. Blanks before JSON mean nothing. */
const ENDS_UNHEARD = `setInterval(() => {
  try {
    require('node:fs').writeSync(1, ' ')
  } catch {
    process.kill(process.pid, 'SIGKILL')
  }
}, 1_000)`

const picture = await buffer(process.stdin)
const watch = new Worker(ENDS_UNHEARD, { eval: true })
const output = await readPicture(picture).finally(() => watch.terminate())
process.stdout.write(JSON.stringify(output))
