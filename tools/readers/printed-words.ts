// The words of a PDF and where they stand.

import { spawnSync } from 'node:child_process'
import { decodeXmlEntities } from '../../main/office-graphics/xml'

export interface PrintedPage {
  width: number
  height: number
  words: readonly PrintedWord[]
}

/** In points from the upper left corner of the page. */
export interface PrintedWord {
  text: string
  left: number
  top: number
  right: number
  bottom: number
}

/**
 * The attributes must come in just this order. The text ends at the next "<", so entities in it
 * stay encoded until `printedWords` decodes them.
 */
const WORD = /<word xMin="([^"]*)" yMin="([^"]*)" xMax="([^"]*)" yMax="([^"]*)">([^<]*)/g

export function printedWords(pdf: Uint8Array): PrintedPage[] {
  // Node allows 1 MiB of output by default; a longer list of words would end the call with status
  // null and so throw. `1 << 28` allows 256 MiB.
  const options = { input: pdf, encoding: 'utf8', maxBuffer: 1 << 28 } as const
  const { status, stdout, stderr } = spawnSync('pdftotext', ['-bbox', '-enc', 'UTF-8', '-', '-'], options)
  if (status !== 0) throw new Error(`pdftotext cannot read it: ${stderr}`)
  return stdout
    .split('<page ')
    .slice(1)
    .map(page => {
      // Each piece begins inside its own page tag, so the first match is the size of the page.
      const [width, height] = ['width', 'height'].map(name => Number(new RegExp(`${name}="([\\d.]+)"`).exec(page)![1]))
      const words = Array.from(page.matchAll(WORD), ([, left, top, right, bottom, text]) => ({
        text: decodeXmlEntities(text!),
        left: Number(left),
        top: Number(top),
        right: Number(right),
        bottom: Number(bottom),
      }))
      return { width: width!, height: height!, words }
    })
}
