// Which pictures a Markdown text shows: inline, by reference and as HTML tags, outside code. The search is careful
// rather than complete: what it cannot read with certainty makes the result ambiguous, and then no picture is deleted.

import { markdownCodeRanges } from './code-ranges'
import { encodeHtmlAttributeReplacement, htmlImageSourceRanges, type HtmlImageSource } from './html-images'
import { imageDestinationRanges, type FoundSource } from './markdown-images'
import { positionInRanges } from './ranges'
import { definitionRanges } from './reference-images'

/** The place of the source as written, and the source as the document means it. */
export type ImageSourceRange = FoundSource & Partial<Pick<HtmlImageSource, 'htmlQuote'>>

export interface ImageSourceScan {
  /** In order, without overlaps. */
  ranges: ImageSourceRange[]
  isAmbiguous: boolean
}

export function scanImageSources(text: string): ImageSourceScan {
  const code = markdownCodeRanges(text)
  const html = htmlImageSourceRanges(text, code)
  const markdown = imageDestinationRanges(text)
  const written = [...markdown.ranges, ...definitionRanges(text, markdown.labels)].filter(({ start }) => !positionInRanges(code, start))
  const found: ImageSourceRange[] = [...html.ranges, ...written]
  const scan: ImageSourceScan = { ranges: [], isAmbiguous: html.isAmbiguous || !markdown.isComplete }
  let lastEnd = 0
  for (const range of found.sort((a, b) => a.start - b.start || a.end - b.end)) {
    if (range.start < lastEnd) {
      scan.isAmbiguous = true
      continue
    }
    scan.ranges.push(range)
    lastEnd = range.end
  }
  return scan
}

/** In the order of the text, repeats included. */
export function extractMarkdownImageSources(text: string): string[] {
  return scanImageSources(text).ranges.map(({ source }) => source)
}

export interface SourceChange {
  from: number
  to: number
  insert: string
}

/** What puts other sources in the place of those that are given. */
export function imageSourceChanges(text: string, replacements: ReadonlyMap<string, string>): SourceChange[] {
  if (replacements.size === 0) return []
  return scanImageSources(text).ranges.flatMap(({ start, end, source, htmlQuote }) => {
    const replacement = replacements.get(source)
    if (replacement === undefined) return []
    const insert = htmlQuote === undefined ? replacement : encodeHtmlAttributeReplacement(replacement, htmlQuote)
    return [{ from: start, to: end, insert }]
  })
}

/** The rest of the text stays as it is. */
export function rewriteMarkdownImageSources(text: string, replacements: ReadonlyMap<string, string>): string {
  let rewritten = ''
  let at = 0
  for (const { from, to, insert } of imageSourceChanges(text, replacements)) {
    rewritten += text.slice(at, from) + insert
    at = to
  }
  return rewritten + text.slice(at)
}
