// How the words of an element look, for a model that is to write others like them.

import { inParagraphs } from '../../../main/slides/painting'
import type { TextLayout, TextRun } from '../../../main/slides/render/text/channels'

interface Look {
  font: string
  sizePt: number
  color: string
  bold?: true
}

/** Of the first words. */
export function toldLook({ lines }: TextLayout, scale: number): Look | undefined {
  const run = lines.flatMap(({ runs }) => runs).find(({ isBullet }) => !isBullet)
  return run && lookOf(run, scale)
}

/**
 * Which lines look how, where some stand out from others of their level: a model that does not know of a heading above points writes the
 * first of its own points there.
 */
export function toldLooks({ lines }: TextLayout, scale: number): object[] {
  const paragraphs = inParagraphs(lines).flatMap((paragraph, line) => {
    const runs = paragraph.flatMap(one => one.runs)
    const words = runs.filter(({ isBullet, text }) => !isBullet && text.trim())
    if (words.length === 0) return []
    const { sizePt, color, bold } = lookOf(
      words.reduce((longest, one) => (one.text.length > longest.text.length ? one : longest)),
      scale,
    )
    const look = { sizePt, color, ...(bold && { bold }), ...(runs.some(({ isBullet }) => isBullet) && { bullet: true }) }
    return { line, look, kind: JSON.stringify(look), level: paragraph[0]?.level ?? 0 }
  })
  const standsOut = paragraphs.some(one => paragraphs.some(({ level, kind }) => level === one.level && kind !== one.kind))
  if (!standsOut) return []
  return [...new Set(paragraphs.map(({ kind }) => kind))].map(kind => {
    const same = paragraphs.filter(one => one.kind === kind)
    return { lines: same.map(({ line }) => line), ...same[0]!.look }
  })
}

function lookOf({ srcFontFamily, fontFamily, srcFontSizePt, fontSizePx, color, bold }: TextRun, scale: number): Look {
  return {
    font: srcFontFamily ?? fontFamily,
    sizePt: srcFontSizePt ?? Math.round((fontSizePx * 0.75) / scale),
    color,
    ...(bold && { bold }),
  }
}
