// What the program's own layouts are called. Files name them in English.

import type { OfferedLayout } from '../../../main/slides/host/channels'
import type { SlidesKey } from '../strings'

const OWN_LAYOUTS = new Map<string, SlidesKey>([
  ['Title Slide', 'layoutTitleSlide'],
  ['Title and Content', 'layoutTitleContent'],
  ['Section Header', 'layoutSectionHeader'],
  ['Two Content', 'layoutTwoContent'],
  ['Title Only', 'layoutTitleOnly'],
  ['Blank', 'layoutBlank'],
])

/** With the master's, where the deck has several. */
export function fullLayoutName({ name, master }: Pick<OfferedLayout, 'name' | 'master'>, t: (key: SlidesKey) => string): string {
  return master === undefined ? layoutName(name, t) : `${layoutName(name, t)} (${master})`
}

export function layoutName(name: string, t: (key: SlidesKey) => string): string {
  const key = OWN_LAYOUTS.get(name)
  return key ? t(key) : name
}

/** Many masters have no name but that of their part. */
export function masterName(name: string): string {
  return name.replace(/^slideMaster(?=\d+$)/, '')
}
