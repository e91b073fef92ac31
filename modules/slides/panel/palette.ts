// Colours to choose from: first those that the slide has already, so that new things suit it.

import type { RenderNode } from '../../../main/slides/render/channels'
import type { Texts } from '../../../page/strings'
import type { PaletteGroup } from '../../../page/ui'
import type { DeckEditor } from '../deck/deck-editor'
import { themeColoursHere } from '../deck/deck-view'
import type { SlidesKey } from '../strings'

const STANDARD = '#FFFFFF #E7E6E6 #A5A5A5 #5A6673 #000000 #C00000 #ED7D31 #FFC000 #70AD47 #4472C4'.split(' ')
const MOST = 20

export function slidePalette({ shown, snapshot }: DeckEditor, t: Texts<SlidesKey>): PaletteGroup[] {
  const themeColours = themeColoursHere(snapshot)
  const counts = new Map<string, number>()
  const add = (colour: string | undefined): void => {
    const value = colour?.slice(0, 7).toUpperCase()
    if (value) counts.set(value, (counts.get(value) ?? 0) + 1)
  }
  const visit = (node: RenderNode): void => {
    if (node.type === 'group') node.children.forEach(visit)
    if (node.type !== 'shape' && node.type !== 'text') return
    if (node.fill.kind === 'solid') add(node.fill.color)
    add(node.stroke?.color)
    for (const { runs } of node.text?.lines ?? []) for (const { color } of runs) add(color)
  }
  shown?.slide.nodes.forEach(visit)
  const own = [...counts]
    .toSorted(([, a], [, b]) => b - a)
    .map(([colour]) => colour)
    .filter(colour => !themeColours.some(known => known.toUpperCase() === colour))
  const swatch = (value: string) => ({ value, css: value })
  // Some themes have a colour twice.
  const theme = [...new Set(themeColours.map(colour => colour.toUpperCase()))]
  return [
    ...(theme.length > 0 ? [{ label: t('themeColours'), columns: 10, colours: theme.map(swatch) }] : []),
    ...(own.length > 0 ? [{ label: t('slideColours'), columns: 10, colours: own.slice(0, MOST).map(swatch) }] : []),
    { label: t('standardColours'), columns: 10, colours: STANDARD.filter(colour => !own.includes(colour)).map(swatch) },
  ]
}
