// What the usual layouts are called. Most files name them in English.

import type { OfferedLayout } from '../../../main/hosts/slides/channels'
import type { SlidesKey } from '../strings'

const USUAL_LAYOUTS = new Map<string, SlidesKey>([
  ['Title Slide', 'layoutTitleSlide'],
  ['Title and Content', 'layoutTitleContent'],
  ['Section Header', 'layoutSectionHeader'],
  ['Two Content', 'layoutTwoContent'],
  ['Comparison', 'layoutComparison'],
  ['Content with Caption', 'layoutContentCaption'],
  ['Picture with Caption', 'layoutPictureCaption'],
  ['Title and Vertical Text', 'layoutVerticalText'],
  ['Vertical Title and Text', 'layoutVerticalTitle'],
  ['Title Only', 'layoutTitleOnly'],
  ['Blank', 'layoutBlank'],
])

/** With the master's, where the deck has several. */
export function fullLayoutName({ name, master }: Pick<OfferedLayout, 'name' | 'master'>, t: (key: SlidesKey) => string): string {
  return master === undefined ? layoutName(name, t) : `${layoutName(name, t)} (${master})`
}

export function layoutName(name: string, t: (key: SlidesKey) => string): string {
  const key = USUAL_LAYOUTS.get(name)
  return key ? t(key) : name
}

/** Many masters have no name but that of their part. */
export function masterName(name: string): string {
  return name.replace(/^slideMaster(?=\d+$)/, '')
}
