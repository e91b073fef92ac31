// The look of runs. A run remembers which of its values it inherits; those that are set become its own.

import type { TextParagraph, TextRun } from '../../model'

/** What is left out stays. */
export interface FontPatch {
  fontFamily?: string
  /** Points. */
  fontSizePt?: number
  bold?: boolean
  italic?: boolean
  underline?: boolean
  strike?: boolean
  color?: string
  /** Percent: 30 raises, negative values lower. */
  baseline?: number
}

/** What the format allows, in points. */
const [SMALLEST, LARGEST] = [1, 4000]

/** A paragraph without text takes the look for what will be written there. */
export function withParagraphFont(paragraph: TextParagraph, patch: FontPatch): TextParagraph {
  const runs = paragraph.runs.length > 0 ? paragraph.runs : [{ text: '' }]
  return { ...paragraph, runs: runs.map(run => withFont(run, patch)) }
}

export function withFont(old: TextRun, { fontFamily, fontSizePt, bold, italic, underline, strike, color, baseline }: FontPatch): TextRun {
  const run = { ...old }
  const set = (values: Partial<TextRun>, ...outdated: (keyof TextRun)[]): void => {
    for (const name of outdated) delete run[name]
    Object.assign(run, values)
  }
  if (fontFamily !== undefined) set({ fontFamily }, 'latinFont', 'eaFont', 'csFont', 'fontImplicit')
  if (fontSizePt !== undefined) set({ fontSize: Math.min(LARGEST, Math.max(SMALLEST, fontSizePt)) }, 'fontSizeImplicit')
  if (bold !== undefined) set({ bold }, 'boldImplicit')
  if (italic !== undefined) set({ italic }, 'italicImplicit')
  if (underline) set({ underline }, 'underlineImplicit', 'underlineExplicitNone')
  if (underline === false) set({ underline, underlineExplicitNone: true }, 'underlineImplicit', 'underlineStyle')
  if (strike) set({ strike }, 'strikeExplicitNone')
  if (strike === false) set({ strike, strikeExplicitNone: true }, 'strikeStyle')
  if (color !== undefined) set({ color }, 'colorFollowsTheme', 'colorInherited', 'colorNodeXml')
  // Pages know only whether a text is raised or lowered, not how far.
  if (baseline !== undefined && Math.sign(baseline) !== Math.sign(old.baseline ?? 0)) set({ baseline })
  return run
}
