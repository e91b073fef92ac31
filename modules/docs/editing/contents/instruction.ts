// What the field of a table of contents says, by which other programs bring it up to date: the styles that stand in it, at their levels.

import type { ShownDocument } from '../../records/messages'
import { styleNamed } from '../../records/styles'

type Styles = ShownDocument['styles']

/** Styles of paragraphs that stand in it, and their levels. */
export type Levels = ReadonlyMap<string, number>

/** Headings by their levels, styles with an outline level by that, and others by their names. */
export function instructionOf(levels: Levels, styles: Styles): string {
  const hasLevel = ([styleId, level]: [string, number]): boolean => styles.get(styleId)?.headingLevel === level
  const outlined = [...levels].filter(hasLevel)
  const others = [...levels].filter(entry => !hasLevel(entry)).map(([styleId, level]) => `${styles.get(styleId)?.name},${level}`)
  const byLevel = outlined.length > 0 ? ` \\o "1-${Math.max(...outlined.map(([, level]) => level))}"` : ''
  const byOutline = outlined.every(([styleId]) => isHeading(styles.get(styleId)!.name)) ? '' : ' \\u'
  return `TOC${byLevel}${others.length > 0 ? ` \\t "${others.join(',')}"` : ''} \\h \\z${byOutline}`
}

export function levelsIn(instruction: string, styles: Styles): Levels {
  const levels = new Map<string, number>()
  const [, from = 1, to = 9] = /\\o\s*"(\d)-(\d)"/.exec(instruction) ?? []
  for (const { styleId, name, headingLevel } of styles.values()) {
    const isNamed = instruction.includes('\\u') || (instruction.includes('\\o') && isHeading(name))
    if (isNamed && headingLevel && headingLevel >= Number(from) && headingLevel <= Number(to)) levels.set(styleId, headingLevel)
  }
  // Parted as lists are in the language of whoever wrote it.
  for (const [, name, level] of (/\\t\s*"([^"]*)"/.exec(instruction)?.[1] ?? '').matchAll(/([^,;]+)[,;]\s*(\d)/g)) {
    const style = styleNamed(styles, name!.trim())
    if (style) levels.set(style.styleId, Number(level))
  }
  return levels
}

function isHeading(name: string): boolean {
  return /^heading [1-9]$/i.test(name)
}
