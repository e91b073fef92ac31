// The text of a presentation, slide by slide.

import { childrenOf, collectNodes, nameOf, textOf, xmlParser, type XNode } from '../../office-graphics/xml'
import { openPackage } from './open-package'

const SLIDE_PART = /^ppt\/slides\/slide(\d+)\.xml$/

/** In the order of the slides' own numbers; notes, layouts and masters stay out. */
export async function pptxToText(bytes: Uint8Array): Promise<string> {
  const zip = openPackage(bytes)
  const slides = zip
    .entries()
    .map(({ path }) => ({ path, number: Number(SLIDE_PART.exec(path)?.[1]) }))
    .filter(({ number }) => !Number.isNaN(number))
    .sort((one, other) => one.number - other.number)
  const sections: string[] = []
  for (const { path, number } of slides) {
    const lines = collectNodes(xmlParser.parse((await zip.text(path))!), 'a:p').map(lineOf)
    sections.push([`## Slide ${number}`, ...lines.filter(line => line.trim())].join('\n'))
  }
  return sections.join('\n\n')
}

function lineOf(paragraph: XNode): string {
  let line = ''
  const waiting = childrenOf(paragraph).toReversed()
  for (let next = waiting.pop(); next; next = waiting.pop()) {
    const name = nameOf(next)
    if (name === 'a:t') line += textOf(next)
    else if (name === 'a:br') line += '\n'
    else waiting.push(...childrenOf(next).toReversed())
  }
  return line
}
