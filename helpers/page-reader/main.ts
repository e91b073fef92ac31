// Reads the letters on the picture of a page: a PNG on its standard input, lines of text as JSON on its standard output. A program of its
// own, because nobody can tell how long a picture takes, and how much memory: whoever started it ends it.

import { buffer } from 'node:stream/consumers'
import { readPicture } from './tesseract'

process.stdout.write(JSON.stringify(await readPicture(await buffer(process.stdin))))
